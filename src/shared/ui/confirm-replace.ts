import { confirm } from './edit-sheet.ts'

/** For forms that store a list as a whole, when somebody else stored it since the form was opened. */
export const confirmReplace = (things: string): Promise<boolean> =>
  confirm({
    title: `Somebody else changed these ${things}`,
    message: 'Yours take the place of all that were saved meanwhile. To keep those, close this and open it again.',
    confirmLabel: 'Save mine',
    cancelLabel: 'Go back',
  })
