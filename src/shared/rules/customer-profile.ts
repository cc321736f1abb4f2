import { type AddressParts, type CustomerKey, formatAddressLine, type KeyedJob } from './customer-key.ts'
import { listOf, objectOf } from './stored.ts'
import { label, type VehicleName } from './vehicle-info.ts'

/**
 * What the console knows of one customer's addresses and vehicles, gathered from the customer's row and from jobs.
 * The functions change the profile they are given; a list that is not empty keeps exactly one default.
 */

type Text = string | null | undefined

export interface CustomerProfile {
  /** The customer key under which the profile was made. */
  email: CustomerKey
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

export interface VehicleRecord extends VehicleName {
  id: string
  color?: Text
  license_plate?: Text
  vehicle_type?: Text
  notes?: Text
  is_default?: boolean | null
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
  supabaseId?: string
  /** The row as last loaded or saved. */
  raw?: VehicleRecord
}

type Given<T> = { [K in keyof T]?: T[K] | null }
export type AddressData = Given<Omit<ProfileAddress, 'id'>>
export type VehicleData = Given<Omit<ProfileVehicle, 'id' | 'supabaseId' | 'raw'>>

let lastAddressId = 0
let lastVehicleId = 0

export function newProfile(key: CustomerKey, name?: Text, phone?: Text): CustomerProfile {
  return { email: key, name: name || '', phone: phone || '', addresses: [], vehicles: [], notes: '' }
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
  return append(profile.vehicles, { id: ++lastVehicleId, ...vehicleOf(data) })
}

function vehicleOf(data: VehicleData) {
  return {
    year: data.year || '',
    make: data.make || '',
    model: data.model || '',
    color: data.color || '',
    plate: data.plate || '',
    vehicleType: data.vehicleType || '',
    notes: data.notes || '',
    isDefault: Boolean(data.isDefault),
    matchString: data.matchString || formatVehicleLine(data),
  }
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

export interface ProfileJob extends KeyedJob {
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

export interface ProfileSource {
  notes?: Text
  addresses?: unknown
  vehicles?: readonly VehicleRecord[] | null
}

/** Takes over a loaded customers row; a second load of the same row adds nothing twice. */
export function addFromRow(profile: CustomerProfile, row: ProfileSource): void {
  profile.notes ||= row.notes || ''
  for (const stored of listOf(row.addresses)) {
    const entry = objectOf(stored) as Given<AddressParts & { address: string; label: string; notes: string }>
    const { address } = entry
    if (!address || profile.addresses.some((known) => known.matchString === address)) continue
    const isDefault = objectOf(stored).isDefault === true
    addAddress(profile, { ...entry, street: entry.street || address, isDefault, matchString: address })
  }
  for (const vehicle of row.vehicles ?? []) {
    const known = profile.vehicles.find((each) => each.supabaseId === vehicle.id) ?? addStored(profile, vehicle)
    known.raw = vehicle
  }
}

/** A vehicle first seen in the text of a job becomes the stored one instead of standing beside it. */
function addStored(profile: CustomerProfile, row: VehicleRecord): ProfileVehicle {
  const data = {
    year: String(row.year ?? ''),
    make: row.make,
    model: row.model,
    color: row.color,
    plate: row.license_plate,
    vehicleType: row.vehicle_type,
    notes: row.notes,
    isDefault: row.is_default,
    matchString: label(row),
  }
  const unsaved = profile.vehicles.find((each) => !each.supabaseId && each.matchString === data.matchString)
  if (!unsaved) return Object.assign(addVehicle(profile, data), { supabaseId: row.id })
  const wasDefault = unsaved.isDefault
  Object.assign(unsaved, vehicleOf(data), { supabaseId: row.id })
  if (wasDefault || unsaved.isDefault) setDefault(profile.vehicles, unsaved.id)
  return unsaved
}

/** The list as `customers.addresses` stores it. */
export function storedAddresses(profile: CustomerProfile) {
  return profile.addresses.map((entry) => ({
    label: entry.label || null,
    address: entry.matchString || formatAddressLine(entry) || null,
    street: entry.street || null,
    city: entry.city || null,
    state: entry.state || null,
    zip: entry.zip || null,
    notes: entry.notes || null,
    isDefault: entry.isDefault,
  }))
}

export function formatVehicleLine(
  vehicle: Given<Pick<ProfileVehicle, 'year' | 'make' | 'model' | 'color' | 'raw'>>,
): string {
  const { year, make, model } = vehicle
  return label(vehicle.raw ?? { year, make, model }) + (vehicle.color ? ` (${vehicle.color})` : '')
}

export function parseVehicleString(text: Text): { year: string; make: string; model: string } {
  const words = (text ?? '').split(/\s+/).filter(Boolean)
  const year = /^\d{4}$/.test(words[0] ?? '') ? (words.shift() ?? '') : ''
  const [make = '', ...model] = words
  return { year, make, model: model.join(' ') }
}
