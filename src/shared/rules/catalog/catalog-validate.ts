/*
 * Walks the categories with their packages, then the add-ons, and gathers messages without
 * throwing or changing the draft; an empty list means that nothing stands in the way. Names are
 * compared within their own scope, so two categories may each have a package 'Basic'. The set
 * drops a repeated message and keeps the place of its first appearance.
 */
import type { CatalogDraft, DraftPackage } from './catalog-draft.ts'
import { isAmount, isEmpty, saleError } from './catalog-sales.ts'

/** Everything that keeps a draft from being saved, in the order in which the editor shows it, each message once. */
export function validate(draft: CatalogDraft): string[] {
  const errors = new Set<string>()
  const categoryNames = nameBook()
  for (const category of draft.categories) {
    const categoryName = category.name.trim()
    if (!categoryName) errors.add('Every category needs a name.')
    else if (categoryNames.has(categoryName)) errors.add(`Two categories are named "${categoryName}".`)

    const place = categoryName || 'a category'
    const packageNames = nameBook()
    for (const pack of category.packages) {
      const name = pack.name.trim()
      if (!name) errors.add(`Every package in ${place} needs a name.`)
      else if (packageNames.has(name)) errors.add(`"${name}" appears twice in ${place}.`)
      for (const error of packageErrors(pack, name || 'A package')) errors.add(error)
    }
  }
  for (const addon of draft.addons) {
    const name = addon.name.trim()
    if (!name) errors.add('Every add-on needs a name.')
    // Without a price it would be sold for nothing.
    if (!isAmount(addon.price) || (isEmpty(addon.price) && !addon.price_varies))
      errors.add('Add-on prices must be 0 or more.')
    if (isTooBig(addon)) errors.add(`${name || 'An add-on'}: That number is too big.`)
    const sale = saleError(addon, addon.price)
    if (sale) errors.add(`${name || 'An add-on'}: ${sale}`)
  }
  return [...errors]
}

function packageErrors(pack: DraftPackage, name: string): string[] {
  const errors: string[] = []
  const single = pack.pricing === 'single'
  if (!pack.rows.length) errors.push(`${name} needs at least one price.`)
  if (single && pack.rows.length > 1) errors.push(`${name} has a single price, so it can only have one price row.`)

  const types = nameBook()
  for (const row of pack.rows) {
    // A single price has no use for a vehicle type, so its rows are not compared by type; the
    // count above catches a second one.
    const type = single ? '' : row.vehicle_type.trim()
    if (!single && !type) errors.push(`${name}: every price needs a vehicle type.`)
    else if (type && types.has(type)) errors.push(`${name} has two prices for ${type}.`)
    // An empty price would pass `isAmount` as 0, hence the separate check.
    if (isEmpty(row.price) || !isAmount(row.price)) errors.push(`${name}: prices must be 0 or more.`)
    if (isTooBig(row)) errors.push(`${name}: That number is too big.`)
    const sale = saleError(row, row.price)
    if (sale) errors.push(`${name}${type && ` (${type})`}: ${sale}`)
  }

  const percent = pack.commissionPct
  // An empty percent is allowed, which also lets through the null of a package with mixed
  // commissions. Both 0 and 100 are accepted.
  if (!isEmpty(percent) && !(isAmount(percent) && Number(percent) <= 100)) {
    errors.push(`${name}: Commission % must be 0 to 100.`)
  }
  return errors
}

const MOST = 99_999_999

/**
 * A missing price becomes NaN, which is never greater, so it does not count as too big.
 */
const isTooBig = ({ price, sale_price }: { price?: unknown; sale_price?: unknown }) =>
  Number(price) > MOST || Number(sale_price) > MOST

/** Tells whether a name came before, ignoring case, and remembers it. */
function nameBook(): { has: (name: string) => boolean } {
  const seen = new Set<string>()
  return {
    has: (name) => {
      // Asking also records the name, so each name may be asked about once: 'Wash' is new, and
      // 'wash' after it is known.
      const known = seen.has(name.toLowerCase())
      seen.add(name.toLowerCase())
      return known
    },
  }
}
