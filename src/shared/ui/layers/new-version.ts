import { confirm } from '../sheet/edit-sheet/confirm.ts'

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

export async function offerNewVersion(): Promise<void> {
  const isWanted = await confirm({
    title: 'There is a new version',
    message: 'It has to be loaded before this can open.',
    confirmLabel: 'Load it',
    cancelLabel: 'Later',
  })
  if (isWanted) location.reload()
}
