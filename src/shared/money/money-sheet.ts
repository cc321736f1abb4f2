import { askBeforeUnload } from '../ui/layers/typed.ts'
import { open, type SheetHandle, type SheetOptions, type Work } from '../ui/sheet/edit-sheet.ts'
import { CHECKING, isAnythingOnItsWay, moveMoney, onItsWay } from './write.ts'

/** Sheets that move money or change a price, of a job, a customer or a gift card. They can be left while nobody answers. */

// With the page it would be gone: nobody else knows of it.
askBeforeUnload(isAnythingOnItsWay)

/** What such a sheet does, again and again until it is known how it ended. So it makes no ids, and tells only its success. */
export const moving =
  (of: string, work: Work): Work =>
  (sheet) =>
    moveMoney(of, async () => work(sheet), sheet)

/**
 * A sheet waits for what is on its way there when it opens. What was begun in the same sheet before is what is wanted here,
 * so it ends with that.
 */
export function awaitMove(of: string, sheet: SheetHandle): void {
  const other = onItsWay(of)
  if (!other) return
  void sheet.run(async () => {
    sheet.setError(CHECKING)
    if (other.title === sheet.title) return void (await other.end)
    await Promise.allSettled([other.end])
    sheet.setError('')
    return false
  }, 'saved')
}

export function openMoneySheet(of: string, options: SheetOptions & { onSave: Work }): SheetHandle {
  const sheet = open({ ...options, onSave: moving(of, options.onSave) })
  awaitMove(of, sheet)
  return sheet
}
