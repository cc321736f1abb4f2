import { daysToPay } from '../customers/contacts.ts'
import { addDays, type Day } from '../time/days.ts'

/**
 * By when an invoice is to be paid, wherever one is made or shown: a company has the days of its terms, everybody else a
 * week, and both begin on the day of issue. What was agreed with the customer stands on the invoice itself.
 */
export const dueDay = (customer: Parameters<typeof daysToPay>[0], issued: Day): Day =>
  addDays(issued, daysToPay(customer))
