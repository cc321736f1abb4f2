import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'

export const SECTIONS = {
  overview: 'Overview',
  addresses: 'Addresses',
  vehicles: 'Vehicles',
  history: 'Jobs',
  notes: 'Notes',
} as const

export type Section = keyof typeof SECTIONS

/** What the open profile shows; without a customer it is closed. */
export const shown = { customerId: '', section: 'overview' as Section }

/** What every part of the profile is drawn from. */
export interface Profile {
  customer: CustomerRecord
  /** Newest first. */
  jobs: readonly JobRecord[]
  goTo: (section: Section) => void
  /** Closes the profile and goes on elsewhere. */
  leave: (next: () => unknown) => void
}
