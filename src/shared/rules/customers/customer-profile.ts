import { type KnownVehicle, vehicleNamer } from '../vehicles/told-apart.ts'
import { formatAddressLine } from './address-line.ts'

/**
 * A customer's addresses and vehicles as a page without the customer's record gathers them from jobs. The functions
 * change the profile they are given; a list that is not empty keeps exactly one default. Where the record is at hand,
 * `profileOf` tells what it holds.
 */

type Text = string | null | undefined

export interface CustomerProfile {
  email: string
  name: string
  phone: string
  addresses: ProfileAddress[]
  vehicles: ProfileVehicle[]
  notes: string
}

export interface ProfileAddress {
  /** Unique for the life of the page. */
  id: number
  label: string
  street: string
  city: string
  state: string
  zip: string
  notes: string
  isDefault: boolean
  /** A job whose address text equals it was done here. */
  matchString: string
}

export interface ProfileVehicle {
  id: number
  year: string
  make: string
  model: string
  color: string
  plate: string
  vehicleType: string
  notes: string
  isDefault: boolean
  /** A job whose vehicle text equals it was done on this vehicle. */
  matchString: string
}

type Given<T> = { [K in keyof T]?: T[K] | null }
export type AddressData = Given<Omit<ProfileAddress, 'id'>>
export type VehicleData = Given<Omit<ProfileVehicle, 'id'>>

let lastAddressId = 0
let lastVehicleId = 0

export function newProfile(email: string, name?: Text, phone?: Text): CustomerProfile {
  return { email, name: name || '', phone: phone || '', addresses: [], vehicles: [], notes: '' }
}

export function addAddress(profile: CustomerProfile, data: AddressData): ProfileAddress {
  return append(profile.addresses, {
    id: ++lastAddressId,
    label: data.label || 'Other',
    street: data.street || '',
    city: data.city || '',
    state: data.state || '',
    zip: data.zip || '',
    notes: data.notes || '',
    isDefault: Boolean(data.isDefault),
    matchString: data.matchString || formatAddressLine(data),
  })
}

export function addVehicle(profile: CustomerProfile, data: VehicleData): ProfileVehicle {
  return append(profile.vehicles, {
    id: ++lastVehicleId,
    year: data.year || '',
    make: data.make || '',
    model: data.model || '',
    color: data.color || '',
    plate: data.plate || '',
    vehicleType: data.vehicleType || '',
    notes: data.notes || '',
    isDefault: Boolean(data.isDefault),
    matchString: data.matchString || formatVehicleLine(data),
  })
}

interface Entry {
  id: number
  isDefault: boolean
}

function append<T extends Entry>(list: T[], entry: T): T {
  if (list.length === 0) entry.isDefault = true
  list.push(entry)
  if (entry.isDefault) setDefault(list, entry.id)
  return entry
}

export function setDefault(list: readonly Entry[], id: number): void {
  for (const entry of list) entry.isDefault = entry.id === id
}

/** The first entry left takes over from a removed default. */
export function removeEntry(list: Entry[], id: number): void {
  const at = list.findIndex((entry) => entry.id === id)
  if (at >= 0) list.splice(at, 1)
  const first = list[0]
  if (first && !list.some((entry) => entry.isDefault)) first.isDefault = true
}

export interface ProfileJob {
  address?: Text
  /** "—" for a job without a vehicle. */
  vehicle?: Text
  vehicleType?: Text
}

export function addFromJob(profile: CustomerProfile, job: ProfileJob): void {
  const { address, vehicle } = job
  if (address && !profile.addresses.some((known) => known.matchString === address)) {
    addAddress(profile, {
      label: profile.addresses.length ? 'Other' : 'Home',
      street: address,
      matchString: address,
    })
  }
  if (vehicle && vehicle !== '—' && !profile.vehicles.some((known) => known.matchString === vehicle)) {
    addVehicle(profile, { ...parseVehicleString(vehicle), vehicleType: job.vehicleType, matchString: vehicle })
  }
}

/** Told apart among `all` of the customer, where they are at hand. */
export const formatVehicleLine = (
  vehicle: Omit<KnownVehicle, 'id'> & { color?: Text },
  all?: readonly KnownVehicle[],
) => vehicleNamer(all)(vehicle) + (vehicle.color ? ` (${vehicle.color})` : '')

export function parseVehicleString(text: Text): { year: string; make: string; model: string } {
  const words = (text ?? '').split(/\s+/).filter(Boolean)
  const year = /^\d{4}$/.test(words[0] ?? '') ? (words.shift() ?? '') : ''
  const [make = '', ...model] = words
  return { year, make, model: model.join(' ') }
}
