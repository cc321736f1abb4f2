/*
 * Reads jobs together with what surrounds them, for messages, documents and payments. jobToTellOf
 * starts from the job row, follows its ids to the business, customer, contacts, shop and vehicles,
 * and leaves the wording to shared rules; templateValues then turns its result into texts.
 * jobToPay goes the other way, from a typed job number to a job that the caller may take money
 * for. chargesOnSite brings charges from a request into one shape.
 */
import { type Contact, type MessageRecipients, recipients } from '../../../src/shared/rules/customers/contacts.ts'
import { firstName } from '../../../src/shared/rules/jobs/job.ts'
import { ALL_DAY, jobNumberText, nameForCustomer, vehiclesOfJob } from '../../../src/shared/rules/jobs/job-words.ts'
import { type JobPlace, placeLine, placeOf, type Shop } from '../../../src/shared/rules/jobs/place.ts'
import { listOf, objectOf } from '../../../src/shared/rules/values/stored.ts'
import type { KnownVehicle } from '../../../src/shared/rules/vehicles/told-apart.ts'
import { type Call, Refusal } from '../call.ts'
import { type Business, businessOf, shortDayText, timeText } from './business.ts'
import { dollars, id, text } from './fields.ts'
import { callerOnJob, callerWith, type Person } from './people.ts'
import { type Database, find, rowOf } from './rows.ts'

type Text = string | null

export interface Job {
  id: string
  business_id: string
  job_number: number
  customer_id: Text
  contact_id: Text
  notify_contact_ids: string[]
  status: Text
  package: Text
  title: Text
  title_agreed: boolean
  category: Text
  service_date: Text
  service_time: Text
  location_type: string
  shop_id: Text
  service_address: Text
  vehicle: Text
  total: number
  balance_due: number
  inspection_token: string
}

export interface Customer {
  id: string
  business_id: string
  customer_type: string
  full_name: string
  phone: Text
  phones: unknown
  email: Text
  address: Text
}

interface Line {
  kind: string
  name: string
  vehicle: Text
}

/** A job with everything that a message about it says. */
export interface JobToTellOf {
  job: Job
  /** Empty on a job that has neither a service nor a title yet. */
  name: string
  vehicles: string[]
  business: Business
  /**
   * Undefined when the job names no customer or the row can't be found.
   */
  customer: Customer | undefined
  recipients: MessageRecipients
  place: JobPlace
}

/**
 * Checks no rights. Callers that act for a person do so themselves with the job it returns, as
 * toPeopleOfJob does through callerOnJob.
 */
export async function jobToTellOf(db: Database, given: unknown): Promise<JobToTellOf> {
  const job = await rowOf<Job>(db, 'jobs', given)
  const business = await businessOf(db, job.business_id)
  // A job without a customer passes null here and below. In SQL nothing equals null, so customer,
  // contacts and known vehicles simply come back empty.
  const [customer] = await find<Customer>(db, 'customers', 'id = $1', [job.customer_id])
  const contacts = await find<Contact>(db, 'customer_contacts', 'customer_id = $1 order by is_main desc, sort', [
    job.customer_id,
  ])
  const shops = await find<Shop>(db, 'shops', 'id = $1', [job.shop_id])
  const lines = await find<Line>(db, 'job_items', 'job_id = $1 order by sort', [job.id])
  const used = await find<{ vehicle_id: string; sort: number }>(db, 'job_vehicles', 'job_id = $1 order by sort', [
    job.id,
  ])
  const known = await find<KnownVehicle>(db, 'vehicles', 'customer_id = $1', [job.customer_id])
  const vehicleIds = used.map(({ vehicle_id }) => vehicle_id)
  // Position 0 belongs to the first vehicle. Rows with sort 1 and 2 mean that it is missing, so
  // this is true; rows with 0 and 1, or no rows at all, give false.
  const firstIsGone = (used[0]?.sort ?? 0) > 0
  return {
    job,
    name: nameForCustomer(job, lines),
    vehicles: vehiclesOfJob({ ...job, lines, vehicleIds, firstIsGone }, known),
    business,
    customer,
    recipients: recipients(job, customer, contacts),
    place: placeOf({ ...job, address: customer?.address }, shops),
  }
}

/** The job that somebody takes money for, under its number as the apps show it. */
export async function jobToPay(call: Call, business: string, given: unknown): Promise<{ job: Job; person: Person }> {
  // Comes before the lookup, so that somebody without this right is turned away before learning
  // which job numbers exist.
  await callerWith(call, business, 'payments.create')
  const number = Number(text(given).replace(/^#/, ''))
  // 2 ** 31 is the first number past a 32-bit integer. "#1042" becomes 1042, while "abc" (NaN),
  // "10.5" and 2147483648 become null, which equals no job_number and ends in the same 404 as an
  // unknown number.
  const known = Number.isInteger(number) && number < 2 ** 31 ? number : null
  const [job] = await find<Job>(call.db, 'jobs', 'business_id = $1 and job_number = $2', [business, known])
  if (!job) throw new Refusal(404, 'Job not found.')
  // The first check was about the business as a whole; this one is about the very job, and it also
  // yields the person.
  return { job, person: await callerOnJob(call, job, 'payments.create') }
}

/** What the work on site came to beyond the job's price. */
export interface ChargeOnSite {
  id?: string
  description: string
  amount: number
  type: 'fee'
}

/**
 * A charge without an id gets no id key at all, while one with a malformed id is refused by id().
 * An amount that can't be read counts as 0: { amount: "12.5" } becomes a fee of 12.5 called
 * "Additional charge".
 */
export const chargesOnSite = (given: unknown): ChargeOnSite[] =>
  listOf(given)
    .map(objectOf)
    .map((charge) => ({
      ...(charge.id ? { id: id(charge.id) } : {}),
      description: text(charge.description) || 'Additional charge',
      amount: dollars(charge.amount) ?? 0,
      type: 'fee',
    }))

/** What the placeholders of the business's text templates stand for. */
export function templateValues({ job, name, business, recipients, place }: JobToTellOf): Record<string, string> {
  // When there is no time to show, a job with a date says all day in small letters, and one
  // without a date leaves the time empty.
  return {
    first_name: firstName(recipients.name),
    name: recipients.name,
    business: business.name || 'your detailer',
    address: placeLine(place),
    date: shortDayText(business, job.service_date),
    time: timeText(business, job.service_time) || (job.service_date ? ALL_DAY.toLowerCase() : ''),
    service: name || 'Service',
    job_number: `#${jobNumberText(job.job_number)}`,
  }
}
