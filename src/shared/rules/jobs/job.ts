import { balanceDue, totalPaid } from '../money/job-balance.ts'
import { minutesOf } from '../time/clock.ts'
import { num, round2 } from '../values/cents.ts'
import { counted, firstLetters } from '../values/text.ts'
import { normalizeStatus } from './job-status.ts'

/** What the job page and the customer profile show: steps, money, durations, names and phone links. */

export const STEPS = ['Quote', 'Confirmed', 'In Progress', 'Completed'] as const

type Text = string | null | undefined
type Amount = number | string | null | undefined
type StepMark = 'done' | 'current' | 'todo'

export interface JobStepState {
  cancelled: boolean
  steps: { status: (typeof STEPS)[number]; state: StepMark }[]
}

export function stepState(status: Text): JobStepState {
  const normal = normalizeStatus(status)
  const cancelled = normal === 'Cancelled'
  const current = Math.max(0, (STEPS as readonly string[]).indexOf(normal))
  const mark = (at: number): StepMark => (cancelled || at > current ? 'todo' : at < current ? 'done' : 'current')
  return { cancelled, steps: STEPS.map((step, at) => ({ status: step, state: mark(at) })) }
}

export interface JobWithMoney {
  service?: Text
  subtotal?: Amount
  /** Old jobs keep plain names. */
  addons?: readonly (string | { name?: Text; price?: Amount })[] | null
  addonsTotal?: Amount
  total?: Amount
  payments?: readonly { label?: Text; amount?: Amount }[] | null
  discounts?: readonly DiscountLine[] | null
  priceOverride?: { reason?: Text; originalTotal?: Amount } | null
}

export interface DiscountLine {
  id?: Text
  source?: Text
  name?: Text
  amount?: Amount
  created_by?: Text
  createdBy?: Text
}

export interface MoneyRow {
  name: string
  qty: number
  unit: number
  total: number
}

export interface JobMoneySummary {
  rows: MoneyRow[]
  subtotal: number
  /** As stored: discounts are taken off and a price adjustment is applied. */
  total: number
  paid: number
  due: number
  discounts: { id: Text; source: Text; name: Text; amount: number; createdBy: string }[]
  discountTotal: number
  override: { reason: string; original: number } | null
}

export function lineItems(job: JobWithMoney): JobMoneySummary {
  const addons = (job.addons ?? []).map((addon) =>
    typeof addon === 'string' ? moneyRow(addon, 0) : moneyRow(addon.name || '', addon.price),
  )
  // Plain names carry no price, so the rows may hold less than the add-on money.
  const gap = round2(cents(job.addonsTotal) - sumOf(addons, (row) => row.total))
  const rows = [moneyRow(job.service || 'Service', job.subtotal), ...addons]
  if (gap > 0) rows.push(moneyRow('Add-ons', gap))

  const discounts = (job.discounts ?? []).map((line) => ({
    id: line.id,
    source: line.source,
    name: line.name,
    amount: cents(line.amount),
    createdBy: line.created_by || line.createdBy || '',
  }))
  const override = job.priceOverride
  return {
    rows,
    subtotal: sumOf(rows, (row) => row.total),
    total: cents(job.total),
    paid: totalPaid(job),
    due: balanceDue(job),
    discounts,
    discountTotal: sumOf(discounts, (line) => line.amount),
    override: override ? { reason: override.reason || '', original: cents(override.originalTotal) } : null,
  }
}

export function customerMoney<J extends { status?: Text }>(
  jobs: readonly J[],
  balanceOf: (job: J) => unknown,
): { jobs: number; due: number } {
  const live = jobs.filter((job) => normalizeStatus(job.status) !== 'Cancelled')
  return { jobs: live.length, due: sumOf(live, (job) => Math.max(0, num(balanceOf(job)))) }
}

export function formatDuration(minutes: unknown): string {
  const whole = Math.round(num(minutes))
  if (whole <= 0) return ''
  const h = Math.floor(whole / 60)
  const m = whole % 60
  if (!h) return `${m} min`
  if (m) return `${h} h ${m} min`
  return counted(h, 'hour')
}

/** Counted on the wall clock, so a clock change on the way does not shift the end. */
export function endTime(day: Date | null | undefined, label: Text, minutes: unknown): Date | null {
  const start = minutesOf(label)
  const length = num(minutes)
  if (start === null || length <= 0 || !(day instanceof Date) || Number.isNaN(day.getTime())) return null
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, start + length)
}

export function firstName(name: Text): string {
  return words(name)[0] ?? ''
}

/** Of a name that was written in one field: all but the first word. */
export function lastName(name: Text): string {
  return words(name).slice(1).join(' ')
}

export function initials(name: Text): string {
  const all = words(name)
  const ends = all.length > 1 ? `${all[0]} ${all.at(-1)}` : all[0]
  return firstLetters(ends) || '?'
}

export function onMyWayText(job: { customer?: { name?: Text } | null; address?: Text }, businessName: Text): string {
  const name = firstName(job.customer?.name)
  const who = businessName?.trim() || 'your detailer'
  const address = job.address?.trim()
  return `Hi${name && ` ${name}`}, this is ${who}. We're on our way${address ? ` to ${address}` : ''}.`
}

export function telHref(phone: Text): string | null {
  const number = dialled(phone)
  return number ? `tel:${number}` : null
}

/** `?&body=` is the one form that both iOS and Android read. */
export function smsHref(phone: Text, body?: Text): string | null {
  const number = dialled(phone)
  if (!number) return null
  return `sms:${number}${body ? `?&body=${encodeURIComponent(body)}` : ''}`
}

/** An extension is asked for once somebody answers. */
const EXTENSION = /(?:\p{L}+\.?|[#,;])[\s:]*\d{1,6}\s*$/u

function dialled(phone: Text): string {
  return (phone ?? '').replace(EXTENSION, '').replace(/[^\d+]/g, '')
}

function words(name: Text): string[] {
  return (name ?? '').split(/\s+/).filter(Boolean)
}

function cents(amount: Amount): number {
  return round2(num(amount))
}

function sumOf<T>(list: readonly T[], amountOf: (entry: T) => number): number {
  return round2(list.reduce((sum, entry) => sum + amountOf(entry), 0))
}

function moneyRow(name: string, price: Amount): MoneyRow {
  const amount = cents(price)
  return { name, qty: 1, unit: amount, total: amount }
}
