/*
 * Mails one letter per request, chosen by its action. `letter` joins a reader, which takes the
 * call and the business and gives the contents, to a writer that turns these into the letter. The
 * confirmation is the one letter here that the business can switch off.
 */
import { type AutomaticMail, mailChoices } from '../../src/shared/rules/messages/automatic.ts'
import type { Call } from './call.ts'
import { type Business, businessOf } from './lib/business.ts'
import { byAction, mailAddress } from './lib/fields.ts'
import { appointmentData, estimateData, invoiceData, receiptData } from './lib/letter-data.ts'
import { appointment, type Data, estimate, invoice, type Letter, receipt } from './lib/letters.ts'
import { trySendMail } from './lib/mail.ts'
import { sentOnce } from './lib/messages.ts'

/** A letter of which `read` checks the caller and gives the contents; `toggle` names the business's switch for it. */
function letter(
  read: (call: Call, business: Business) => Promise<Data>,
  write: (business: Business, data: Data, origin: string) => Letter,
  toggle?: AutomaticMail,
) {
  return async (call: Call): Promise<object> => {
    const business = await businessOf(call.db, call.body.businessId)
    const data = await read(call, business)
    const to = mailAddress(data.customerEmail)
    // This stands after `read`, so a caller whom `read` refuses gets that refusal and not the
    // state of the switch. A switched-off letter is a normal answer, not an error.
    if (toggle && !mailChoices(business.email_toggles)[toggle]) return { sent: false, skipped: 'switched off' }
    // What `write` returns is spread last, so a field of the same name in it would win.
    return trySendMail(call, business, { to, byStaff: true, ...write(business, data, call.origin) })
  }
}

const letters = byAction({
  job_confirmed: letter(
    appointmentData,
    (business, data) => appointment(business, data, 'Confirmed', 'Your appointment is confirmed.'),
    'job_confirmed',
  ),
  reminder_24h: letter(appointmentData, (business, data) =>
    appointment(business, data, 'Reminder', 'This is a reminder of your appointment.'),
  ),
  invoice_link: letter(invoiceData, invoice),
  payment_receipt: letter(receiptData, receipt),
  estimate_link: letter(estimateData, estimate),
})

export default sentOnce(letters)
