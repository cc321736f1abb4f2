import { db } from '../../shared/business/backend.ts'
import { leave } from '../../shared/business/person.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import { signOut } from '../../shared/sign-in/sign-out.ts'

export function doLogout(): void {
  TovrenaShell.closeAll(true, true)
  document.getElementById('dashboard')!.hidden = true
  leave()
  void signOut(db, document.getElementById('login-screen')!)
}
