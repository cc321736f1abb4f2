import * as TovrenaPastDue from '../invoices/past-due-reminders.ts'
import { objectOf } from '../values/stored.ts'
import * as TovrenaPerms from './permissions.ts'
import { mergeShop } from './prefs-booking-page.ts'
import { mergeCalendar } from './prefs-calendar.ts'
import { mergeCustomer, mergePdf, mergeProposal } from './prefs-documents.ts'
import { mergeForms } from './prefs-forms.ts'
import { mergeJob } from './prefs-job.ts'
import { mergeLocale } from './prefs-locale.ts'
import { mergeFee, mergeReferral, mergeTax } from './prefs-price.ts'

/**
 * The groups of preferences, each with its column in `business_settings` and what the apps make of that. Everybody is given
 * them by `get_business_prefs` (backend/schema/procedures/preferences.sql). When that fails, the columns of one part are
 * read together, so that a bad one costs no more than its part.
 */
export const PREF_GROUPS = {
  cal: { column: 'calendar_prefs', merge: mergeCalendar, part: 'calendar' },
  locale: { column: 'locale_prefs', merge: mergeLocale, part: 'calendar' },
  job: { column: 'job_prefs', merge: mergeJob, part: 'jobs' },
  proposal: { column: 'proposal_prefs', merge: mergeProposal, part: 'jobs' },
  pdf: { column: 'pdf_prefs', merge: mergePdf, part: 'jobs' },
  customer: { column: 'customer_prefs', merge: mergeCustomer, part: 'jobs' },
  shop: { column: 'shop_prefs', merge: mergeShop, part: 'booking' },
  forms: { column: 'form_prefs', merge: mergeForms, part: 'booking' },
  roles: { column: 'role_prefs', merge: TovrenaPerms.merge, part: 'roles' },
  team: { column: 'team_prefs', merge: mergeTeam, part: 'team' },
  tax: { column: 'tax_prefs', merge: mergeTax, part: 'prices' },
  fee: { column: 'fee_prefs', merge: mergeFee, part: 'prices' },
  referral: { column: 'referral_prefs', merge: mergeReferral, part: 'prices' },
  pastDue: { column: 'past_due_prefs', merge: TovrenaPastDue.merge, part: 'reminders' },
}

export type TeamPrefs = ReturnType<typeof mergeTeam>

export function mergeTeam(stored?: unknown) {
  const { track_hours, calculate_commissions } = objectOf(stored)
  return { track_hours: track_hours !== false, calculate_commissions: calculate_commissions !== false }
}
