import type { Row } from '../platform/database.ts'
import { durationRule } from '../rules/catalog/job-duration.ts'
import { jobContact, recipients } from '../rules/customers/contacts.ts'
import { itemsDuration } from '../rules/jobs/job-items.ts'
import { isFinished } from '../rules/jobs/job-status.ts'
import { wasInTeam } from '../rules/jobs/people.ts'
import { placeOf } from '../rules/jobs/place.ts'
import { lastDayOf } from '../rules/jobs/schedule.ts'
import { type TotalRow, totalRows } from '../rules/money/job-totals.ts'
import { dayOf } from '../rules/pay/hours.ts'
import { dateOfDay, dayOfDate } from '../rules/time/days.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import { whyNotTexted } from '../rules/values/phone.ts'
import { label } from '../rules/vehicles/vehicle-info.ts'
import { smsOn } from './backend.ts'
import { fmtTime } from './formats.ts'
import { currentPrefs } from './preferences.ts'
import { type EmployeeRecord, employeeFullName, employeeInitials } from './records/employee.ts'
import type { JobRecord } from './records/job.ts'
import { activeEmployees, CATALOG_SERVICES, catalog, EMPLOYEES, findCustomer, findEmployee, SHOPS } from './store.ts'

/** What several screens say about a job: its title and place, whom to reach, who works it and how long it takes. */

export const jobTitle = (job: JobRecord) => job.title || job.serviceSummary || job.service || 'Job'

type PlacedJob = Pick<JobRecord, 'locationType' | 'shopId' | 'address'>

export const jobPlace = (job: PlacedJob) => placeOf(job, SHOPS)

export function jobPlaceText(job: PlacedJob): string {
  const { name, address } = jobPlace(job)
  return [name, address].filter(Boolean).join(' · ')
}

/** What the job's vehicles are called, with those that were deleted since; a dash without any. */
export function jobVehicles(
  { vehicleRows, items, vehicle }: JobRecord,
  nameOf: (vehicle: Row<'vehicles'>) => string = label,
): string[] {
  const names = [...vehicleRows.map(nameOf), ...items.flatMap((line) => line.vehicle || [])]
  return names.length ? [...new Set(names)] : [vehicle]
}

/** A job's money, line by line, as everybody in the business sees it. */
export function staffTotals(job: JobRecord): TotalRow[] {
  const { show_zero, enabled } = currentPrefs.tax
  return totalRows(job, { forStaff: true, showZeroTax: show_zero, taxEnabled: enabled })
}

const customerOf = ({ customer, customerType }: JobRecord) => ({
  customer_type: customerType,
  full_name: customer.name,
  phone: customer.phone,
  email: customer.email,
})
const contactsOfJob = ({ customerId }: JobRecord) => findCustomer(customerId)?.contacts ?? []

/** Whom the job is done with at a company, or who booked it for somebody else; null for the customer. */
export const jobContactRow = (job: JobRecord) => jobContact(job, customerOf(job), contactsOfJob(job))

export const jobRecipients = (job: JobRecord) => recipients(job, customerOf(job), contactsOfJob(job))

export function jobEmail(job: JobRecord): string {
  const contact = jobContactRow(job)
  return contact ? (contact.email ?? '') : job.customer.email
}

export function jobPhone(job: JobRecord): string {
  const contact = jobContactRow(job)
  return contact ? (contact.phone ?? '') : job.customer.phone
}

/** Empty when the contact takes no texts. */
export const jobTextPhone = (job: JobRecord) => (jobContactRow(job)?.no_texts ? '' : jobPhone(job))

/**
 * Why the business can't text the number of a job, to stand beside it; null when it can. A business without a number of its
 * own writes with people's phones, which reach every country.
 */
export const whyNoJobTexts = (job: JobRecord) => (smsOn() && jobTextPhone(job) ? whyNotTexted(jobTextPhone(job)) : null)

/** Who is on the job, of those who were assigned to it. `without` is somebody who is about to leave the team. */
export function peopleOn(job: JobRecord, without?: string): string[] {
  const day = job.undated ? null : dayOfDate(job.date)
  const leftOn = (id: string) => (id === without ? TovrenaTZ.today() : dayOf(findEmployee(id)?.leftAt) || null)
  return job.assignedEmployeeIds.filter((id) => wasInTeam(leftOn(id), { status: job.status, day }))
}

/** The same of one person, for many jobs: most are not theirs at all. */
export const isOn = (job: JobRecord, person: string): boolean =>
  job.assignedEmployeeIds.includes(person) && peopleOn(job).includes(person)

/** How many jobs are still to be done, and would be nobody's without this person. */
export const jobsLeftBy = (person: string, jobs: readonly JobRecord[]): number =>
  jobs.filter((job) => !isFinished(job.status) && isOn(job, person) && !peopleOn(job, person).length).length

export const jobPeople = (job: JobRecord) => peopleOn(job).flatMap((id) => findEmployee(id) ?? [])
export const jobPeopleNames = (job: JobRecord) => jobPeople(job).map(employeeFullName)

const PEOPLE_COLORS = ['#FF8C00', '#104872', '#1D9E75', '#a855f7', '#e11d48', '#0ea5e9', '#84cc16', '#f59e0b']

/** Tells people apart in avatars, chips and bars. */
export function employeeColor(employee: EmployeeRecord): string {
  return PEOPLE_COLORS[Math.max(0, EMPLOYEES.indexOf(employee)) % PEOPLE_COLORS.length]!
}

/** A team member for `avatar` and `avatars`. */
export const employeeFace = (employee: EmployeeRecord) => ({
  name: employeeFullName(employee),
  letters: employeeInitials(employee),
  colour: employeeColor(employee),
  photo: employee.photo,
})

/** A team member for the picker of assigned people. */
export const assignable = (employee: EmployeeRecord) => ({
  ...employeeFace(employee),
  id: employee.id,
  role: employee.role,
})

/** Whom a picker offers, and who may still stand among the chosen. */
export const teamChoices = () => ({
  people: activeEmployees().map(assignable),
  others: EMPLOYEES.filter(({ active }) => !active).map((person) => ({
    ...assignable(person),
    role: 'No longer active',
  })),
})

/** Other jobs carry the calendar's first slot, only to have a place there. */
export const hasTime = (job: JobRecord) => !job.undated && !job.allDay

export function jobTime(job: JobRecord): string {
  if (job.undated) return 'Not scheduled yet'
  return job.allDay ? 'All day' : fmtTime(job.time)
}

/** The day on which the job ends, when it takes several. */
export function jobLastDay(job: JobRecord, duration = jobMinutes(job)): Date | null {
  const { allDay, undated, time } = job
  return undated ? null : dateOfDay(lastDayOf({ date: dayOfDate(job.date), time, allDay, duration: duration ?? 0 }))
}

/** By the schedule, else by the job's lines, else by the catalog; null when none of them tells. */
export const jobMinutes = (job: JobRecord): number | null => minutesRule()(job)

/** The same for many jobs: the catalog is looked through once for each service. */
export function minutesRule(): (job: JobRecord) => number | null {
  const byCatalog = durationRule(CATALOG_SERVICES, catalog.index)
  return (job) => job.plannedMinutes || itemsDuration(job.items) || byCatalog(job)
}
