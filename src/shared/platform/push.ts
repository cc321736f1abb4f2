/*
 * Keeps one `device` object with what is known about notifications here, and draws the card from
 * it after changes. `init` opens a thread named in the address, asks the server for the person's
 * switch and then starts the phone or the browser way. Both lead to `register`, which stores the
 * device's token and reports it to the server. `renderCard` may come before or after `init`, but a
 * press does nothing until `init` has set `deps`.
 */
import { Capacitor } from '@capacitor/core'
import { PushNotifications } from '@capacitor/push-notifications'
import { render } from 'lit-html'
import type { Db } from './client.ts'
import { APP_CONFIG } from './config.ts'
import { deviceStore } from './device-store.ts'
import { isNative, platform } from './native.ts'
import { type DeviceNotices, noticesOn, pushCard } from './push-card.ts'
import { itemOf, type Notice, type NoticeItem, type NoticeTarget, targetOf } from './push-notice.ts'
import { messageOf } from './rows.ts'
import { PUSH_KEY } from './settings.ts'

/**
 * Registers this device for the signed-in person's notifications, through the phone shell or the browser's service
 * worker, and opens what a tapped one points to. Who gets a notification is decided on the server.
 */

export { itemOf }

export interface PushDeps {
  db: Db
  app: 'admin' | 'technician'
  onOpen: (thread: string) => void
  /** An app without it ignores notices of jobs and events. */
  onOpenItem?: (item: NoticeItem) => void
}

/**
 * Set just before the phone's permission question, so later starts don't ask by themselves. A
 * press on the switch still may.
 */
const ASKED_KEY = 'tv-push-asked'
/**
 * Holds what `register` was last given: the push token of a phone, or a browser's subscription as
 * JSON text.
 */
const TOKEN_KEY = 'tv-push-token'
const WORKER_LIMIT_MS = 5000

const device: DeviceNotices = { way: wayToDevice(), wanted: true, permission: 'undecided', failed: false }
let deps: PushDeps | null = null
let card: HTMLElement | null = null
let busy = false
let listening = false

export async function init(given: PushDeps): Promise<void> {
  deps = given
  try {
    // Comes before the first wait, so a tapped thread opens without waiting for the server.
    openThreadInAddress()
    // A failed answer has no `data`, and undefined is not false, so the switch then counts as
    // wanted.
    device.wanted = (await answerOf('push_enabled', deps.db.rpc('push_enabled'))).data !== false
    if (device.way === 'phone') await startPhone(device.wanted && deviceStore.get(ASKED_KEY) !== '1')
    if (device.way === 'browser') await startBrowser()
  } catch (error) {
    log(error)
  }
  draw()
}

export function renderCard(element: HTMLElement): void {
  card = element
  draw()
}

/** With a changed password or address the server forgets all devices of the person, also the one where they did it. */
export async function registerAgain(): Promise<void> {
  const token = deviceStore.get(TOKEN_KEY)
  if (token) await register(device.way === 'phone' ? platform : 'web', token)
}

/** Comes before the back end's sign-out, because taking the device off its list needs the session. */
export async function signOut(): Promise<void> {
  // Read before it is removed, because the server needs it to know which device to drop.
  const token = deviceStore.get(TOKEN_KEY)
  deviceStore.remove(TOKEN_KEY)
  const told = token && deps && answerOf('push_unregister', deps.db.rpc('push_unregister', { p_token: token }))
  // With a weak signal the page is gone before the server answers.
  await Promise.all([told, leaveDevice().catch(log)])
}

async function leaveDevice(): Promise<void> {
  if (device.way === 'phone') await PushNotifications.unregister()
  if (device.way !== 'browser') return
  const worker = await navigator.serviceWorker.getRegistration('/')
  await (await worker?.pushManager.getSubscription())?.unsubscribe()
}

export function openTarget(notice: Notice): NoticeTarget {
  return targetOf(notice, { href: location.href, businessId: APP_CONFIG.businessId })
}

/**
 * Null disables the switch on the card. Inside the phone shell the browser way is not tried, even
 * when the plugin is missing.
 */
function wayToDevice(): DeviceNotices['way'] {
  if (isNative) return Capacitor.isPluginAvailable('PushNotifications') ? 'phone' : null
  return 'serviceWorker' in navigator && 'PushManager' in window && 'Notification' in window ? 'browser' : null
}

function draw(): void {
  if (card) render(pushCard(device, press), card)
}

async function press(): Promise<void> {
  // Presses are dropped while an earlier one is still being saved, so two answers can't overwrite
  // each other's `wanted`.
  if (busy || !deps) return
  busy = true
  const before = device.wanted
  // The press reverses what the switch shows, not `wanted` itself. With `wanted` true and
  // permission `undecided` the switch shows off, so `wanted` stays true and the permission
  // question follows.
  device.wanted = !noticesOn(device)
  const saving = answerOf('push_set_enabled', deps.db.rpc('push_set_enabled', { p_on: device.wanted }))
  try {
    // Browsers ask only right after a press, so the question does not wait for the server.
    if (device.wanted) await (device.way === 'phone' ? startPhone(true) : askBrowser())
  } catch (error) {
    log(error)
  }
  // Only the person's switch goes back. `permission` and `failed` keep what the attempt found out
  // about this device.
  if (!(await saving).ok) device.wanted = before
  busy = false
  draw()
}

// The phone shell

async function startPhone(mayAsk: boolean): Promise<void> {
  device.failed = false
  // The token arrives as an event, so the listeners have to stand before `register()` is called
  // below.
  await listenToPhone()
  let { receive } = await PushNotifications.checkPermissions()
  // The plugin has two such states, `prompt` and `prompt-with-rationale`; in both the question can
  // still be asked.
  if (receive.startsWith('prompt') && mayAsk) {
    deviceStore.set(ASKED_KEY, '1')
    receive = (await PushNotifications.requestPermissions()).receive
  }
  device.permission = receive === 'granted' || receive === 'denied' ? receive : 'undecided'
  if (receive === 'granted') await PushNotifications.register()
}

async function listenToPhone(): Promise<void> {
  if (listening) return
  // Set before the first wait, so that overlapping calls don't add the listeners twice.
  listening = true
  // `startPhone` doesn't wait for the token, so this listener redraws the card itself.
  await PushNotifications.addListener('registration', async ({ value }) => {
    await register(platform, value)
    draw()
  })
  await PushNotifications.addListener('registrationError', (error) => {
    console.warn('[push] registration failed:', error)
    device.failed = true
    draw()
  })
  await PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) =>
    openNotice(notification.data ?? {}),
  )
}

// The browser

async function startBrowser(): Promise<void> {
  navigator.serviceWorker.addEventListener('message', ({ data }) => {
    if (data?.mc) openThread(String(data.mc))
  })
  device.permission = browserPermission()
  // Starting the page only uses a permission already given; the question is left to `askBrowser`.
  if (device.wanted && device.permission === 'granted') await subscribe()
}

async function askBrowser(): Promise<void> {
  if (Notification.permission === 'default') await Notification.requestPermission()
  device.permission = browserPermission()
  // Clears an earlier failure before the new attempt, which sets it again if it fails too.
  device.failed = false
  if (device.permission === 'granted') await subscribe()
}

function browserPermission(): DeviceNotices['permission'] {
  return Notification.permission === 'default' ? 'undecided' : Notification.permission
}

async function subscribe(): Promise<void> {
  try {
    // An existing subscription is used again and registered at each start, so the server learns of
    // it even if it had lost it.
    const { pushManager } = await workerReady()
    const subscription =
      (await pushManager.getSubscription()) ??
      (await pushManager.subscribe({ userVisibleOnly: true, applicationServerKey: applicationKey() }))
    await register('web', JSON.stringify(subscription))
  } catch (error) {
    // Callers only log the error; this flag is what brings it to the card.
    device.failed = true
    throw error
  }
}

/** A private window never starts the worker and would wait forever. */
function workerReady(): Promise<ServiceWorkerRegistration> {
  return new Promise((resolve, reject) => {
    // The timer is not cleared: once the worker is ready, a late `reject` changes nothing, because
    // a promise settles only once.
    setTimeout(() => reject(new Error('service worker not ready')), WORKER_LIMIT_MS)
    navigator.serviceWorker.ready.then(resolve, reject)
  })
}

function applicationKey(): Uint8Array<ArrayBuffer> {
  const configured = (APP_CONFIG as { vapidPublicKey?: string }).vapidPublicKey
  // `atob` knows only the standard alphabet, so the URL-safe characters are swapped back. The
  // padding then fills up to a multiple of four: 87 characters become 88 with one `=`.
  const base64 = (configured || PUSH_KEY).replaceAll('-', '+').replaceAll('_', '/')
  return Uint8Array.from(atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '=')), (char) => char.charCodeAt(0))
}

// What a tap opens

function openNotice(notice: Notice): void {
  const target = openTarget(notice)
  const item = itemOf(notice)
  // An address goes first even when the notice names an item, because what it points to does not
  // open on this page.
  if ('address' in target) location.assign(target.address)
  else if (item) deps?.onOpenItem?.(item)
  else if (target.thread) deps?.onOpen(target.thread)
}

function openThread(thread: string): void {
  // A thread such as `assign:job:7` stands for job `7`, not for a conversation, so it goes to
  // `onOpenItem`.
  const item = itemOf({ thread })
  if (item) deps?.onOpenItem?.(item)
  else deps?.onOpen(thread)
}

function openThreadInAddress(): void {
  const page = new URL(location.href)
  const thread = page.searchParams.get('mc')
  if (thread === null) return
  // Taken out of the address before anything opens, so a reload does not open the thread again. An
  // empty `mc` is removed too but opens nothing.
  page.searchParams.delete('mc')
  history.replaceState(history.state, '', page)
  if (thread) openThread(thread)
}

// The server

/** Nothing reaches a device that the server does not know. */
async function register(by: string, token: string): Promise<void> {
  // Stored before the server is asked, so `registerAgain` and `signOut` know the token even when
  // this registration fails.
  deviceStore.set(TOKEN_KEY, token)
  if (!deps) return
  const given = { p_platform: by, p_token: token, p_app: deps.app }
  device.failed = !(await answerOf('push_register', deps.db.rpc('push_register', given))).ok
}

/**
 * Turns an `error` in the answer and a rejected request alike into a log line and `ok: false`.
 * Callers check `ok` and need no catch of their own.
 */
async function answerOf<T>(
  procedure: string,
  request: PromiseLike<{ data: T; error: { message: string } | null }>,
): Promise<{ ok: boolean; data?: T }> {
  try {
    const { data, error } = await request
    if (error) throw error
    return { ok: true, data }
  } catch (error) {
    log(error, `${procedure}: `)
    return { ok: false }
  }
}

function log(error: unknown, about = ''): void {
  console.warn(`[push] ${about}${messageOf(error)}`)
}
