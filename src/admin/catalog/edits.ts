/*
 * Makes, moves and removes the entries of a catalog draft. The functions change the draft in
 * place, and those that add an entry also return it, so the caller can go on with the same object.
 * Ids are given at once, which lets entries refer to each other and be found again before anything
 * is stored.
 */
import {
  type CatalogDraft,
  type DraftAddon,
  type DraftCategory,
  type DraftPackage,
  type DraftRow,
  limitAddons,
} from '../../shared/rules/catalog/catalog.ts'
import { newId } from '../../shared/rules/values/new-id.ts'

/** What the controls of the editor do to the draft. Nothing is stored before the catalog is saved. */

const NO_SALE = { sale_price: '', sale_on: false, sale_start: '', sale_end: '' } as const
const NEW_PACKAGE_MINUTES = 120

export function addCategory({ categories }: CatalogDraft): DraftCategory {
  const category: DraftCategory = {
    id: newId(),
    name: 'New category',
    // Settled from the final name at the save.
    slug: '',
    visibility: 'public',
    packages: [],
    _fresh: true,
  }
  categories.push(category)
  return category
}

export function removeCategory(draft: CatalogDraft, category: DraftCategory): void {
  // Puts a new array in place of the old one, so a list taken from the draft earlier still has the
  // category. The add-ons are limited afterwards, when the draft no longer holds it.
  draft.categories = draft.categories.filter((each) => each !== category)
  limitAddons(draft)
}

export function moveCategory({ categories }: CatalogDraft, category: DraftCategory, by: 1 | -1): void {
  const at = categories.indexOf(category)
  categories.splice(at, 1)
  // The index counts in the list without the category: moving B in A, B, C down leaves A, C and
  // inserts at 2, which gives A, C, B. The caller has to stay within the list, because splice
  // counts -1 from the end and A moved up would land between B and C.
  categories.splice(at + by, 0, category)
}

const newRow = (vehicleType: string): DraftRow => ({
  id: newId(),
  vehicle_type: vehicleType,
  price: '',
  duration: null,
  included_items: null,
  ...NO_SALE,
})

export function addPackage(category: DraftCategory, vehicleTypes: readonly string[]): DraftPackage {
  // Without any vehicle types there is still one row with an empty type, since the package takes
  // its key from the first row.
  const rows = (vehicleTypes.length ? vehicleTypes : ['']).map(newRow)
  const pack: DraftPackage = {
    key: rows[0]!.id,
    name: '',
    origName: null,
    pricing: 'vehicle',
    duration: NEW_PACKAGE_MINUTES,
    description: '',
    photo: null,
    active: true,
    atShop: false,
    commissionPct: null,
    commissionMixed: false,
    taxable: true,
    taxableMixed: false,
    rows,
  }
  category.packages.push(pack)
  return pack
}

/** For the first type of vehicle that has no price yet. */
export function addPrice(pack: DraftPackage, vehicleTypes: readonly string[]): DraftRow {
  // Types are compared as exact text. When each of them has a price, the new row gets an empty
  // type.
  const used = new Set(pack.rows.map((row) => row.vehicle_type))
  const row = newRow(vehicleTypes.find((type) => !used.has(type)) ?? '')
  pack.rows.push(row)
  return row
}

/** A single price is the first one; its vehicle type is kept for the way back. */
export function setPricing(
  pack: DraftPackage,
  pricing: DraftPackage['pricing'],
  vehicleTypes: readonly string[],
): void {
  pack.pricing = pricing
  const [first] = pack.rows
  // Going to a single price drops the other rows: Car and SUV become Car alone, and the way back
  // does not restore SUV. A type is filled in only where the first row has none.
  if (pricing === 'single') pack.rows = first ? [first] : [newRow('')]
  else if (first) first.vehicle_type ||= vehicleTypes[0] ?? ''
}

export function addAddon({ addons }: CatalogDraft): DraftAddon {
  const addon: DraftAddon = {
    id: newId(),
    name: '',
    price: 0,
    price_varies: false,
    description: '',
    category: 'interior',
    is_active: true,
    category_ids: [],
    taxable: true,
    ...NO_SALE,
  }
  addons.push(addon)
  return addon
}
