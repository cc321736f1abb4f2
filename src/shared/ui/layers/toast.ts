import './toast.css'
import { failureOfBusy } from './failure-note.ts'

export type ToastType = 'success' | 'error'

const SHOWN_MS = 5000
const LEAVING_MS = 300
/** A success that came along with a sheet is still read. */
const READ_MS = 1500

/** The notes on the screen, and since when. */
const shown = new Map<HTMLElement, number>()

/** A short note at the top right that goes by itself, or when it is pressed. */
export function showToast(message: string, type?: ToastType): void {
  const toast = document.createElement('div')
  toast.className = type ? `toast toast-${type}` : 'toast'
  toast.textContent = message
  toast.addEventListener('click', () => leave(toast))
  for (const other of shown.keys()) if (other.isEqualNode(toast)) remove(other)
  container().append(toast)
  shown.set(toast, performance.now())
  const stay = type === 'error' ? failureOfBusy(message) : undefined
  setTimeout(() => {
    leave(toast)
    stay?.()
  }, SHOWN_MS)
}

/** Whether somebody was told something since then, as `performance.now()` counts. */
export const hasToastSince = (moment: number) => [...shown.values()].some((since) => since >= moment)

/** Called when a sheet opens: what went well before has been read, and would lie over the new one. */
export function endSuccesses(): void {
  for (const [toast, since] of shown) {
    if (toast.matches('.toast-success')) setTimeout(leave, since + READ_MS - performance.now(), toast)
  }
}

function leave(toast: HTMLElement): void {
  toast.classList.add('toast-hide')
  setTimeout(remove, LEAVING_MS, toast)
}

function remove(toast: HTMLElement): void {
  toast.remove()
  shown.delete(toast)
}

/** Pages bring the container along, because screen readers only follow a live region that they already know. */
function container(): HTMLElement {
  const found = document.getElementById('toast-container')
  if (found) return follow(found)
  const made = document.createElement('div')
  made.id = 'toast-container'
  made.role = 'status'
  document.body.append(made)
  return follow(made)
}

let room: ResizeObserver | undefined

/** On phones and tablets the page makes room for its notes: there they would always lie on something that counts. */
function follow(box: HTMLElement): HTMLElement {
  room ??= new ResizeObserver(() => {
    const { classList, style } = document.documentElement
    // Browsers go through the whole page for it.
    if (!classList.contains('shell-on') && !style.getPropertyValue('--toast-room')) return
    style.setProperty('--toast-room', `${box.offsetHeight}px`)
  })
  room.observe(box)
  return box
}
