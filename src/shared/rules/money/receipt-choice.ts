import { num, round2 } from '../values/cents.ts'
import { joined } from '../values/text.ts'

/** The payments of a job that a receipt can be sent for. */

type Text = string | null | undefined

interface Payment {
  id: string
  amount: number | string | null
  payment_method?: Text
  payment_type?: Text
  payment_date?: Text
  created_at: string
  reference_number?: Text
  notes?: Text
  invoice_id?: Text
}

interface InvoicePayment {
  id: string
  invoice_id?: Text
  amount: number | string | null
  /** Only card payments have one. */
  square_payment_id?: Text
  created_at: string
}

export interface ReceiptChoice {
  id: string
  /** Refunds are negative. */
  amount: number
  method: string
  /** A day, or an instant. */
  date: string
  reference: string | null
  /** The invoice or receipt that it stands on. */
  invoiceId?: string | null
  /** Nothing was refunded: the customer has the money as store credit. */
  asCredit: boolean
  /** What the crew got on top. */
  tip?: number
}

export interface MadePayment {
  label?: Text
  amount?: number | string | null
  method?: Text
  reference?: Text
  notes?: Text
}

/** Money that left the job for the customer's store credit, also in place of a gift card that is void. */
export function becameCredit({ amount, method, notes }: MadePayment): boolean {
  return num(amount) < 0 && (method === 'Credit' || (method === 'Gift card' && Boolean(notes)))
}

/** What a payment is called on the customer's papers. */
export function paymentName(payment: MadePayment): string {
  const { label, method, reference } = payment
  if (becameCredit(payment)) return 'Moved to store credit'
  const by = method === 'Square' && reference ? `Square · ${reference.slice(-8)}` : method
  return joined([label, by === label ? '' : by])
}

const isTip = ({ payment_type }: Pick<Payment, 'payment_type'>) => payment_type === 'Tip'

/** A tip that was typed by mistake: its row stays, without an amount. */
export const isTakenBack = (payment: Pick<Payment, 'payment_type' | 'amount'>) =>
  isTip(payment) && num(payment.amount) === 0

/** The tips that were given after this payment, and before the next one. */
export function tipsAfter<P extends Payment>(payment: Payment, payments: readonly P[]): P[] {
  const at = (one: Payment) => Date.parse(one.created_at)
  const next = payments.filter((one) => !isTip(one) && num(one.amount) > 0 && at(one) > at(payment)).map(at)
  return isTip(payment) || num(payment.amount) <= 0
    ? []
    : payments.filter((one) => isTip(one) && at(one) >= at(payment) && next.every((later) => at(one) < later))
}

/** Newest first. A card payment that stands on the job and on its invoice is one. */
export function receiptChoices(
  payments: readonly Payment[],
  invoicePayments: readonly InvoicePayment[],
): ReceiptChoice[] {
  const known = new Set(payments.map(({ reference_number }) => reference_number))
  const onInvoiceOnly = invoicePayments.filter(({ square_payment_id: id }) => id && !known.has(id))
  // Payments know only their day, and a deposit and its balance may share it.
  const latestFirst = payments
    .filter((payment) => !isTakenBack(payment))
    .sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at))
  return [
    ...latestFirst.map((payment) => {
      const tip = round2(tipsAfter(payment, payments).reduce((sum, { amount }) => sum + num(amount), 0))
      return {
        id: payment.id,
        amount: num(payment.amount),
        method: isTip(payment) ? 'Tip' : payment.payment_method || 'Payment',
        date: payment.payment_date || payment.created_at,
        reference: payment.reference_number || null,
        invoiceId: payment.invoice_id,
        asCredit: becameCredit({ ...payment, method: payment.payment_method }),
        ...(tip && { tip }),
      }
    }),
    ...onInvoiceOnly.map((payment) => ({
      id: payment.id,
      amount: num(payment.amount),
      method: 'Square',
      date: payment.created_at,
      reference: payment.square_payment_id ?? null,
      invoiceId: payment.invoice_id,
      asCredit: false,
    })),
  ].sort((a, b) => Date.parse(b.date) - Date.parse(a.date))
}
