/*
 * Takes the person out of the console, either after `mayLeave` agrees or at once, through the same
 * steps.
 */
import { db } from '../../shared/business/backend.ts'
import { mayLeave } from '../../shared/business/leaving.ts'
import { leave } from '../../shared/business/person.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import { signOut } from '../../shared/sign-in/sign-out.ts'

export async function doLogout(): Promise<void> {
  if (await mayLeave('logOut')) logOutNow()
}

/** For people whose account does not open this business any more. */
export function logOutNow(): void {
  TovrenaShell.closeAll(true, true)
  document.getElementById('dashboard')!.hidden = true
  leave()
  // Not awaited: callers go on while this runs, with the dashboard already hidden.
  void signOut(db, document.getElementById('login-screen')!)
}
