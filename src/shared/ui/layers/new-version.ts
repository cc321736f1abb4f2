import { confirm } from '../sheet/edit-sheet/confirm.ts'
import { typedParts } from './typed.ts'

/** Hosts drop the files of the version before, and an open page may still need some of them. */

/** The person waits for a screen, and may have no network. */
const LIMIT_MS = 3000

/** Whether the host has another version than the one that is open. */
export async function isOutdated(): Promise<boolean> {
  const own = document.querySelector('script[type="module"][src]')?.getAttribute('src')
  const page = await readPage().catch(() => '')
  // A network's own page has no such script.
  return Boolean(own) && page.includes('type="module"') && !page.includes(own!)
}

async function readPage(): Promise<string> {
  const answer = await fetch(location.pathname, { cache: 'no-store', signal: AbortSignal.timeout(LIMIT_MS) })
  return answer.text()
}

/** What was typed can't move to the new version: it stays in this tab, where it can still be saved. */
export async function offerNewVersion(): Promise<void> {
  const isTyped = typedParts().length > 0
  const isWanted = await confirm({
    title: 'There is a new version',
    message: `It has to be loaded before this can open.${isTyped ? ' What you typed stays here.' : ''}`,
    confirmLabel: isTyped ? 'Load in new tab' : 'Load it',
    cancelLabel: 'Later',
  })
  if (!isWanted) return
  if (isTyped) window.open(location.href)
  else location.reload()
}
