import type { Day } from '../time/days.ts'
import { num } from '../values/cents.ts'
import { unreadAmount, unreadPercent } from '../values/limits.ts'
import { percentText } from '../values/typed-amount.ts'
import { usd } from '../values/usd.ts'

export { CODE_ALPHABET as ALPHABET } from '../values/text.ts'

/**
 * Discount rules and codes. What a discount takes off a job is computed by the back end alone.
 * Which codes and rules count is decided in the database, too: backend/schema/procedures/job-discounts.sql.
 */

/** One-tap names of a discount given by hand. */
export const MANUAL_PICKS = ['Loyalty', 'Promotion', 'Service recovery', 'Management approval'] as const

export interface DiscountValue {
  kind?: string | null
  value?: number | string | null
}

export interface DiscountRule {
  is_active?: boolean | null
  valid_from?: Day | null
  valid_until?: Day | null
}

export interface DiscountCode {
  is_active?: boolean | null
  max_uses?: number | null
}

/** What a rule is for; of some services it names the prices in the catalog. */
export interface RuleScope {
  applies_to?: string | null
  service_ids?: readonly string[] | null
  include_addons?: boolean | null
}

export interface DiscountedJob {
  serviceId?: string | null
  /** None on jobs from before lines existed. */
  items?: readonly { kind?: string | null; priced_by?: string | null }[] | null
}

/**
 * Whether a rule takes anything off the job's lines. Add-ons only come along with a service that it is for.
 * Decided in the database, too: `app.rule_covers` in backend/schema/procedures/job-pricing.sql.
 */
export function coversJob(
  { applies_to, service_ids, include_addons }: RuleScope,
  { serviceId, items }: DiscountedJob,
): boolean {
  const services = items?.length ? items.filter(({ kind }) => kind === 'service') : [{ priced_by: serviceId }]
  if (applies_to !== 'services') return services.length > 0 || include_addons !== false
  return services.some(({ priced_by: price }) => Boolean(price && service_ids?.includes(price)))
}

export type RuleStatus = 'Inactive' | 'Scheduled' | 'Expired' | 'Active'
export type CodeStatus = RuleStatus | 'Used up'

export function normalizeCode(text: unknown): string {
  return String(text ?? '')
    .replace(/\s+/g, '')
    .toUpperCase()
}

export function isValidCode(text: unknown): boolean {
  return /^[A-Z0-9-]{4,20}$/.test(normalizeCode(text))
}

/** "12.5% off" or "$25.00 off". */
export function formatValue({ kind, value }: DiscountValue): string {
  return kind === 'percent' ? `${percentText(num(value))}% off` : `${usd(value)} off`
}

const typedDomains = (text: unknown) =>
  String(text ?? '')
    .split(/[\s,;]+/)
    .filter(Boolean)

/** Company e-mail domains as typed, also taken from whole addresses; what is no domain drops out. */
export function parseDomains(text: unknown): string[] {
  const domains = typedDomains(text)
    .map((piece) => piece.slice(piece.lastIndexOf('@') + 1).toLowerCase())
    .filter((piece) => /^[a-z0-9.-]+\.[a-z]{2,}$/.test(piece))
  return [...new Set(domains)]
}

export function ruleStatus(rule: DiscountRule | null | undefined, today: Day): RuleStatus {
  if (!rule || rule.is_active === false) return 'Inactive'
  if (rule.valid_from && today < rule.valid_from) return 'Scheduled'
  if (rule.valid_until && today > rule.valid_until) return 'Expired'
  return 'Active'
}

export function codeStatus(
  code: DiscountCode | null | undefined,
  rule: DiscountRule | null | undefined,
  usesCount: number,
  today: Day,
): CodeStatus {
  if (!code || code.is_active === false) return 'Inactive'
  const status = ruleStatus(rule, today)
  if (status !== 'Active') return status
  return code.max_uses != null && usesCount >= code.max_uses ? 'Used up' : 'Active'
}

export interface RuleForm extends DiscountValue {
  name?: string | null
  valid_from?: Day | null
  valid_until?: Day | null
  domains?: string | null
}

export interface RuleCheck {
  ok: boolean
  errors: Partial<Record<'name' | 'kind' | 'value' | 'valid_until' | 'domains', string>>
}

export function validateRule(form: RuleForm): RuleCheck {
  const errors: RuleCheck['errors'] = {}
  const name = (form.name ?? '').trim()
  if (name === '' || name.length > 60) errors.name = 'Name the discount (up to 60 characters).'
  const value = num(form.value)
  if (form.kind === 'percent') {
    if (value < 1 || value > 100) errors.value = unreadPercent(form.value) || 'Enter a percent between 1 and 100.'
  } else if (form.kind === 'fixed') {
    if (value <= 0) errors.value = unreadAmount(form.value) || 'Enter an amount greater than 0.'
  } else errors.kind = 'Choose percent or amount.'
  if (form.valid_from && form.valid_until && form.valid_from > form.valid_until) {
    errors.valid_until = 'The end date must be after the start date.'
  }
  // A shorter list means that an entry is no domain or was typed twice.
  if (parseDomains(form.domains).length !== typedDomains(form.domains).length) {
    errors.domains = 'Enter domains like example.com, separated by commas.'
  }
  return { ok: Object.keys(errors).length === 0, errors }
}

/** The label of a discount line on a job. */
export function lineLabel(line: { source?: string | null; name?: string | null }, who?: string | null): string {
  const name = line.name ?? ''
  if (line.source === 'auto') return `Automatic · ${name}`
  if (line.source === 'code') return `Code ${name}`
  return `Manual · ${name}${who ? ` (by ${who})` : ''}`
}
