import { BUSINESS_ID, db, smsCall } from '../../shared/business/backend.ts'
import { changed } from '../../shared/business/store.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { changedRows, rowsOf } from '../../shared/platform/rows.ts'
import { changedColumns, choicesOf, type TextingChoices } from './texting-choices.ts'

/** The business's own account with the texting provider. Its token is only ever sent, never answered. */

export interface TextingStatus {
  connected: boolean
  phone: string
  enabled: boolean
  /** Where the provider hands over what customers write. */
  webhookUrl: string
  toggles: unknown
  legal: unknown
}

interface AccountCalls {
  status: object
  connect: { accountSid: string; authToken: string; phone: string }
  set_enabled: { enabled: boolean }
  disconnect: object
}

/** Every answer says how things stand now, and texting goes on or off with it on every screen. */
export async function manageAccount<Action extends keyof AccountCalls>(
  action: Action,
  fields: AccountCalls[Action],
): Promise<TextingStatus> {
  const answer = await smsCall('manage-twilio', action, { businessId: BUSINESS_ID, ...fields })
  const status = answer as unknown as TextingStatus
  if (APP_CONFIG.settings) {
    Object.assign(APP_CONFIG.settings, { twilio_enabled: status.enabled, twilio_phone: status.phone })
  }
  changed()
  return status
}

/** For when the account cannot be asked: what the business chose is not the provider's business. */
export async function readChoices(): Promise<TextingChoices> {
  const settings = db.from('business_settings').select('sms_toggles, legal_prefs').eq('business_id', BUSINESS_ID)
  const [row] = rowsOf(await settings)
  if (!row) throw new Error('The settings could not be read.')
  return choicesOf(row.sms_toggles, row.legal_prefs)
}

export async function saveChoices(stored: TextingChoices, wanted: TextingChoices): Promise<void> {
  const columns = changedColumns(stored, wanted)
  if (!Object.keys(columns).length) return
  await changedRows(db.from('business_settings').update(columns).eq('business_id', BUSINESS_ID).select('business_id'))
}
