import { confirm } from '../sheet/edit-sheet/confirm.ts'
import { typedParts } from './typed.ts'

/** Hosts drop the files of the version before, and an open page may still need some of them. */

/** The person waits for a screen, and may have no network. */
const LIMIT_MS = 3000

/** Which version of the open page the host has; "none" where it can't be asked. */
export async function versionOfHost(): Promise<'own' | 'new' | 'none'> {
  const own = document.querySelector('script[type="module"][src]')?.getAttribute('src')
  const page = await readPage().catch(() => '')
  // A network's own page has no such script.
  if (!own || !page.includes('type="module"')) return 'none'
  return page.includes(own) ? 'own' : 'new'
}

async function readPage(): Promise<string> {
  const answer = await fetch(location.pathname, { cache: 'no-store', signal: AbortSignal.timeout(LIMIT_MS) })
  return answer.text()
}

const REASONS = {
  new: { title: 'There is a new version', message: 'It has to be loaded before this can open.' },
  own: { title: 'A part of this page is missing', message: 'The page has to be loaded again before this can open.' },
}

/** What was typed can't move to the page that is loaded: it stays in this tab, where it can still be saved. */
export async function offerToLoad(version: keyof typeof REASONS): Promise<void> {
  const { title, message } = REASONS[version]
  const isTyped = typedParts().length > 0
  const isWanted = await confirm({
    title,
    message: isTyped ? `${message} What you typed stays here.` : message,
    confirmLabel: isTyped ? 'Load in new tab' : 'Load it',
    cancelLabel: 'Later',
  })
  if (!isWanted) return
  if (isTyped) window.open(location.href)
  else location.reload()
}
