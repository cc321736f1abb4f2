import * as rules from '../../../src/shared/rules/invoices/invoice-number.ts'
import { amountAsked } from '../../../src/shared/rules/money/asked.ts'
import { addedOnSite } from '../../../src/shared/rules/money/job-balance.ts'
import * as TovrenaTZ from '../../../src/shared/rules/time/tz.ts'
import { num } from '../../../src/shared/rules/values/cents.ts'
import { Refusal } from '../call.ts'
import type { Business } from './business.ts'
import type { Job } from './jobs.ts'
import { type Database, find } from './rows.ts'

/** The columns of an invoice that messages and documents show. */
export interface Invoice {
  id: string
  business_id: string
  created_at: string
  job_id: string
  invoice_number: number
  status: string
  due_by: string | null
  public_token: string | null
  original_service_name: string | null
  final_amount: number | null
  amount_paid: number
}

/** As the apps show it: the year is the business's. */
export const invoiceNumber = (business: Business, invoice: Invoice) =>
  rules.invoiceNumber(invoice, TovrenaTZ.of(business))

/** What its customer is asked for now, in messages and on the pay page. */
export async function askedBy(db: Database, invoice: Invoice, { id, status, total }: Job): Promise<number> {
  const charges = await find<{ kind: string; amount: number }>(db, 'job_charges', 'job_id = $1', [id])
  const rows = await find<{ payment_type: string | null; amount: number }>(db, 'payments', 'job_id = $1', [id])
  const payments = rows.map(({ payment_type, amount }) => ({ label: payment_type, amount }))
  return amountAsked({ status, total: num(total) + addedOnSite(charges), payments }, invoice)
}

/** For messages that ask for money: nobody is asked for nothing. */
export async function sumToAskFor(db: Database, invoice: Invoice, job: Job): Promise<number> {
  const due = await askedBy(db, invoice, job)
  if (due > 0) return due
  throw new Refusal(400, 'Nothing is due on this invoice.')
}
