/**
 * Runs inline in the head of pages that ask for it with `<!-- load again -->`. A script or stylesheet that doesn't arrive
 * leaves the page blank or without its looks, and nothing of the app is there to say so.
 */

const TRIED_KEY = 'tovrena.loadedAgain'

let isMissing = false

/** What the app loads later by itself comes after this. */
addEventListener('error', notice, true)
addEventListener('DOMContentLoaded', () => {
  removeEventListener('error', notice, true)
  if (!isMissing) forgetTry()
  else if (isFirstTry()) location.reload()
  else tell()
})

function notice({ target }: Event): void {
  isMissing ||=
    target instanceof HTMLScriptElement || (target instanceof HTMLLinkElement && target.rel === 'stylesheet')
}

/** Without storage nobody would know, and the page could load for ever. */
function isFirstTry(): boolean {
  try {
    const isFirst = !sessionStorage.getItem(TRIED_KEY)
    sessionStorage.setItem(TRIED_KEY, '1')
    return isFirst
  } catch {
    return false
  }
}

function forgetTry(): void {
  try {
    sessionStorage.removeItem(TRIED_KEY)
  } catch {
    // Nothing was kept.
  }
}

/** Brings its own looks, and lies over whatever did arrive. */
function tell(): void {
  const dialog = document.createElement('dialog')
  dialog.setAttribute('aria-labelledby', 'load-again')
  dialog.style.cssText =
    'max-width: 20rem; margin: auto; padding: 1.5rem; border: 0; border-radius: 1rem; background: #fff; color: #0a1628; box-shadow: 0 0 0 200vmax #e3e8ee; font: 1rem/1.5 system-ui, sans-serif'
  dialog.innerHTML = `<h1 id="load-again" style="margin: 0; font-size: 1.25rem">This page didn’t load</h1>
    <p style="margin: 0.5rem 0 1.25rem">Part of it is missing. Check your connection and try again.</p>
    <button type="button" style="width: 100%; min-height: 3rem; border: 0; border-radius: 0.75rem; background: #0a1628; color: #fff; font: inherit; font-weight: 600">Try again</button>`
  dialog.querySelector('button')!.onclick = () => location.reload()
  dialog.oncancel = (event) => event.preventDefault()
  document.body.append(dialog)
  dialog.showModal()
}

export {}
