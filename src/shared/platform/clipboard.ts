const PLAIN = 'text/plain'
const asFile = (text: string) => new Blob([text], { type: PLAIN })

/**
 * Browsers refuse it now and then. Safari takes a text only right after the press that asked for it, so that one which
 * still has to be fetched is handed over as a promise.
 */
export async function copyText(text: string | Promise<string>): Promise<boolean> {
  try {
    if (typeof text === 'string') await navigator.clipboard.writeText(text)
    else await navigator.clipboard.write([new ClipboardItem({ [PLAIN]: text.then(asFile) })])
    return true
  } catch {
    return false
  }
}
