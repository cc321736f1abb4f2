import { BUSINESS_ID, smsCall } from '../../shared/business/backend.ts'
import { changed } from '../../shared/business/store.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { overNewestRow, refreshSettings, writeSettings } from '../core/settings-row.ts'
import type { Settings } from '../core/slots/panes.ts'
import { choicesOf, type TextingChoices, type TextingEdit } from './texting-choices.ts'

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
  return choicesOfRow((await refreshSettings())!)
}

export function saveChoices(edit: TextingEdit): Promise<void> {
  return overNewestRow(async (row) => {
    edit.take(choicesOfRow(row))
    const columns = edit.columns()
    if (Object.keys(columns).length) await writeSettings({ ...columns, version: row.version })
    edit.stored()
  })
}

const choicesOfRow = ({ sms_toggles, legal_prefs }: Settings) => choicesOf(sms_toggles, legal_prefs)
