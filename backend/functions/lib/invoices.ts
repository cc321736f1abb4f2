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

export const invoiceNumber = (invoice: Invoice) =>
  `INV-${invoice.created_at.slice(0, 4)}-${String(invoice.invoice_number).padStart(4, '0')}`
