/*
 * Draws the notification card from a plain `DeviceNotices` value: `noticesOn` folds its four
 * fields into one switch position, and `statusText` puts the reason into words. Nothing here
 * changes that value. A press only calls `onPress`, and the caller has to change the value and
 * render again.
 */
import { html, type TemplateResult } from 'lit-html'
import { switchButton } from '../ui/fields/switch.ts'
import { APPLE_WAY, isAppleTouchDevice, isInstalled } from './home-screen.ts'

export interface DeviceNotices {
  /** What brings notifications to this device, if anything. */
  way: 'phone' | 'browser' | null
  /** The person's own switch, for all their devices. */
  wanted: boolean
  permission: 'granted' | 'denied' | 'undecided'
  /** Notifications are allowed but could not be started. */
  failed: boolean
}

/**
 * One missing condition is enough to show the switch as off, even while the person wants
 * notifications on their devices.
 */
export function noticesOn(device: DeviceNotices): boolean {
  return device.way !== null && device.wanted && !device.failed && device.permission === 'granted'
}

export function pushCard(device: DeviceNotices, onPress: () => void): TemplateResult {
  return html`<section class="card" aria-labelledby="push-h">
    <h3 class="card-title" id="push-h">Notifications</h3>
    <div class="es-switch-row">
      <span class="es-switch-text" id="push-l">New message notifications</span>
      ${switchButton({
        id: 'push-switch',
        labelledBy: 'push-l',
        checked: noticesOn(device),
        disabled: device.way === null,
        onChange: onPress,
      })}
    </div>
    <p class="muted small" id="push-status" role="status">${statusText(device)}</p>
  </section>`
}

const COULD_NOT_START = {
  browser: 'Notifications couldn’t start in this browser. Reload the page and try again.',
  phone: 'Notifications couldn’t start on this phone. Turn them on to try again.',
}

/**
 * The order of the cases decides which reason is told when several hold: with `wanted` false, a
 * failed start is not mentioned. The check of `way` comes first also because `COULD_NOT_START` has
 * no text for null.
 */
function statusText({ way, wanted, permission, failed }: DeviceNotices): string {
  if (!way) {
    return isAppleTouchDevice() && !isInstalled()
      ? `Available once Tovrena is on your Home Screen. ${APPLE_WAY}`
      : 'Not available in this browser.'
  }
  if (!wanted) return 'Turned off. You won’t get notifications for new messages on any device.'
  if (failed) return COULD_NOT_START[way]
  if (permission === 'granted') return 'On for this device. New customer texts and team messages show up here.'
  if (permission === 'undecided') return 'Turn this on to get new messages on this device.'
  return way === 'phone'
    ? "Blocked in this phone's settings — turn on notifications for Tovrena there."
    : "Blocked in this browser's settings — allow notifications for this site there."
}
