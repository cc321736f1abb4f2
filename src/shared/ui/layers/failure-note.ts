import './failure-note.css'

let count = 0

/**
 * What fails while a button is busy was asked for there. Answers what puts the message beside that button, to be called when
 * the note on the screen goes; it stands until somebody tries again.
 */
export function failureOfBusy(message: string): (() => void) | undefined {
  const [button, another] = document.querySelectorAll<HTMLElement>('button[aria-busy="true"]')
  if (!button || another) return undefined
  const note = document.createElement('p')
  note.className = 'failed-here'
  note.id = `failed-${++count}`
  note.textContent = message
  const tryAgain = new AbortController()
  const forget = () => {
    tryAgain.abort()
    note.remove()
    if (button.getAttribute('aria-describedby') === note.id) button.removeAttribute('aria-describedby')
  }
  button.addEventListener('click', forget, { signal: tryAgain.signal })
  return () => {
    if (tryAgain.signal.aborted || !button.isConnected) return
    const foot = button.closest('.es-foot, .fp-foot')
    if (foot) foot.before(note)
    else button.parentElement!.append(note)
    if (!button.hasAttribute('aria-describedby')) button.setAttribute('aria-describedby', note.id)
  }
}
