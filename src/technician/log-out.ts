/*
 * Logs the person out, after one limited try to send the work that still waits here. If some is
 * left they are asked, and staying signed in returns before anything is closed or hidden.
 */
import { db } from '../shared/business/backend.ts'
import { leave } from '../shared/business/person.ts'
import { within } from '../shared/platform/within.ts'
import * as TovrenaShell from '../shared/shell/shell.ts'
import { signOut } from '../shared/sign-in/sign-out.ts'
import * as TovrenaEditSheet from '../shared/ui/sheet/edit-sheet.ts'
import { sendUnsent, unsentWrites } from './unsent.ts'

const LIMIT_MS = 4000

/** What could not be sent stays on the phone for this person's next sign-in, and they are asked first. */
export async function doLogout(): Promise<void> {
  if (unsentWrites().length) await within(LIMIT_MS, sendUnsent)
  // Counted again, because the try above may have sent everything, and then there is nothing to
  // ask.
  if (unsentWrites().length && !(await leavesUnsent())) return
  TovrenaShell.closeAll(true, true)
  document.getElementById('app')!.hidden = true
  leave()
  // Not waited for: the app is already hidden by now.
  void signOut(db, document.getElementById('login-screen')!)
}

const leavesUnsent = () =>
  TovrenaEditSheet.confirm({
    title: 'Log out with unsent changes?',
    message:
      'Some of your work has not reached the office yet. It stays on this phone and is sent when you sign in here again.',
    confirmLabel: 'Log out',
    cancelLabel: 'Stay signed in',
    danger: true,
  })
