import { sessionStore } from '../platform/device-store.ts'
import * as TovrenaPerms from '../rules/settings/permissions.ts'
import { currentPrefs } from './preferences.ts'
import { type EmployeeRecord, employeeFullName } from './records/employee.ts'

/** The signed-in person and what their role may do. The back end enforces the same rules; here they hide controls. */

const SESSION_KEYS = ['loggedInEmail', 'loggedInName', 'loggedInRole', 'loggedInEmployeeId'] as const

let person: EmployeeRecord | null = null

/** The record stays current over reloads. Nobody is signed in before entry. */
export const myEmployee = () => person
export const currentRole = () => person?.role ?? ''

export function enterAs(employee: EmployeeRecord): void {
  person = employee
  const values = [employee.email, employeeFullName(employee), employee.role, String(employee.id)]
  SESSION_KEYS.forEach((key, i) => {
    sessionStore.set(key, values[i] ?? '')
  })
}

export function leave(): void {
  person = null
  for (const key of SESSION_KEYS) sessionStore.remove(key)
}

export function canDo<G extends TovrenaPerms.RightGroup>(group: G, action: TovrenaPerms.ActionIn<G>): boolean {
  return person !== null && TovrenaPerms.can(currentPrefs.roles, person.role, group, action)
}

/** For what writes to several tables, or needs a role besides. */
export const mayDo = (action: TovrenaPerms.Action) =>
  person !== null && TovrenaPerms.mayDo(currentPrefs.roles, person.role, action)

export const isOwnerRole = () => person?.role === 'Owner'
export const isOwnerOrManager = () => isOwnerRole() || person?.role === 'Manager'

/** Whoever may change jobs may keep their customers' records up to date as well; which ones, says `mayEditCustomer`. */
export const mayEditCustomers = () => canDo('customers', 'update') || canDo('jobs', 'update')

/** For the others, whatever adds up jobs counts only their own. */
export const seesAllJobs = () => canDo('jobs', 'view') && !canDo('misc', 'assigned_only')

/** The customer list itself, or the names of conversations. */
export const seesAllCustomers = () =>
  canDo('customers', 'view') || (canDo('messages', 'view') && !canDo('misc', 'assigned_only'))

/** Jobs, events and lists are cut to the person's own ones. */
export const seesOnlyAssigned = () => !isOwnerRole() && canDo('misc', 'assigned_only')

/** Who is on a new job at first: it would vanish from whoever sees only their own. */
export const firstAssigned = () => (seesOnlyAssigned() && person ? [person.id] : [])
