import { PREF_GROUPS } from '../rules/settings/pref-groups.ts'
import { grouped } from '../rules/values/groups.ts'
import * as TovrenaLocale from '../rules/values/locale.ts'
import { BUSINESS_ID, db } from './backend.ts'

export type PrefGroup = keyof typeof PREF_GROUPS
type Prefs = { [Group in PrefGroup]: ReturnType<(typeof PREF_GROUPS)[Group]['merge']> }

const GROUPS = Object.entries(PREF_GROUPS).map(([group, how]) => ({ group: group as PrefGroup, ...how }))

/** The business's preferences: every group stands at its defaults until it was read. */
export const currentPrefs = Object.fromEntries(GROUPS.map(({ group, merge }) => [group, merge(null)])) as Prefs

const known = new Set<PrefGroup>()

/**
 * Whether a group shows what is stored. One that could not be read stands at its defaults, and saving it would write
 * those over the business's own choices.
 */
export const isPrefKnown = (group: PrefGroup) => known.has(group)

let reading: Promise<void> | null = null

/** Reads what is not known yet; never fails. */
export function loadBusinessPrefs(): Promise<void> {
  if (known.size === GROUPS.length) return Promise.resolve()
  reading ??= readPrefs().finally(() => {
    reading = null
  })
  return reading
}

async function readPrefs(): Promise<void> {
  const { data, error } = await db.rpc('get_business_prefs')
  if (!error && typeof data === 'object' && data !== null && !Array.isArray(data)) {
    return storePrefs(data as Record<string, unknown>)
  }
  console.warn('[Prefs] get_business_prefs unavailable, reading business_settings:', error?.message ?? 'no prefs row')
  const parts = grouped(GROUPS, ({ part }) => part)
  await Promise.all([...parts.values()].map((groups) => readColumns(groups.map(({ column }) => column))))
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
  for (const { group, column, merge } of GROUPS) {
    if (!Object.hasOwn(row, column)) continue
    Object.assign(currentPrefs, { [group]: merge(row[column]) })
    known.add(group)
  }
  TovrenaLocale.set(currentPrefs.locale)
}
