/** Browsers refuse it now and then, such as when the press that asked for it is too long ago. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return false
  }
}
