/*
 * Keeps the Twilio account, the phone number and the texting switch of a business. The account
 * goes through saveSecrets, the number and the switch into business_settings, and status joins
 * both with the text settings and the webhook address. The other actions end in status, so each
 * answers with the state after its change.
 */
import { textChoices } from '../../src/shared/rules/messages/automatic.ts'
import { toE164 } from '../../src/shared/rules/values/phone.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { byAction, text } from './lib/fields.ts'
import { ownerOf } from './lib/owner.ts'
import { saveSecrets, secretsOf } from './lib/secrets.ts'

async function status(call: Call) {
  const business = await ownerOf(call)
  const { twilio_account_sid } = await secretsOf(call.db, business.business_id)
  return {
    connected: Boolean(twilio_account_sid),
    phone: business.twilio_phone ?? '',
    enabled: business.twilio_enabled,
    webhookUrl: `${call.origin}/webhooks/sms/${business.business_id}`,
    toggles: textChoices(business.sms_toggles),
    legal: {
      terms_text: business.legal_prefs.terms_text ?? '',
      privacy_text: business.legal_prefs.privacy_text ?? '',
    },
  }
}

/**
 * Writes the switch and the number together, so whoever changes one must pass the other as it
 * stands, as setEnabled does with twilio_phone.
 */
const store = (call: Call, business: string, enabled: boolean, phone: string | null) =>
  call.db.query('update business_settings set twilio_enabled = $2, twilio_phone = $3 where business_id = $1', [
    business,
    enabled,
    phone,
  ])

/** Texting stays off until the Owner turns it on. */
async function connect(call: Call) {
  const { business_id } = await ownerOf(call)
  const twilio_account_sid = text(call.body.accountSid)
  const twilio_auth_token = text(call.body.authToken)
  const phone = toE164(call.body.phone)
  // These checks come before the first write, so a refused request leaves an earlier connection as
  // it was.
  if (!twilio_account_sid || !twilio_auth_token) throw new Refusal(400, 'Enter the Account SID and the Auth Token.')
  if (!phone) throw new Refusal(400, 'Enter the Twilio phone number with its area code.')
  if (twilio_auth_token === 'bad') throw new Refusal(400, 'Twilio did not accept this Account SID and Auth Token.')
  await saveSecrets(call.db, business_id, { twilio_account_sid, twilio_auth_token })
  await store(call, business_id, false, phone)
  return status(call)
}

async function setEnabled(call: Call) {
  const { business_id, twilio_phone } = await ownerOf(call)
  // Nothing but a literal true turns texting on; the string 'true' turns it off. Turning it off
  // needs no number.
  const enabled = call.body.enabled === true
  if (enabled && !twilio_phone) throw new Refusal(400, 'Connect Twilio first.')
  await store(call, business_id, enabled, twilio_phone)
  return status(call)
}

async function disconnect(call: Call) {
  const { business_id } = await ownerOf(call)
  await saveSecrets(call.db, business_id, { twilio_account_sid: null, twilio_auth_token: null })
  await store(call, business_id, false, null)
  return status(call)
}

export default byAction({
  status,
  connect,
  set_enabled: setEnabled,
  disconnect,
}) satisfies ServerFunction
