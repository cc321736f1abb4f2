import { taxToCome } from '../money/tax.ts'
import { dateOfDay, dayOfDate, MONTHS } from '../time/days.ts'
import { num, round2 } from '../values/cents.ts'
import type { WholeLimits } from '../values/limits.ts'
import { listOf, objectOf } from '../values/stored.ts'

/** A priced offer: its lines, its totals and where it stands. The customer ticks optional lines before approving. */

export { usd as money } from '../values/usd.ts'

type Text = string | null | undefined

export interface EstimateLine {
  /** The customer's choices refer to it. */
  id: string
  name: string
  description: string
  qty: number
  price: number
  optional: boolean
  /** The catalog price when the line was added on sale. */
  regular_price: number | null
  service_id?: string
  addon_id?: string
  taxable?: boolean
}

/** The columns of a `proposals` row that the rules read. */
export interface EstimateRow {
  items?: unknown
  service_description?: Text
  price?: number | string | null
  status?: Text
  sent_at?: Text
  public_token?: Text
  valid_until?: Text
}

/** Estimates from before lines existed read as one line. */
export function items(row: EstimateRow | null | undefined): EstimateLine[] {
  const stored = listOf(row?.items)
  if (stored.length) return stored.map(lineOf)
  const name = row?.service_description || 'Service'
  return [
    { id: 'legacy', name, description: '', qty: 1, price: price(row?.price), optional: false, regular_price: null },
  ]
}

function lineOf(stored: unknown, index: number): EstimateLine {
  const item = objectOf(stored)
  const unit = price(item.price)
  const regular = price(item.regular_price)
  const line: EstimateLine = {
    id: text(item.id) || `line${index + 1}`,
    name: text(item.name) || 'Service',
    description: text(item.description),
    qty: quantity(item.qty),
    price: unit,
    optional: item.optional === true,
    regular_price: regular > unit ? regular : null,
  }
  if (item.service_id) line.service_id = text(item.service_id)
  else if (item.addon_id) line.addon_id = text(item.addon_id)
  if (typeof item.taxable === 'boolean') line.taxable = item.taxable
  return line
}

export const QUANTITY: WholeLimits = { least: 1, most: 99 }

/** As stored or typed; 1 for anything unreadable. */
export function quantity(value: unknown): number {
  return Math.min(QUANTITY.most, Math.max(QUANTITY.least, Math.round(num(value))))
}

export function includedTotal(row: EstimateRow | null | undefined): number {
  return totalOf(items(row).filter((line) => !line.optional))
}

export function extrasTotal(row: EstimateRow | null | undefined): number {
  return totalOf(items(row).filter((line) => line.optional))
}

/** Every line is brought to whole cents before the sum, as the customer sees it. */
export function totalOf(lines: readonly Pick<EstimateLine, 'qty' | 'price'>[]): number {
  return lines.reduce((cents, line) => cents + Math.round(line.qty * line.price * 100), 0) / 100
}

/** What stands behind the total, also for extras that the customer may add. */
export const taxOnTop = (row: EstimateRow | null | undefined, tax: Parameters<typeof taxToCome>[0]): string =>
  taxToCome(
    tax,
    items(row).map((line) => ({ ...line, unit_price: line.price })),
  )

export interface MailedEstimate extends EstimateRow {
  proposal_number: string | null
  title: Text
  vehicle: Text
  customer_name: Text
  customer_email: Text
  public_token: string
}

/** What the e-mail with its link says. The console sends this along; the local server takes it from its own row. */
export const estimateLetter = (row: MailedEstimate) => ({
  customerName: row.customer_name,
  customerEmail: row.customer_email,
  estimateNumber: row.proposal_number,
  title: row.title || row.service_description,
  vehicle: row.vehicle,
  validUntil: row.valid_until,
  total: includedTotal(row),
  items: items(row),
  comment: null,
  publicToken: row.public_token,
})

export type EstimateState = 'draft' | 'open' | 'expired' | 'accepted' | 'declined'

/** How a state is shown; the slug names the badge style. */
export const STATES: Readonly<Record<EstimateState, { label: string; slug: string }>> = {
  draft: { label: 'Draft', slug: 'draft' },
  open: { label: 'Sent', slug: 'sent' },
  expired: { label: 'Expired', slug: 'declined' },
  accepted: { label: 'Accepted', slug: 'accepted' },
  declined: { label: 'Declined', slug: 'declined' },
}

/** Never stored: an estimate expires by the calendar alone, on the day after its last valid one. */
export function state(row: EstimateRow | null | undefined, at: Date): EstimateState {
  if (row?.status === 'Accepted') return 'accepted'
  if (row?.status === 'Declined') return 'declined'
  if (!row?.sent_at || !row.public_token) return 'draft'
  return row.valid_until && row.valid_until.slice(0, 10) < dayOfDate(at) ? 'expired' : 'open'
}

/** "Mar 10, 2027" for a day or a moment; what cannot be read is shown as it is. */
export function dateText(value: Text): string {
  if (!value) return '—'
  const date = value.length <= 10 ? dateOfDay(value) : new Date(value)
  if (!date || Number.isNaN(date.getTime())) return value
  return `${MONTHS[date.getMonth()]?.slice(0, 3)} ${date.getDate()}, ${date.getFullYear()}`
}

function price(value: unknown): number {
  return round2(Math.max(0, num(value)))
}

function text(value: unknown): string {
  return String(value ?? '')
}
