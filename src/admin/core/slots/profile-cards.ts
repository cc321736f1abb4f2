import type { nothing, TemplateResult } from 'lit-html'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'

/**
 * Cards that other areas put on a customer's profile, above the recent jobs. Each is drawn anew whenever the working set
 * changed.
 */
export const profileCards: ((customer: CustomerRecord) => TemplateResult | typeof nothing)[] = []
