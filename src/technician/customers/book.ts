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

/** The customers of the person's jobs, and those met on the way. Known by their mail address for as long as the page stays. */

export const CUSTOMER_PROFILES = new Map<string, CustomerProfile>()

/** A known customer takes the name and the phone unless they are empty. */
export function getOrCreateCustomerProfile(email: string, name = '', phone = ''): CustomerProfile | undefined {
  if (!email) return undefined
  const profile = CUSTOMER_PROFILES.get(email) ?? newProfile(email)
  profile.name = name || profile.name
  profile.phone = phone || profile.phone
  CUSTOMER_PROFILES.set(email, profile)
  return profile
}

/** What jobs have brought. Each comes once: what somebody deleted stays away, and what they typed since stays. */
const brought = new WeakMap<CustomerProfile, Set<string>>()

export function seedCustomerProfilesFromJobs(jobs: readonly JobRecord[]): void {
  for (const { customer, address, vehicle, vehicleType } of jobs) {
    const { email, name, phone } = customer
    const profile = getOrCreateCustomerProfile(email)
    if (!profile) continue
    const known = brought.get(profile) ?? new Set()
    brought.set(profile, known)
    const unlessKnown = (text: string) => (known.has(text) ? '' : text)
    getOrCreateCustomerProfile(email, unlessKnown(name), unlessKnown(phone))
    addFromJob(profile, { address: unlessKnown(address), vehicle: unlessKnown(vehicle), vehicleType })
    for (const text of [name, phone, address, vehicle]) known.add(text)
  }
}

export interface CustomerSummary {
  name: string
  phone: string
  email: string
  totalSpent: number
  jobsCount: number
}

/** The customers of the jobs in the order of the jobs, then those who have none. */
export function getAllCustomerSummaries(jobs: readonly JobRecord[]): CustomerSummary[] {
  const summaries = new Map<string, CustomerSummary>()
  for (const { customer, total } of jobs) {
    const { name, phone, email } = customer
    if (!email) continue
    const summary = summaries.get(email) ?? { name, phone, email, totalSpent: 0, jobsCount: 0 }
    summary.totalSpent += total
    summary.jobsCount++
    summaries.set(email, summary)
  }
  for (const { name, phone, email } of CUSTOMER_PROFILES.values()) {
    if (!summaries.has(email)) summaries.set(email, { name, phone, email, totalSpent: 0, jobsCount: 0 })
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
