import { App } from '@capacitor/app'
import { Browser } from '@capacitor/browser'
import { Capacitor } from '@capacitor/core'
import { SplashScreen } from '@capacitor/splash-screen'
import { StatusBar, Style } from '@capacitor/status-bar'

/** The phone shell around the page: system browser, back button, status bar and splash screen. Inert in a browser. */

export const isNative = Capacitor.isNativePlatform()
export const platform = isNative ? Capacitor.getPlatform() : 'web'

/** Answers true when it used the press. */
export type BackHandler = () => boolean

const SPLASH_LIMIT_MS = 4000
const backHandlers: BackHandler[] = []
const openWindow = window.open.bind(window)

if (isNative) adaptToShell()

export function openExternal(url: string): void {
  if (isNative && Capacitor.isPluginAvailable('Browser')) void Browser.open({ url }).catch(ignore)
  else openWindow(url, '_blank', 'noopener')
}

/** Registers a handler for the phone's back button; the newest is asked first. Returns its unregister function. */
export function onBack(handler: BackHandler): () => void {
  backHandlers.push(handler)
  return () => {
    for (let i = backHandlers.length - 1; i >= 0; i--) if (backHandlers[i] === handler) backHandlers.splice(i, 1)
  }
}

function adaptToShell(): void {
  document.documentElement.classList.add('tv-native')
  sendOtherSitesOutside()
  listenForBack()
  colourStatusBar(document.documentElement.dataset.theme)
  document.addEventListener('tovrena:theme', (event) => colourStatusBar(event.detail.mode))

  // The page's full load also waits for the map and card scripts, so the splash goes once the document is parsed.
  let hidden = false
  const hideSplash = () => {
    if (!hidden) void SplashScreen.hide().catch(ignore)
    hidden = true
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', hideSplash, { once: true })
  else hideSplash()
  setTimeout(hideSplash, SPLASH_LIMIT_MS)
}

function sendOtherSitesOutside(): void {
  window.open = (url, target, features) => {
    const outside = otherSite(url)
    if (!outside) return openWindow(url, target, features)
    openExternal(outside)
    return null
  }
  document.addEventListener(
    'click',
    (event) => {
      const link = event.target instanceof Element ? event.target.closest('a[href]') : null
      const outside = link && otherSite(link.getAttribute('href') ?? '')
      if (!outside) return
      event.preventDefault()
      event.stopPropagation()
      openExternal(outside)
    },
    true,
  )
}

/** The full address when it belongs to another web site. */
function otherSite(address: string | URL | undefined): string | null {
  try {
    const url = new URL(address ?? '', location.href)
    return /^https?:$/.test(url.protocol) && url.origin !== location.origin ? url.href : null
  } catch {
    return null
  }
}

function listenForBack(): void {
  void App.addListener('backButton', ({ canGoBack }) => {
    for (const handler of [...backHandlers].reverse()) {
      try {
        if (handler()) return
      } catch (error) {
        console.error('[native] back handler failed', error)
      }
    }
    if (canGoBack) history.back()
    else void App.minimizeApp().catch(ignore)
  }).catch(ignore)
}

function colourStatusBar(mode: string | undefined): void {
  const light = mode === 'light'
  void StatusBar.setStyle({ style: light ? Style.Light : Style.Dark }).catch(ignore)
  if (platform === 'android') {
    void StatusBar.setBackgroundColor({ color: light ? '#ffffff' : '#0a1628' }).catch(ignore)
  }
}

function ignore(): void {
  // A missing or failing plugin leaves the shell as it was.
}
