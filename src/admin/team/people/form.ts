import type { EmployeeRecord } from '../../../shared/business/records/employee.ts'
import { employeeFullName } from '../../../shared/business/records/employee.ts'
import { payFault } from '../../../shared/rules/pay/pay-field.ts'
import { mailFault } from '../../../shared/rules/values/text.ts'
import type { Pay } from './reads.ts'

/** What is typed about a team member, as plain data: details and pay are stored by steps of their own. */

export const detailsOf = (person?: EmployeeRecord) => {
  const { firstName = '', lastName = '', phone = '', role = '', photo = null } = person ?? {}
  return { firstName, lastName, phone, role, photo }
}

type Details = ReturnType<typeof detailsOf>

export const columnsOf = (form: Details) => ({
  first_name: form.firstName.trim(),
  last_name: form.lastName.trim(),
  phone: form.phone.trim() || null,
  role: form.role,
  photo_url: form.photo,
})

/** What stands with somebody's pay, where the team can't read it. */
export interface PayForm {
  /** Pay that nobody could read can't be changed. */
  isKnown: boolean
  /** In cents. Null means "not set". */
  rate: number | null
  commission: number | null
  notes: string
}

export const payFormOf = (pay?: Pay): PayForm => ({
  isKnown: pay !== undefined,
  rate: typeof pay?.hourly_rate === 'number' ? Math.round(pay.hourly_rate * 100) : null,
  commission: pay?.commission_pct ?? null,
  notes: pay?.notes ?? '',
})

export const payColumnsOf = ({ rate, commission, notes }: PayForm): Pay => ({
  hourly_rate: rate === null ? null : rate / 100,
  commission_pct: commission,
  notes: notes.trim() || null,
})

const INCOMPLETE = 'Please complete first name, last name, email, and role.'

/**
 * What is wrong, by the id of the field; `team` is everybody who was ever in it. Whoever was not invited yet may be entered
 * once more.
 */
export function errorsOf(
  form: Details & PayForm & { email: string },
  id: string,
  team: readonly EmployeeRecord[],
): Record<string, string> {
  const email = form.email.trim().toLowerCase()
  const isNew = !team.some((person) => person.id === id)
  const other = team.find(
    (person) =>
      person.id !== id && person.email.toLowerCase() === email && !(isNew && person.active && person.toInvite !== null),
  )
  const missing = (text: string) => (text.trim() ? '' : INCOMPLETE)
  return {
    'pe-first': missing(form.firstName),
    'pe-last': missing(form.lastName),
    'pe-email':
      missing(email) ||
      mailFault(email, team.find((person) => person.id === id)?.email.toLowerCase()) ||
      (other ? `${employeeFullName(other)} has this email address${other.active ? '' : ' and is disabled'}.` : ''),
    'pe-role': missing(form.role) || (isLastOwner(id, team) && form.role !== 'Owner' ? ONE_OWNER : ''),
    'pe-rate': payFault('rate', form.rate === null ? null : form.rate / 100),
    'pe-commission': payFault('commission', form.commission),
  }
}

const ONE_OWNER = 'A business needs at least one active Owner.'

export function isLastOwner(id: string, team: readonly EmployeeRecord[]): boolean {
  const owners = team.filter(({ active, role }) => active && role === 'Owner')
  return owners.length === 1 && owners[0]?.id === id
}
