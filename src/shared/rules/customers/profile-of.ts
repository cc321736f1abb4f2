import { normalizeStatus } from '../jobs/job-status.ts'
import { round2 } from '../values/cents.ts'
import { label, type VehicleName } from '../vehicles/vehicle-info.ts'
import { defaultAddress, type Entry, entriesOf } from './address-book.ts'

/** What a customer's profile says, worked out from the customer's record and jobs whenever it is drawn. */

type Text = string | null | undefined

export interface ProfileJob {
  /** Where it is done; a job at a shop is not done at the customer's address. */
  address?: Text
  locationType?: Text
  /** What the job calls its vehicle. Old jobs have nothing else. */
  vehicle?: Text
  vehicleIds?: readonly string[] | null
}

interface StoredVehicle extends VehicleName {
  id: string
  is_default?: boolean | null
}

export interface KnownAddress {
  entry: Entry
  isDefault: boolean
  /** False for an address that only jobs name. */
  isStored: boolean
  jobs: number
}

export interface KnownVehicle<V> {
  row: V
  isDefault: boolean
  jobs: number
}

type ProfileSource<V> = Parameters<typeof entriesOf>[1] & { vehicles: readonly V[] }

export function profileOf<V extends StoredVehicle>(
  customer: ProfileSource<V>,
  jobs: readonly ProfileJob[],
): { addresses: KnownAddress[]; vehicles: KnownVehicle<V>[] } {
  const places = jobs.map((job) => (job.locationType === 'shop' ? '' : (job.address ?? '').trim()))
  const stored = entriesOf('address', customer)
  const storedTexts = new Set(stored.map(({ text }) => text.trim()))
  const onlyOfJobs = [...new Set(places)].filter((text) => text && !storedTexts.has(text))
  const mainAddress = defaultAddress(stored)
  const mainVehicle = customer.vehicles.find((row) => row.is_default) ?? customer.vehicles[0]
  return {
    addresses: [...stored, ...onlyOfJobs.map((text): Entry => ({ text, label: '' }))].map((entry) => ({
      entry,
      isDefault: entry === mainAddress,
      isStored: storedTexts.has(entry.text.trim()),
      jobs: places.filter((place) => place === entry.text.trim()).length,
    })),
    vehicles: customer.vehicles.map((row) => ({
      row,
      isDefault: row === mainVehicle,
      jobs: jobs.filter((job) => isOn(job, row)).length,
    })),
  }
}

function isOn(job: ProfileJob, vehicle: StoredVehicle): boolean {
  return job.vehicleIds?.length ? job.vehicleIds.includes(vehicle.id) : job.vehicle === label(vehicle)
}

export interface FigureJob {
  date: Date
  undated?: boolean
  status?: Text
  total: number
}

/** The jobs come newest first. `serviceOf` tells two packages of one name apart. */
export function customerFigures<Job extends FigureJob>(
  jobs: readonly Job[],
  today: Date,
  serviceOf: (job: Job) => string,
) {
  const total = jobs.reduce((sum, job) => sum + job.total, 0)
  return {
    averageTicket: jobs.length ? round2(total / jobs.length) : 0,
    /** The last one that took place: neither a job to come nor one that was called off. */
    lastService: jobs.find((job) => wasDone(job, today))?.date ?? null,
    favoriteService: mostFrequent(jobs.map(serviceOf)),
  }
}

function wasDone({ undated, status, date }: FigureJob, today: Date): boolean {
  const state = normalizeStatus(status)
  if (undated || state === 'Quote' || state === 'Cancelled') return false
  return date < today || state === 'Completed'
}

/** Of several that are equally frequent the first. */
function mostFrequent(texts: readonly string[]): string {
  const counts = new Map<string, number>()
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1)
  const most = Math.max(0, ...counts.values())
  return texts.find((text) => counts.get(text) === most) ?? ''
}
