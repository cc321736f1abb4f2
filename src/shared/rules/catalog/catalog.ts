/** The catalog as the Products & Services editor works on it: names, one editable draft, its checks and its writes. */

export { type CatalogOps, changesByTable, commissionOps, diff, opCount } from './catalog-diff.ts'
export {
  buildDraft,
  type CatalogDraft,
  type CommissionRow,
  type DraftAddon,
  type DraftCategory,
  type DraftPackage,
  type DraftRow,
  limitAddons,
} from './catalog-draft.ts'
export { CatalogEdit, type StoredCatalog } from './catalog-edit.ts'
export { legacyName, packageLabel, slugify, uniqueSlug, VIS, type Visibility, vehicleTypes } from './catalog-names.ts'
export { type SaleFields, saleError, saleState, saleStatus, setSaleDate } from './catalog-sales.ts'
export { validate } from './catalog-validate.ts'
