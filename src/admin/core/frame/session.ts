/*
 * Takes a person from the sign-in to the first screen. The sign-in is given findPerson, which
 * matches an address to an employee, and proceedToDashboard, which opens the console for that
 * employee.
 */
import { db } from '../../../shared/business/backend.ts'
import { enterAs, leave } from '../../../shared/business/person.ts'
import { loadBusinessPrefs } from '../../../shared/business/preferences.ts'
import type { EmployeeRecord } from '../../../shared/business/records/employee.ts'
import { activeEmployees } from '../../../shared/business/store.ts'
import { pause } from '../../../shared/platform/pause.ts'
import { sameAddress } from '../../../shared/sign-in/account.ts'
import { AppSignIn } from '../../../shared/sign-in/app-sign-in.ts'
import { fetchAhead, inBackground } from '../../../shared/ui/layers/on-demand.ts'
import { loadDashboard } from '../deep-links.ts'
import { tellEntered } from '../entry.ts'
import { askEarly, forgetEarly, loadEmployees } from '../loader.ts'
import { showDashboard } from './frame.ts'
import { openFirstView } from './navigation.ts'
import { initShell } from './shell-wiring.ts'

/** How people get into the console. */

const signIn = new AppSignIn({
  host: document.getElementById('login-screen')!,
  db,
  app: { name: 'Admin', id: 'admin', home: '/admin/' },
  expect: askEarly,
  findPerson,
  enter: proceedToDashboard,
})

export function initApp(): void {
  leave()
  void signIn.start()
}

/** Who it is, the preferences and the working set are asked for together: only their answers have an order. */
async function findPerson(email: string): Promise<EmployeeRecord | undefined> {
  askEarly(email)
  try {
    await Promise.all([loadEmployees(), loadBusinessPrefs()])
  } catch (error) {
    // The early requests are dropped before the error goes on. Throwing keeps a failed load apart
    // from an address that no active employee has, which gives undefined.
    forgetEarly()
    throw error
  }
  return findEmployeeByEmail(email)
}

function findEmployeeByEmail(email: string): EmployeeRecord | undefined {
  return activeEmployees().find((employee) => sameAddress(employee.email, email))
}

/** Named only now: it loads what everything else needs. */
const publishMore = () => inBackground(() => import('./more-globals.ts'))()

/**
 * The order matters: the role must be set before the frame draws menus that depend on it, and the
 * side menu must be drawn before initShell looks up its slot for the business switch. The last two
 * calls are not awaited, so this resolves while areas start and data loads. The further globals
 * follow only if loading the dashboard succeeds.
 */
async function proceedToDashboard(employee: EmployeeRecord): Promise<void> {
  enterAs(employee)
  showDashboard()
  await pause()
  initShell()
  await pause()
  openFirstView()
  void tellEntered()
  void loadDashboard().then(fetchAhead).then(publishMore)
}
