/** Web pages that people put among the apps of their device. */

export const isInstalled = () =>
  matchMedia('(display-mode: standalone)').matches || (navigator as { standalone?: boolean }).standalone === true

/** iPads call themselves Macs, but no Mac has a touch screen. */
export function isAppleTouchDevice(): boolean {
  const agent = navigator.userAgent
  return /iPhone|iPad|iPod/.test(agent) || (agent.includes('Macintosh') && navigator.maxTouchPoints > 1)
}

/** Apple's devices let no page offer it. */
export const APPLE_WAY = 'In Safari, tap Share, then "Add to Home Screen".'
