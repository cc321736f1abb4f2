/*
 * Turns employee rows into the record that screens read, with absent text as empty strings, and
 * builds names and initials from such a record.
 */
import type { Row } from '../../platform/database.ts'

export interface EmployeeRecord {
  id: string
  firstName: string
  lastName: string
  phone: string
  email: string
  role: string
  photo: string | null
  /**
   * False only when the row says false outright; null counts as active.
   */
  active: boolean
  /** Since when they are not active. */
  leftAt: string | null
  /** The invitation that they still have to get. */
  toInvite: string | null
  /** The one that they usually collect by. */
  paymentMethod: string
  createdDate: Date
}

export function employeeFromRow(row: Row<'employees'>): EmployeeRecord {
  return {
    id: row.id,
    firstName: row.first_name || '',
    lastName: row.last_name || '',
    phone: row.phone || '',
    email: row.email || '',
    role: row.role || 'Technician',
    photo: row.photo_url,
    active: row.is_active !== false,
    leftAt: row.left_at,
    toInvite: row.to_invite,
    paymentMethod: row.preferred_payment_method || '',
    createdDate: new Date(row.created_at),
  }
}

export function employeeFullName(employee: Pick<EmployeeRecord, 'firstName' | 'lastName'>): string {
  return `${employee.firstName} ${employee.lastName}`.trim()
}

/**
 * Spreading a string splits it by code points, so a character made of two UTF-16 units is not cut
 * in half. Ana Ruiz gives "AR", Ruiz alone "?R", and no name at all "?".
 */
export function employeeInitials(employee: Pick<EmployeeRecord, 'firstName' | 'lastName'>): string {
  return `${[...employee.firstName][0] ?? '?'}${[...employee.lastName][0] ?? ''}`.toUpperCase()
}
