import { DEMO_ADDONS, DEMO_SERVICES } from '../shared/platform/demo-tenant.ts'
import { legacyName, packageLabel } from '../shared/rules/catalog/catalog-names.ts'

/** The fixed catalog of jobs from before lines existed. Its prices are those that the demo business still has. */

export type LegacyCategory = 'full' | 'interior' | 'exterior'

interface Size {
  label: string
  price: number
}

export interface LegacyPackage {
  key: string
  label: string
  /** Their names differ between the packages and are compared as they stand. */
  vehicles: Size[]
}

const packagesOf = (category: LegacyCategory): LegacyPackage[] =>
  [...new Set(DEMO_SERVICES.filter((row) => row.category === category).map((row) => row.package))].map((key) => ({
    key,
    label: packageLabel(key),
    vehicles: DEMO_SERVICES.filter((row) => row.category === category && row.package === key).map((row) => ({
      label: row.vehicle_type,
      price: row.price,
    })),
  }))

const category = (key: LegacyCategory, duration: string, included: string[]) => ({
  label: legacyName(key),
  packages: packagesOf(key),
  duration,
  included,
})

export const JOB_CATALOG = {
  full: category('full', '2.5 hours', [
    'Hand wash & dry',
    'Interior vacuum & wipe-down',
    'Window cleaning (in & out)',
    'Tire shine & wheel cleaning',
    'Dashboard & console detailing',
  ]),
  interior: category('interior', '1.5 hours', [
    'Full interior vacuum',
    'Seat & carpet shampoo',
    'Dashboard & console detailing',
    'Interior window cleaning',
    'Door jamb cleaning',
  ]),
  exterior: category('exterior', '1 hour', [
    'Hand wash & dry',
    'Wheel & tire cleaning',
    'Exterior window cleaning',
    'Spray wax protection',
    'Tire shine',
  ]),
}

/** What a stored category means; one that names neither part of the vehicle is about all of it. */
export function legacyCategory(stored: string | null | undefined): LegacyCategory {
  const name = (stored ?? '').toLowerCase()
  if (name.includes('interior')) return 'interior'
  return name.includes('exterior') ? 'exterior' : 'full'
}

/** `price_varies`: the final price may be higher, which a "+" behind the name says. */
export const ADDONS_INTERIOR = DEMO_ADDONS.filter((addon) => addon.category === 'interior')
export const ADDONS_EXTERIOR = DEMO_ADDONS.filter((addon) => addon.category === 'exterior')
export const ALL_FLAT_ADDONS = [...ADDONS_INTERIOR, ...ADDONS_EXTERIOR]

const SMALL = ['Cars/Sedans', 'Car']
const MEDIUM = ['Mid-Size/Compact SUVs', 'Compact/Mid-Size SUV', 'Compact/Midsize SUV']

/** The add-on "Machine Wax" is priced by the vehicle's size. */
export function machineWaxPrice(vehicle: string): number {
  if (SMALL.includes(vehicle)) return 50
  return MEDIUM.includes(vehicle) ? 60 : 70
}

export const KNOWN_REASONS = [
  'Loyalty discount',
  'Promotional offer',
  'Vehicle condition adjustment',
  'Management approval',
] as const
