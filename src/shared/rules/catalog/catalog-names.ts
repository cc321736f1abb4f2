import { listOf } from '../values/stored.ts'

/**
 * How categories, packages and vehicle types are named.
 * Old packages are named in the database, too: `app.package_label` in backend/schema/procedures/job-activity.sql.
 */

export const VIS = ['public', 'private', 'hidden'] as const
export type Visibility = (typeof VIS)[number]

type Text = string | null | undefined

/** Services from before the catalog had categories of its own carry these keys. */
const OLD_CATEGORIES = new Map([
  ['full', 'Full Detail'],
  ['interior', 'Interior Only'],
  ['exterior', 'Exterior Only'],
])
const OLD_PACKAGES = new Map([
  ['essential', 'Essential Detail'],
  ['premium', 'Premium Detail'],
  ['interior', 'Interior Only'],
  ['exterior', 'Exterior Only'],
])

const OLD_LABELS = new Set([...OLD_CATEGORIES.values(), ...OLD_PACKAGES.values()])

/** Old jobs have such a label where others have the slug of their category. */
export const isOldLabel = (text: string) => OLD_LABELS.has(text)

export function slugify(text: Text, otherwise = 'category'): string {
  const slug = (text ?? '')
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replaceAll('&', ' and ')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 40)
  return slug || otherwise
}

export function uniqueSlug(name: Text, taken: readonly string[]): string {
  const base = slugify(name)
  let slug = base
  for (let n = 2; taken.includes(slug); n++) slug = `${base}-${n}`
  return slug
}

export function legacyName(category: Text): string {
  const old = OLD_CATEGORIES.get(category ?? '')
  if (old) return old
  return (category || 'Other').replace(/[-_]+/g, ' ').replace(/(^|\s)\S/g, (start) => start.toUpperCase())
}

export function packageLabel(name: string): string {
  return OLD_PACKAGES.get(name) ?? name
}

/** The business's own list, else the types that its prices use. */
export function vehicleTypes(saved: unknown, services?: readonly { vehicle_type?: Text }[] | null): string[] {
  const list = listOf(saved)
  const names = list.length ? list : (services ?? []).map((row) => row.vehicle_type)
  return [...new Set(names.map((name) => String(name ?? '').trim()))].filter(Boolean)
}
