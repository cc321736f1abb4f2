import type { JobRecord } from '../../shared/business/records/job.ts'
import type { AddressSheetData } from '../../shared/customers/address-sheet.ts'
import type { VehicleSheetData } from '../../shared/customers/vehicle-sheet.ts'
import { formatAddressLine } from '../../shared/rules/customers/address-line.ts'
import {
  addAddress,
  addFromJob,
  addVehicle,
  type CustomerProfile,
  formatVehicleLine,
  newProfile,
  type ProfileAddress,
  type ProfileVehicle,
  setDefault,
} from '../../shared/rules/customers/customer-profile.ts'
import { vehiclesText } from '../../shared/rules/jobs/job-words.ts'
import { fold } from '../../shared/rules/values/text.ts'

/**
 * The customers of the person's jobs, and those met on the way. Couples share a mail address, so that it names only those
 * whom the office doesn't know.
 */

export const CUSTOMER_PROFILES = new Map<string, CustomerProfile>()

type CustomersJob = Pick<JobRecord, 'customerId' | 'customer'>

const keyOf = ({ customerId, customer }: CustomersJob) => customerId || customer.email

export const jobsOf = (key: string, jobs: readonly JobRecord[]) => jobs.filter((job) => keyOf(job) === key)

/** A known customer takes what is told of them, unless it is empty. */
export function getOrCreateCustomerProfile(
  key: string,
  { name, phone, email }: { name?: string; phone?: string; email?: string } = {},
): CustomerProfile | undefined {
  if (!key) return undefined
  const profile = CUSTOMER_PROFILES.get(key) ?? newProfile('')
  profile.name = name || profile.name
  profile.phone = phone || profile.phone
  profile.email = email || profile.email
  CUSTOMER_PROFILES.set(key, profile)
  return profile
}

/** Who was noted here, and whom the office has made a customer since, goes on as that one. */
function profileOf(job: CustomersJob): CustomerProfile | undefined {
  const key = keyOf(job)
  const { email, name } = job.customer
  const noted = CUSTOMER_PROFILES.get(email)
  const isSame = noted && fold(noted.name) === fold(name)
  if (isSame && key !== email && !CUSTOMER_PROFILES.has(key)) {
    CUSTOMER_PROFILES.delete(email)
    CUSTOMER_PROFILES.set(key, noted)
  }
  return getOrCreateCustomerProfile(key, { email })
}

/** What jobs have brought. Each comes once: what somebody deleted stays away, and what they typed since stays. */
const brought = new WeakMap<CustomerProfile, Set<string>>()

export function seedCustomerProfilesFromJobs(jobs: readonly JobRecord[]): void {
  for (const job of jobs) {
    const { customer, address, vehicleNames, vehicleType } = job
    const { name, phone } = customer
    const profile = profileOf(job)
    if (!profile) continue
    const known = brought.get(profile) ?? new Set()
    brought.set(profile, known)
    const unlessKnown = (text: string) => (known.has(text) ? '' : text)
    getOrCreateCustomerProfile(keyOf(job), { name: unlessKnown(name), phone: unlessKnown(phone) })
    addFromJob(profile, { address: unlessKnown(address) })
    for (const [at, vehicle] of vehicleNames.entries()) {
      // The job tells the size of its first one.
      addFromJob(profile, { vehicle: unlessKnown(vehiclesText([vehicle])), vehicleType: at ? '' : vehicleType })
    }
    for (const text of [name, phone, address, ...vehicleNames]) known.add(text)
  }
}

export interface CustomerSummary {
  key: string
  name: string
  phone: string
  email: string
  totalSpent: number
  jobsCount: number
}

/** The customers of the jobs in the order of the jobs, then those who have none. */
export function getAllCustomerSummaries(jobs: readonly JobRecord[]): CustomerSummary[] {
  const summaries = new Map<string, CustomerSummary>()
  for (const job of jobs) {
    const key = keyOf(job)
    if (!key) continue
    const { name, phone, email } = job.customer
    const summary = summaries.get(key) ?? { key, name, phone, email, totalSpent: 0, jobsCount: 0 }
    summary.totalSpent += job.total
    summary.jobsCount++
    summaries.set(key, summary)
  }
  for (const [key, { name, phone, email }] of CUSTOMER_PROFILES) {
    if (!summaries.has(key)) summaries.set(key, { key, name, phone, email, totalSpent: 0, jobsCount: 0 })
  }
  return [...summaries.values()]
}

/** Jobs are matched to an address by its line, which therefore stays as long as it is the same place. */
export function saveAddress(
  profile: CustomerProfile,
  address: ProfileAddress | undefined,
  { addressChanged, ...data }: AddressSheetData,
): void {
  if (!address) {
    addAddress(profile, data)
    return
  }
  Object.assign(address, data, addressChanged && { matchString: formatAddressLine(data) })
  if (data.isDefault) setDefault(profile.addresses, address.id)
}

export function saveVehicle(
  profile: CustomerProfile,
  vehicle: ProfileVehicle | undefined,
  data: VehicleSheetData,
): void {
  if (!vehicle) {
    addVehicle(profile, data)
    return
  }
  Object.assign(vehicle, data, { matchString: formatVehicleLine(data) })
  if (data.isDefault) setDefault(profile.vehicles, vehicle.id)
}
