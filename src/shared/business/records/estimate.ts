/*
 * Turns a row of the proposals table into the record that screens read: the price and the vehicle
 * text are worked out by the estimate rules, the rest is taken over with defaults for what is
 * absent.
 */
import type { Row } from '../../platform/database.ts'
import { agreedTotal, vehiclesText } from '../../rules/invoices/estimates.ts'
import { dateOfDay } from '../../rules/time/days.ts'

export interface ProposalRecord {
  id: string
  /**
   * The same object that was read, not a copy: a change to it does not reach the values derived
   * below.
   */
  row: Row<'proposals'>
  proposalNumber: string
  customer: { name: string; phone: string; email: string }
  serviceDescription: string
  vehicle: string
  /** With the extras that the customer chose; until then without them. */
  price: number
  validUntil: Date | null
  status: string
  notes: string
  createdDate: Date
  convertedToJobId: string | null
}

/**
 * An empty title counts as absent too, so the service description takes its place.
 */
export function proposalFromRow(row: Row<'proposals'>): ProposalRecord {
  return {
    id: row.id,
    row,
    proposalNumber: row.proposal_number || '',
    customer: { name: row.customer_name || '', phone: row.customer_phone || '', email: row.customer_email || '' },
    serviceDescription: row.title || row.service_description || '',
    vehicle: vehiclesText(row),
    price: agreedTotal(row),
    validUntil: dateOfDay(row.valid_until),
    status: row.status || 'Draft',
    notes: row.notes || '',
    createdDate: new Date(row.created_at),
    convertedToJobId: row.converted_to_job_id,
  }
}
