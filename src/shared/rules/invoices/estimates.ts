import { taxToCome } from '../money/tax.ts'
import { dateOfDay, MONTHS } from '../time/days.ts'
import * as TovrenaTZ from '../time/tz.ts'
import { num, round2, roundDecimal } from '../values/cents.ts'
import type { WholeLimits } from '../values/limits.ts'
import { listOf, objectOf } from '../values/stored.ts'
import { percentText } from '../values/typed-amount.ts'
import { countedName } from './document-lines.ts'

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
  /** Where it is for another vehicle than the estimate's: which one, and how the customer reads it. */
  vehicle_id?: string | undefined
  vehicle?: string | undefined
}

/** The columns of a `proposals` row that the rules read. */
export interface EstimateRow {
  items?: unknown
  service_description?: Text
  price?: number | string | null
  /** What a company's agreement takes off all lines. */
  fleet_discount_percent?: number | string | null
  accepted_total?: number | string | null
  vehicle?: Text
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
  if (item.vehicle_id) Object.assign(line, { vehicle_id: text(item.vehicle_id), vehicle: text(item.vehicle) })
  return line
}

/** A line of several vehicles says which one it is for. */
export const lineName = (line: Pick<EstimateLine, 'name' | 'qty' | 'vehicle'>): string =>
  [countedName(line), line.vehicle].filter(Boolean).join(' — ')

/** All that the estimate is for. */
export const vehiclesText = (row: EstimateRow): string =>
  [...new Set([row.vehicle, ...items(row).map(({ vehicle }) => vehicle)])].filter(Boolean).join(', ')

export const QUANTITY: WholeLimits = { least: 1, most: 99 }

/** As stored or typed; 1 for anything unreadable. */
export function quantity(value: unknown): number {
  return Math.min(QUANTITY.most, Math.max(QUANTITY.least, Math.round(num(value))))
}

export function includedTotal(row: EstimateRow | null | undefined): number {
  return priceOf(row, includedLines(row))
}

const includedLines = (row: EstimateRow | null | undefined) => items(row).filter((line) => !line.optional)

type PricedLines = readonly Pick<EstimateLine, 'qty' | 'price'>[]

const fleetDiscount = (row: EstimateRow | null | undefined, lines: PricedLines) =>
  roundDecimal((totalOf(lines) * num(row?.fleet_discount_percent)) / 100)

/** What these lines cost the estimate's customer. */
export const priceOf = (row: EstimateRow | null | undefined, lines: PricedLines): number =>
  round2(totalOf(lines) - fleetDiscount(row, lines))

/** What stands between the lines and the total; nothing for most customers. */
export function discountRows(row: EstimateRow, lines: PricedLines = includedLines(row)) {
  const amount = fleetDiscount(row, lines)
  const label = `Fleet discount (${percentText(num(row.fleet_discount_percent))}%)`
  return amount > 0 ? [{ kind: 'discount', label, amount: -amount }] : []
}

/** With the extras that its customer chose, once it is approved. */
export const agreedTotal = (row: EstimateRow): number =>
  row.accepted_total === null || row.accepted_total === undefined ? includedTotal(row) : num(row.accepted_total)

export function extrasTotal(row: EstimateRow | null | undefined): number {
  return totalOf(items(row).filter((line) => line.optional))
}

/** Every line is brought to whole cents before the sum, as the customer sees it. */
export function totalOf(lines: PricedLines): number {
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
  customer_name: Text
  customer_email: Text
  public_token: string
}

/**
 * What the e-mail with its link says. The console sends this along; the local server takes it from its own row. At a
 * company it speaks to the `contact`.
 */
export const estimateLetter = (row: MailedEstimate, contact?: { name?: Text }) => ({
  customerName: contact?.name || row.customer_name,
  customerEmail: row.customer_email,
  estimateNumber: row.proposal_number,
  title: row.title || row.service_description,
  vehicle: vehiclesText(row),
  validUntil: row.valid_until,
  total: includedTotal(row),
  items: items(row),
  fleetDiscountPercent: num(row.fleet_discount_percent),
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

/** Never stored: an estimate expires by the business's calendar alone, on the day after its last valid one. */
export function state(row: EstimateRow | null | undefined, at: Date): EstimateState {
  if (row?.status === 'Accepted') return 'accepted'
  if (row?.status === 'Declined') return 'declined'
  if (!row?.sent_at || !row.public_token) return 'draft'
  return hasEnded(row, at) ? 'expired' : 'open'
}

/**
 * Whether its last day is over: nobody can approve it then, also one that is still to be sent. Decided in
 * backend/functions/lib/letter-data.ts and backend/server/customers/estimate-page.ts, too.
 */
export const hasEnded = ({ valid_until }: EstimateRow, at: Date): boolean =>
  Boolean(valid_until && valid_until.slice(0, 10) < TovrenaTZ.businessDay(null, at))

/** "Mar 10, 2027" for a day, or a moment on the business's clock; what cannot be read is shown as it is. */
export function dateText(value: Text): string {
  if (!value) return '—'
  const moment = Date.parse(value)
  const date = dateOfDay(value.length <= 10 || Number.isNaN(moment) ? value : TovrenaTZ.businessDay(null, moment))
  if (!date) return value
  return `${MONTHS[date.getMonth()]?.slice(0, 3)} ${date.getDate()}, ${date.getFullYear()}`
}

function price(value: unknown): number {
  return round2(Math.max(0, num(value)))
}

function text(value: unknown): string {
  return String(value ?? '')
}
