import * as rules from '../../../src/shared/rules/invoices/invoice-number.ts'
import * as TovrenaTZ from '../../../src/shared/rules/time/tz.ts'
import type { Business } from './business.ts'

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
