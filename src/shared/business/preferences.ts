import * as TovrenaPastDue from '../rules/invoices/past-due-reminders.ts'
import * as TovrenaPerms from '../rules/settings/permissions.ts'
import * as TovrenaPrefs from '../rules/settings/prefs.ts'
import { mergeFee, mergeReferral, mergeTax } from '../rules/settings/prefs-price.ts'
import * as TovrenaLocale from '../rules/values/locale.ts'
import { objectOf } from '../rules/values/stored.ts'
import { BUSINESS_ID, db } from './backend.ts'

/** The business's preferences: every group stands at its defaults until it was read. */
export const currentPrefs = {
  cal: TovrenaPrefs.mergeCalendar(),
  locale: TovrenaPrefs.mergeLocale(),
  job: TovrenaPrefs.mergeJob(),
  proposal: TovrenaPrefs.mergeProposal(),
  pdf: TovrenaPrefs.mergePdf(),
  customer: TovrenaPrefs.mergeCustomer(),
  shop: TovrenaPrefs.mergeShop(),
  forms: TovrenaPrefs.mergeForms(),
  roles: TovrenaPerms.merge(),
  team: teamPrefs(),
  tax: mergeTax(),
  fee: mergeFee(),
  referral: mergeReferral(),
  pastDue: TovrenaPastDue.merge(null),
}

export type PrefGroup = keyof typeof currentPrefs

/** How each stored column becomes its group. */
const COLUMNS: Record<string, (stored: unknown) => Partial<typeof currentPrefs>> = {
  calendar_prefs: (stored) => ({ cal: TovrenaPrefs.mergeCalendar(stored) }),
  locale_prefs: (stored) => ({ locale: TovrenaPrefs.mergeLocale(stored) }),
  job_prefs: (stored) => ({ job: TovrenaPrefs.mergeJob(stored) }),
  proposal_prefs: (stored) => ({ proposal: TovrenaPrefs.mergeProposal(stored) }),
  pdf_prefs: (stored) => ({ pdf: TovrenaPrefs.mergePdf(stored) }),
  customer_prefs: (stored) => ({ customer: TovrenaPrefs.mergeCustomer(stored) }),
  shop_prefs: (stored) => ({ shop: TovrenaPrefs.mergeShop(stored) }),
  form_prefs: (stored) => ({ forms: TovrenaPrefs.mergeForms(stored) }),
  role_prefs: (stored) => ({ roles: TovrenaPerms.merge(stored) }),
  team_prefs: (stored) => ({ team: teamPrefs(stored) }),
  tax_prefs: (stored) => ({ tax: mergeTax(stored) }),
  fee_prefs: (stored) => ({ fee: mergeFee(stored) }),
  referral_prefs: (stored) => ({ referral: mergeReferral(stored) }),
  past_due_prefs: (stored) => ({ pastDue: TovrenaPastDue.merge(stored) }),
}

/** Read apart when the whole row cannot be had, so that one bad column costs one group. */
const COLUMN_GROUPS = [
  ['calendar_prefs', 'locale_prefs'],
  ['job_prefs', 'proposal_prefs', 'pdf_prefs', 'customer_prefs'],
  ['shop_prefs', 'form_prefs'],
  ['role_prefs'],
  ['team_prefs'],
  ['tax_prefs', 'fee_prefs', 'referral_prefs'],
  ['past_due_prefs'],
]

const known = new Set<PrefGroup>()

/**
 * Whether a group shows what is stored. One that could not be read stands at its defaults, and saving it would write
 * those over the business's own choices.
 */
export const isPrefKnown = (group: PrefGroup) => known.has(group)

let reading: Promise<void> | null = null

/** Reads what is not known yet; never fails. */
export function loadBusinessPrefs(): Promise<void> {
  if (known.size === Object.keys(COLUMNS).length) return Promise.resolve()
  reading ??= readPrefs().finally(() => {
    reading = null
  })
  return reading
}

/** For after somebody else changed them. */
export async function readPrefsAgain(): Promise<void> {
  const { data } = await db.rpc('get_business_prefs').throwOnError()
  storePrefs(data as Record<string, unknown>)
}

async function readPrefs(): Promise<void> {
  const { data, error } = await db.rpc('get_business_prefs')
  if (!error && typeof data === 'object' && data !== null && !Array.isArray(data)) {
    return storePrefs(data as Record<string, unknown>)
  }
  console.warn('[Prefs] get_business_prefs unavailable, reading business_settings:', error?.message ?? 'no prefs row')
  await Promise.all(COLUMN_GROUPS.map(readColumns))
}

async function readColumns(columns: string[]): Promise<void> {
  const { data, error } = await db
    .from('business_settings')
    .select(columns.join(','))
    .eq('business_id', BUSINESS_ID)
    .limit(1)
  const row = data?.[0] as unknown as Record<string, unknown> | undefined
  if (row) storePrefs(row)
  else console.warn(`[Prefs] using defaults for ${columns.join(', ')}`, error?.message ?? 'no row')
}

/** Takes over the preference columns that are there. */
export function storePrefs(row: Record<string, unknown>): void {
  for (const [column, groupOf] of Object.entries(COLUMNS)) {
    if (!Object.hasOwn(row, column)) continue
    const groups = groupOf(row[column])
    Object.assign(currentPrefs, groups)
    for (const group of Object.keys(groups)) known.add(group as PrefGroup)
  }
  TovrenaLocale.set(currentPrefs.locale)
}

export type TeamPrefs = ReturnType<typeof teamPrefs>

export function teamPrefs(stored?: unknown) {
  const { track_hours, calculate_commissions } = objectOf(stored)
  return { track_hours: track_hours !== false, calculate_commissions: calculate_commissions !== false }
}
