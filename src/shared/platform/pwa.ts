/*
 * Importing this module runs it: outside the native shell it registers the worker, then sets up
 * the install hint unless the app is installed or the hint was dismissed before. One section, kept
 * in `hint`, serves the whole page, while the browser's install event waits in `offer` until the
 * button uses it. Closing the hint or installing stores the dismissal for later page loads; a
 * declined prompt only hides the section.
 */
import './pwa.css'
import { html, nothing, render } from 'lit-html'
import { deviceStore } from './device-store.ts'
import { APPLE_WAY, isAppleTouchDevice, isInstalled } from './home-screen.ts'
import { isNative } from './native.ts'

/** In a browser: keeps the service worker registered and offers once to put the app on the home screen. */

interface InstallPromptEvent extends Event {
  prompt(): Promise<unknown>
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>
}

const DISMISSED_KEY = 'tovrena-install-hint-dismissed'
let hint: HTMLElement | null = null
let offer: InstallPromptEvent | null = null

if (!isNative) {
  registerWorker()
  if (!isInstalled() && deviceStore.get(DISMISSED_KEY) !== '1') offerInstall()
}

function registerWorker(): void {
  if (!('serviceWorker' in navigator)) return
  // Pages work without it, so a failure needs no word.
  const register = () => void navigator.serviceWorker.register('/sw.js', { scope: '/' }).catch(() => undefined)
  // Once the page is complete, `load` has already fired, and a listener added then would never
  // run.
  if (document.readyState === 'complete') register()
  else window.addEventListener('load', register, { once: true })
}

function offerInstall(): void {
  if (isAppleTouchDevice()) {
    show(APPLE_WAY)
    return
  }
  window.addEventListener('beforeinstallprompt', (event) => {
    // Holds back the browser's own prompt, so that the event can be used later from the button's
    // click.
    event.preventDefault()
    offer = event as InstallPromptEvent
    show('Open it from your home screen, full screen.', install)
  })
  window.addEventListener('appinstalled', dismiss)
}

async function install(): Promise<void> {
  // The offer is taken before the first await, because an event can prompt only once: a second
  // click finds null and stops.
  const asked = offer
  offer = null
  if (!asked) return
  await asked.prompt()
  const { outcome } = await asked.userChoice
  if (outcome === 'accepted') dismiss()
  else hide()
}

function show(text: string, onInstall?: () => void): void {
  // A hidden hint counts too, so a later install event renews `offer` but doesn't bring the hint
  // back on this page.
  if (hint) return
  hint = document.createElement('section')
  hint.className = 'tv-install'
  hint.setAttribute('aria-label', 'Install Tovrena')
  hint.toggleAttribute('data-install-hint', true)
  render(
    html`<img src="/brand/icon-192.png" alt="" width="44" height="44" />
      <p class="tv-install-text"><strong>Install Tovrena on this phone</strong>${text}</p>
      ${onInstall ? html`<button type="button" class="btn btn-primary" @click=${onInstall}>Install</button>` : nothing}
      <button type="button" class="btn btn-icon tv-install-close" aria-label="Close" @click=${dismiss}>×</button>`,
    hint,
  )
  document.body.append(hint)
  // Observing reports the size once at the start, so the room is made even if the hint never
  // resizes.
  new ResizeObserver(makeRoom).observe(hint)
}

/** The page's own floating buttons stand above the hint, which is as high as its text. */
function makeRoom(): void {
  if (hint?.offsetHeight) document.documentElement.style.setProperty('--tv-install', `${hint.offsetHeight}px`)
}

function dismiss(): void {
  deviceStore.set(DISMISSED_KEY, '1')
  hide()
}

function hide(): void {
  if (hint) hint.hidden = true
}
