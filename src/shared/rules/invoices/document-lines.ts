import { num } from '../values/cents.ts'
import { joined } from '../values/text.ts'
import { usd } from '../values/usd.ts'
import type { InvoiceModel } from './invoice-model.ts'

/** What invoices and receipts write alike, whichever way they are drawn, and what the business hides on both. */

/** Without its sign. */
export const money = (amount: unknown) => usd(Math.abs(num(amount)))

/** How the business is reached. */
export function businessLines({ biz = {}, hide = {} }: InvoiceModel): string[] {
  const lines = [hide.bizAddress ? '' : biz.addressLine, joined([biz.phone, biz.email]), biz.website]
  return lines.flatMap((line) => line || [])
}

/** How the customer is reached and billed. */
export function customerLines({ billTo = {}, hide = {} }: InvoiceModel): string[] {
  const { company, attention, phone, email, address, ein, terms } = billTo
  if (hide.customerInfo) return []
  const more = [address, ein && `EIN ${ein}`, terms && `Terms: ${terms}`]
  const lines = company ? [attention && `Attn: ${attention}`, phone, email, ...more] : [phone, email]
  return lines.flatMap((line) => line || [])
}

/** "Wax × 2" */
export const countedName = ({ name = '', qty }: { name?: string; qty?: number }) =>
  num(qty) > 1 ? `${name} × ${qty}` : name

export interface DocumentLine {
  label: string
  amount: string
  kind?: 'total' | 'good'
  note?: string
}

/** From the subtotal to what was paid. */
export function totalLines({ subtotal, lines = [], total, paid, state }: InvoiceModel): DocumentLine[] {
  return [
    { label: 'Subtotal', amount: money(subtotal) },
    ...lines.map(({ label, amount }) => ({ label, amount: `${amount < 0 ? '−' : '+'}${money(amount)}` })),
    { label: 'Total', amount: money(total), kind: 'total' },
    ...(num(paid) > 0
      ? [{ label: state === 'paid' ? 'Amount paid' : 'Paid so far', amount: `−${money(paid)}`, kind: 'good' as const }]
      : []),
  ]
}

export function paymentLines({ payments = [] }: Pick<InvoiceModel, 'payments'>): DocumentLine[] {
  return payments.map(({ date, label, amount, reference }) => ({
    label: joined([date, label]),
    amount: `${num(amount) < 0 ? '−' : ''}${money(amount)}`,
    note: reference && `Reference ${reference}`,
  }))
}
