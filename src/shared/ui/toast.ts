import './toast.css'

export type ToastType = 'success' | 'error'

const SHOWN_MS = 5000
const LEAVING_MS = 300

/** A short note at the top right that goes by itself. */
export function showToast(message: string, type?: ToastType): void {
  const toast = document.createElement('div')
  toast.className = type ? `toast toast-${type}` : 'toast'
  toast.textContent = message
  container().append(toast)
  setTimeout(() => {
    toast.classList.add('toast-hide')
    setTimeout(() => toast.remove(), LEAVING_MS)
  }, SHOWN_MS)
}

/** Pages bring the container along, because screen readers only follow a live region that they already know. */
function container(): HTMLElement {
  const found = document.getElementById('toast-container')
  if (found) return found
  const made = document.createElement('div')
  made.id = 'toast-container'
  made.role = 'status'
  document.body.append(made)
  return made
}
