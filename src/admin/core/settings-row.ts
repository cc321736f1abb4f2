import { type LogLine, telling } from '../../shared/business/activity-log.ts'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { storePrefs } from '../../shared/business/preferences.ts'
import { changed, SHOP_PREFS } from '../../shared/business/store.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { takeSettings } from '../../shared/platform/config.ts'
import type { Row } from '../../shared/platform/database.ts'
import { latest } from '../../shared/platform/latest.ts'
import { changedRows, messageOf, overOthers } from '../../shared/platform/rows.ts'

type Settings = Row<'business_settings'>

/** The business's settings as they are stored. Only the Owner can read the row. */
export const settingsRow: { now: Settings | null; failure: string } = { now: null, failure: '' }

const ask = latest()

export async function readSettingsRow(): Promise<void> {
  settingsRow.failure = ''
  try {
    await refreshSettings()
  } catch (error) {
    settingsRow.failure = messageOf(error)
    changed()
    askAgain(error, readSettingsRow)
  }
}

/**
 * Brings what other devices have stored meanwhile. Whoever builds on it takes the answer: `settingsRow` may still wait for
 * another read that has begun since.
 */
export async function refreshSettings(): Promise<Settings | null> {
  const isCurrent = ask()
  try {
    const read = db.from('business_settings').select('*').eq('business_id', BUSINESS_ID)
    const { data } = await read.single().throwOnError()
    // A row that was asked for before a save doesn't know of it.
    if (isCurrent()) takeRow(data)
    return data
  } catch (error) {
    if (isCurrent()) throw error
    return settingsRow.now
  }
}

/** With the version of the row that they build on, they are refused once somebody else changed it. */
export async function writeSettings(columns: Partial<Settings>, line?: LogLine): Promise<void> {
  const write = telling(db.from('business_settings').update(columns), line)
  await changedRows(write.eq('business_id', BUSINESS_ID).select('business_id'))
  takeColumns(columns)
}

/** For changes that build on what is stored, as those of one switch among many in a column. */
export const overNewestRow = <Answer>(write: (row: Settings) => Promise<Answer>): Promise<Answer> =>
  overOthers(async () => write((await refreshSettings())!))

/** What was stored, and nothing else: an answer that comes late must not undo what another pane saved meanwhile. */
export function takeColumns(columns: Partial<Settings>): void {
  ask()
  if (settingsRow.now) return takeRow({ ...settingsRow.now, ...columns })
  takeSettings(columns)
  changed()
  // The row that was on its way may not know of it.
  void readSettingsRow()
}

/** Everything that reads settings goes on with these. */
function takeRow(row: Settings): void {
  settingsRow.now = row
  takeSettings(row)
  storePrefs(row)
  SHOP_PREFS.travel_fee_default = row.travel_fee_default
  changed()
}
