/*
 * Drives the app in a browser to test what depends on the device: the phone shell, the install
 * hint, notifications, and the theme with its first paint. FakePhone goes around the page before
 * the first load; it plays the native plugins, replies from `answers` and keeps the calls that
 * `asked` returns. For a plain browser, `browser` replaces the permission and push functions ahead
 * of the page's scripts, while `serve` plays the server's push procedures and records them. The
 * device page writes what happens to a log, and `ready` reads that log before a test goes on.
 */
import type { Page } from '@playwright/test'
import { FakePhone } from './fake-phone.ts'
import { expect, test } from './fixtures.ts'

const DEVICE_PAGE = '/patterns/device/'

test.describe('in the phone shell', () => {
  test('other sites open in the system browser, own pages in the app', async ({ page }) => {
    const phone = await FakePhone.around(page)
    await page.goto('/app/')
    await page.locator('#sign-in').waitFor()
    // window.open runs in here, before the links are clicked, which is why the maps address comes
    // first in the list expected below.
    const opened = await page.evaluate(() => {
      document.body.insertAdjacentHTML(
        'beforeend',
        `<a href="https://pay.example/p?t=1"><b>Pay</b></a> <a href="tel:5550100">Call</a> <a href="/app/offline.html">Own</a>`,
      )
      document.querySelector('a[href^=tel]')?.addEventListener('click', (event) => event.preventDefault())
      return window.open('https://maps.example/') === null
    })
    expect(opened).toBe(true)
    // The text sits in a nested element, so the click's target is not the link itself; the shell
    // has to find the link around it.
    await page.getByText('Pay', { exact: true }).click()
    await page.getByText('Call').click()
    await page.getByText('Own', { exact: true }).click()
    await expect(page).toHaveURL(/\/app\/offline\.html$/)
    expect(phone.asked('Browser', 'open')).toEqual([
      { url: 'https://maps.example/' },
      { url: 'https://pay.example/p?t=1' },
    ])
  })

  test('the back button asks the newest handler first and leaves the app last', async ({ page }) => {
    const phone = await FakePhone.around(page)
    await page.goto('/app/')
    await page.goto(DEVICE_PAGE)
    await ready(page)
    await page.evaluate(() => {
      const { TovrenaNative } = window as unknown as {
        TovrenaNative: typeof import('../src/shared/platform/native.ts')
      }
      const asked: string[] = []
      // Builds a handler that notes its name and says whether it used the press: true ends the
      // round, false passes the press on to the next older handler.
      const answer = (name: string, used: boolean) => () => {
        asked.push(name)
        return used
      }
      const remove = [
        TovrenaNative.onBack(answer('oldest', true)),
        TovrenaNative.onBack(answer('drawer', true)),
        TovrenaNative.onBack(answer('idle', false)),
        TovrenaNative.onBack(() => {
          throw new Error('broken')
        }),
      ]
      Object.assign(window, { asked, removeAll: () => remove.map((stop) => stop()) })
    })
    // The newest handler throws, which must not stop the round; 'idle' declines, 'drawer' takes
    // the press, and 'oldest' is not reached. That leaves two names.
    await phone.pressBack(true)
    expect(await page.evaluate('asked')).toEqual(['idle', 'drawer'])
    await page.evaluate('removeAll()')
    // With the handlers gone, a press without the flag minimizes the app, while one with true goes
    // back in the history, from the device page to the app page loaded before it.
    await phone.pressBack()
    await expect.poll(() => phone.asked('App', 'minimizeApp')).toHaveLength(1)
    // The page goes while it still answers.
    await phone.pressBack(true).catch(() => undefined)
    await expect(page).toHaveURL(/\/app\/$/)
  })

  test('the status bar follows the theme and the splash screen goes once', async ({ page }) => {
    const phone = await FakePhone.around(page)
    // A splash screen that fails to hide must not hold up the page. The count of 1 at the end also
    // shows that the failed call is not repeated.
    phone.answers['SplashScreen.hide'] = new Error('no splash')
    await page.emulateMedia({ colorScheme: 'dark' })
    await page.goto(DEVICE_PAGE)
    await ready(page)
    await expect.poll(() => phone.asked('StatusBar', 'setStyle').at(-1)).toEqual({ style: 'DARK' })
    expect(phone.asked('StatusBar', 'setBackgroundColor').at(-1)).toEqual({ color: '#0a1628' })
    // The system scheme is still dark here, so the light style can come from the button alone.
    await page.getByRole('button', { name: 'Switch theme' }).click()
    await expect.poll(() => phone.asked('StatusBar', 'setStyle').at(-1)).toEqual({ style: 'LIGHT' })
    await expect.poll(() => phone.asked('StatusBar', 'setBackgroundColor').at(-1)).toEqual({ color: '#ffffff' })
    expect(phone.asked('SplashScreen', 'hide')).toHaveLength(1)
  })
})

test.describe('install hint', () => {
  const hint = (page: Page) => page.getByRole('region', { name: 'Install Tovrena' })

  /** The browser announces that it can install the app; the person will give this answer. */
  async function announce(page: Page, outcome: 'accepted' | 'dismissed' = 'accepted') {
    // A plain event gets the two members that the install offer needs. It is built inside the page
    // because functions and promises can't be passed into evaluate; the answer is a string and
    // can.
    await page.evaluate((answer) => {
      const event = new Event('beforeinstallprompt', { cancelable: true })
      const offer = { prompt: async () => undefined, userChoice: Promise.resolve({ outcome: answer }) }
      window.dispatchEvent(Object.assign(event, offer))
    }, outcome)
  }

  test('comes back after a declined prompt and never after it was closed', async ({ page }) => {
    await page.goto('/app/')
    await announce(page, 'dismissed')
    await hint(page).getByRole('button', { name: 'Install' }).click()
    await expect(hint(page)).toBeHidden()
    // Within the same page load a new offer does not bring the hint back; after the reload below
    // it does. Closing the hint, in contrast, outlasts a reload.
    await announce(page)
    await expect(hint(page)).toBeHidden()

    await page.reload()
    await announce(page)
    await hint(page).getByRole('button', { name: 'Close' }).click()
    await page.reload()
    await announce(page)
    await expect(hint(page)).toBeHidden()
  })

  test('stays away from the phone shell', async ({ page }) => {
    await FakePhone.around(page, { platform: 'ios' })
    await page.goto('/app/')
    await announce(page)
    // Waiting for the shell's mark comes first, since a count of 0 would also hold on a page that
    // has not rendered yet.
    await expect(page.locator('.tv-native')).toBeAttached()
    await expect(hint(page)).toHaveCount(0)
  })

  test('tells iPads how to install', async ({ page }) => {
    // The agent string reads like a Mac, and the five touch points are what sets the iPad apart.
    // No install offer is sent in this test: the hint has to appear without one.
    await page.addInitScript(() => {
      Object.defineProperty(navigator, 'userAgent', { value: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)' })
      Object.defineProperty(navigator, 'maxTouchPoints', { value: 5 })
    })
    await page.goto('/app/')
    await expect(hint(page)).toContainText('In Safari, tap Share, then "Add to Home Screen".')
    await expect(hint(page).getByRole('button')).toHaveCount(1)
  })
})

test.describe('notifications', () => {
  test.use({ serviceWorkers: 'allow' })
  const card = (page: Page) => page.getByRole('region', { name: 'Notifications' })
  const toggle = (page: Page) => card(page).getByRole('switch', { name: 'New message notifications' })

  /** Answers the push procedures and records them. */
  async function serve(page: Page, answers: { enabled?: boolean; refuse?: string } = {}) {
    // Holds name and arguments in order of arrival. A refused procedure gets status 500 and is
    // left out, so `of` returns the arguments of successful calls.
    const calls: [string, Record<string, unknown>][] = []
    await page.route('**/rest/v1/rpc/push_*', (route) => {
      const name = route.request().url().split('/').at(-1)!
      if (name === answers.refuse) return route.fulfill({ status: 500, json: { message: 'no' } })
      calls.push([name, route.request().postDataJSON()])
      return route.fulfill({ json: name === 'push_enabled' ? (answers.enabled ?? true) : null })
    })
    return {
      of: (name: string) => calls.filter(([called]) => called === name).map(([, given]) => given),
    }
  }

  // Describes the browser as the page finds it. Without `answer`, asking leaves the permission as
  // it was; without `pushService`, subscribing works; without `agent`, the real user agent stays.
  interface BrowserState {
    permission: NotificationPermission
    /** What the person answers when asked. */
    answer?: NotificationPermission
    pushService?: 'works' | 'fails' | 'missing'
    agent?: string
  }

  async function browser(page: Page, state: BrowserState) {
    // Init scripts run again on each load, so a reload puts the permission back to its starting
    // value, even if it was granted in between. The state is passed as an argument because the
    // page can't see the test's variables.
    await page.addInitScript(({ permission, answer, pushService = 'works', agent }) => {
      if (agent) Object.defineProperty(navigator, 'userAgent', { value: agent })
      let now = permission
      Object.defineProperty(Notification, 'permission', { get: () => now })
      Notification.requestPermission = async () => {
        now = answer ?? now
        return now
      }
      if (pushService === 'missing') Reflect.deleteProperty(window, 'PushManager')
      else {
        PushManager.prototype.getSubscription = async () => null
        PushManager.prototype.subscribe = async (options) => {
          if (pushService === 'fails') throw new Error('no push service')
          // The key's length becomes part of the fake subscription and so of the token, which lets
          // the test of the switch check the key that was handed to the browser.
          const key = options?.applicationServerKey as Uint8Array
          return { endpoint: 'https://push.example/1', keyLength: key.length } as unknown as PushSubscription
        }
      }
    }, state)
  }

  const OFF = 'Turned off. You won’t get notifications for new messages on any device.'
  const ON = 'On for this device. New customer texts and team messages show up here.'
  const FAILED = 'Notifications couldn’t start in this browser. Reload the page and try again.'
  const ASK = 'Turn this on to get new messages on this device.'

  // Holds the status text, the browser, the server's switch, and whether notifications end up on.
  // Being on takes both sides: a granted permission with the server's switch off gives the second
  // row, an open permission with the switch on gives the third.
  const browserStates: [string, BrowserState, boolean, boolean][] = [
    [ON, { permission: 'granted' }, true, true],
    [OFF, { permission: 'granted' }, false, false],
    [ASK, { permission: 'default' }, true, false],
    [
      "Blocked in this browser's settings — allow notifications for this site there.",
      { permission: 'denied' },
      true,
      false,
    ],
    [FAILED, { permission: 'granted', pushService: 'fails' }, true, false],
    ['Not available in this browser.', { permission: 'granted', pushService: 'missing' }, true, false],
    [
      'Available once Tovrena is on your Home Screen. In Safari, tap Share, then "Add to Home Screen".',
      { permission: 'default', pushService: 'missing', agent: 'iPhone' },
      true,
      false,
    ],
  ]
  for (const [text, state, enabled, on] of browserStates) {
    test(`in a browser: ${text}`, async ({ page }) => {
      await browser(page, state)
      const server = await serve(page, { enabled })
      await page.goto(DEVICE_PAGE)
      await ready(page)
      await expect(card(page).getByRole('status')).toHaveText(text)
      await expect(toggle(page)).toBeChecked({ checked: on })
      // A missing push service disables the switch; after a denied permission or a failed start it
      // can still be pressed.
      await expect(toggle(page)).toBeEnabled({ enabled: state.pushService !== 'missing' })
      expect(server.of('push_register')).toHaveLength(on ? 1 : 0)
    })
  }

  test('the switch asks the browser, registers it, and signing out takes it off the list', async ({ page }) => {
    await browser(page, { permission: 'default', answer: 'granted' })
    const server = await serve(page)
    await page.goto(DEVICE_PAGE)
    await ready(page)
    await toggle(page).click()
    await expect(card(page).getByRole('status')).toHaveText(ON)
    // A browser's token is its subscription as JSON text, so the keys must stand in the same order
    // as in the fake subscription.
    const token = JSON.stringify({ endpoint: 'https://push.example/1', keyLength: 65 })
    expect(server.of('push_register')).toEqual([{ p_platform: 'web', p_token: token, p_app: 'admin' }])
    await toggle(page).click()
    await expect(card(page).getByRole('status')).toHaveText(OFF)
    expect(server.of('push_set_enabled')).toEqual([{ p_on: true }, { p_on: false }])
    await page.getByRole('button', { name: 'Sign out' }).click()
    await expect(page.getByRole('log')).toContainText('signed out')
    expect(server.of('push_unregister')).toEqual([{ p_token: token }])
  })

  test('a browser that cannot start them, and a server that does not save the switch', async ({ page }) => {
    await browser(page, { permission: 'default', answer: 'granted', pushService: 'fails' })
    await serve(page, { enabled: true })
    await page.goto(DEVICE_PAGE)
    await ready(page)
    await toggle(page).click()
    await expect(card(page).getByRole('status')).toHaveText(FAILED)

    // The pattern has to equal the one in `serve`, or the old route stays. From here the server
    // refuses to save the switch, so a click must end with it off again, as the server has it.
    await page.unroute('**/rest/v1/rpc/push_*')
    await serve(page, { enabled: false, refuse: 'push_set_enabled' })
    await page.reload()
    await ready(page)
    await toggle(page).click()
    await expect(toggle(page)).not.toBeChecked()
    await expect(card(page).getByRole('status')).toHaveText(OFF)
  })

  test('a device that the server did not take is not called on', async ({ page }) => {
    await browser(page, { permission: 'granted' })
    await serve(page, { refuse: 'push_register' })
    await page.goto(DEVICE_PAGE)
    await ready(page)
    await expect(card(page).getByRole('status')).toHaveText(FAILED)
    await page.unroute('**/rest/v1/rpc/push_*')
    await serve(page)
    await toggle(page).click()
    await expect(toggle(page)).toBeChecked()
  })

  test('a phone is asked once at the start and again only by the switch', async ({ page }) => {
    const phone = await FakePhone.around(page)
    // The phone says 'prompt' on both loads, so it would allow a second question. The first load
    // asks and is denied; after the reload the app has to remember that it asked, and leaves the
    // next question to the switch.
    phone.answers['PushNotifications.checkPermissions'] = { receive: 'prompt' }
    phone.answers['PushNotifications.requestPermissions'] = { receive: 'denied' }
    const server = await serve(page)
    await page.goto(DEVICE_PAGE)
    await ready(page)
    await expect(card(page).getByRole('status')).toHaveText(
      "Blocked in this phone's settings — turn on notifications for Tovrena there.",
    )
    await page.reload()
    await ready(page)
    await expect(card(page).getByRole('status')).toHaveText(ASK)
    expect(phone.asked('PushNotifications', 'requestPermissions')).toHaveLength(1)

    phone.answers['PushNotifications.requestPermissions'] = { receive: 'granted' }
    await toggle(page).click()
    await expect(card(page).getByRole('status')).toHaveText(ON)
    expect(phone.asked('PushNotifications', 'register')).toHaveLength(1)
    // On a phone the token comes as an event some time after `register`. The status already says
    // on, but the server learns of the device with this event.
    await phone.emit('PushNotifications', 'registration', { value: 'token-1' })
    await expect
      .poll(() => server.of('push_register'))
      .toEqual([{ p_platform: 'android', p_token: 'token-1', p_app: 'admin' }])
  })

  test('a tap on a phone opens the conversation, the event or the other business', async ({ page }) => {
    const phone = await FakePhone.around(page)
    await serve(page)
    await page.goto(`${DEVICE_PAGE}?b=b1&mc=t0#here`)
    await ready(page)
    await expect(page).toHaveURL(/\?b=b1#here$/)
    const tap = (data: object) =>
      phone.emit('PushNotifications', 'pushNotificationActionPerformed', { notification: { data } })
    await tap({ url: '/patterns/?b=b1', thread: 't1' })
    // Two leading slashes make this url name another host. The event must open without leaving the
    // page, and the log shows that: the entries from before the tap are still in it.
    await tap({ url: '//evil.example/', thread: 'assign:event:42' })
    await expect(page.getByRole('log')).toHaveText(/^conversation t0\s+ready\s+conversation t1\s+event 42\s*$/)
    // Another business means another page load, so the conversation travels in the address as
    // `mc`, the parameter that opened t0 above.
    await tap({ url: '/app/?b=b2', thread: 't2' })
    await expect(page).toHaveURL(/\/app\/\?b=b2&mc=t2$/)
  })
})

test('theme and hidden amounts hold over a reload and are there with the first paint', async ({ page }) => {
  await page.emulateMedia({ colorScheme: 'light' })
  await page.goto(DEVICE_PAGE)
  const root = page.locator('html')
  await expect(root).toHaveAttribute('data-theme', 'light')
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect(root).toHaveAttribute('data-theme', 'dark')
  await page.getByRole('button', { name: 'Switch theme' }).click()
  await page.getByRole('button', { name: 'Hide amounts' }).click()

  await page.reload()
  await expect(page.getByRole('button', { name: 'Show amounts' })).toHaveAttribute('aria-pressed', 'true')
  await expect(page.locator('.money')).toHaveCSS('visibility', 'hidden')

  // With script files blocked, what still runs is what the HTML carries itself. The system scheme
  // is dark, so a light page proves that the stored choice is applied without the app's code.
  await page.route('**/*.{js,ts}', (route) => route.abort())
  await page.reload()
  await expect(root).toHaveAttribute('data-theme', 'light')
  await expect(page.locator('meta[name=theme-color]')).toHaveAttribute('content', '#ffffff')
})

/**
 * Waits until the page has logged that it is set up. The word may stand among other entries, such
 * as a conversation opened during the load.
 */
async function ready(page: Page) {
  await expect(page.getByRole('log')).toContainText('ready')
}
