import { CATALOG_SERVICES } from '../../../shared/business/store.ts'
import { isValidCode, normalizeCode, validateRule } from '../../../shared/rules/money/discount.ts'
import { typedWhole, type WholeLimits, wholeProblem } from '../../../shared/rules/values/limits.ts'
import type { AmountOrPercent } from '../../../shared/ui/fields/amount-or-percent.ts'
import type { Code, Discount, DiscountCustomer } from './discounts.ts'

/** What the forms of automatic discounts and of codes hold, and what they write. */

export interface DiscountForm extends AmountOrPercent {
  /** Of a code: the code itself. */
  name: string
  appliesTo: 'all' | 'services'
  serviceIds: string[]
  includeAddons: boolean
  from: string
  until: string
  isActive: boolean
  customers: DiscountCustomer[]
}

export interface RuleForm extends DiscountForm {
  /** As typed. */
  domains: string
  note: string
}

export interface CodeForm extends DiscountForm {
  scope: Code['scope']
  /** As typed; empty for no limit. */
  maxUses: string
  usesPerCustomer: string
}

const discountForm = (discount?: Discount): DiscountForm => ({
  name: discount?.name ?? '',
  kind: discount?.kind ?? 'percent',
  value: discount?.value ?? null,
  appliesTo: discount?.applies_to ?? 'all',
  serviceIds: discount?.service_ids ?? [],
  includeAddons: discount?.include_addons ?? true,
  from: discount?.valid_from ?? '',
  until: discount?.valid_until ?? '',
  isActive: discount?.is_active ?? true,
  customers: discount?.customers ?? [],
})

export const ruleForm = (discount?: Discount): RuleForm => ({
  ...discountForm(discount),
  domains: discount?.domains.join(', ') ?? '',
  note: discount?.note ?? '',
})

export function codeForm(discount?: Discount): CodeForm {
  const code = discount?.code
  return {
    ...discountForm(discount),
    name: code?.code ?? '',
    isActive: code?.is_active ?? true,
    customers: code?.customers ? [code.customers] : [],
    scope: code?.scope ?? 'group',
    maxUses: code?.max_uses ? String(code.max_uses) : '',
    usesPerCustomer: String(code?.max_uses_per_customer ?? 1),
  }
}

const USES_EACH: WholeLimits = { least: 1, most: 999_999_999, problem: 'Enter a whole number of 1 or more.' }
const USES: WholeLimits = {
  ...USES_EACH,
  empty: null,
  problem: 'Enter a whole number of 1 or more, or leave it empty for no limit.',
}

type Errors = Record<string, string>

/** A discount keeps the ids of deleted services. Nobody can tell them before the catalog is there. */
const isThere = (serviceId: string) => !CATALOG_SERVICES.length || CATALOG_SERVICES.some(({ id }) => id === serviceId)

/**
 * Whoever edits something else about a discount that was stored for no service is not held up by that. One whose services
 * were deleted since asks for others.
 * Checked in the database, too: `app.lacks_services` in backend/schema/tables/65-discounts-giftcards.sql.
 */
function servicesError({ appliesTo, serviceIds, isActive }: DiscountForm, stored?: Discount): string {
  const lacksSome = appliesTo === 'services' && !serviceIds.some(isThere)
  const didBefore = stored?.applies_to === 'services' && !stored.service_ids.length
  const isSwitchedOn = isActive && !(stored?.code ?? stored)?.is_active
  return lacksSome && (!didBefore || isSwitchedOn) ? 'Choose at least one service.' : ''
}

/** What is wrong, by the id of the field that says so. */
export function ruleErrors(form: RuleForm, stored?: Discount): Errors {
  const { errors } = validateRule({ ...form, valid_from: form.from, valid_until: form.until })
  return {
    'dc-name': errors.name ?? '',
    'dc-value': errors.value ?? '',
    'dc-services': form.isActive ? servicesError(form, stored) : '',
    'dc-until': errors.valid_until ?? '',
    'dc-domains': errors.domains ?? '',
  }
}

/** `taken` are the codes that a new one must not repeat. */
export function codeErrors(form: CodeForm, taken: readonly string[], stored?: Discount): Errors {
  const { errors } = validateRule({ ...form, name: 'x', valid_from: form.from, valid_until: form.until })
  const nobody = form.scope === 'individual' && !form.customers.length
  return {
    'dc-code': codeError(form.name, taken),
    'dc-value': errors.value ?? '',
    // What stands behind a code is always active.
    'dc-services': servicesError(form, stored),
    'dc-until': errors.valid_until ?? '',
    'dc-customer': nobody ? 'Choose the customer this code is for.' : '',
    'dc-maxUses': wholeProblem(form.maxUses, USES),
    'dc-usesPerCustomer': wholeProblem(form.usesPerCustomer, USES_EACH),
  }
}

function codeError(typed: string, taken: readonly string[]): string {
  if (!isValidCode(typed)) return 'Use 4–20 letters, numbers or dashes.'
  return taken.includes(normalizeCode(typed)) ? 'You already have this code.' : ''
}

const valueColumns = (form: DiscountForm) => ({
  kind: form.kind,
  value: Number(form.value),
  applies_to: form.appliesTo,
  service_ids: form.appliesTo === 'services' ? form.serviceIds : [],
  include_addons: form.includeAddons,
  valid_from: form.from || null,
  valid_until: form.until || null,
})

export const ruleColumns = (form: RuleForm) => ({
  ...valueColumns(form),
  name: form.name.trim(),
  note: form.note.trim() || null,
  is_active: form.isActive,
  is_code_only: false,
})

/** The row behind a code stays active: the code itself is switched. */
export const behindCodeColumns = (form: CodeForm) => ({
  ...valueColumns(form),
  name: normalizeCode(form.name),
  is_active: true,
  is_code_only: true,
})

export const codeColumns = (form: CodeForm) => ({
  scope: form.scope,
  customer_id: form.scope === 'individual' ? (form.customers[0]?.id ?? null) : null,
  max_uses: typedWhole(form.maxUses, USES),
  max_uses_per_customer: typedWhole(form.usesPerCustomer, USES_EACH) ?? 1,
  is_active: form.isActive,
})
