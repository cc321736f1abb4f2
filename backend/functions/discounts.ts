import { usd } from '../../src/shared/rules/values/usd.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { businessOf, dayText } from './lib/business.ts'
import { byAction, mailAddress } from './lib/fields.ts'
import type { Customer } from './lib/jobs.ts'
import { sendMailOnce } from './lib/messages.ts'
import { callerWith } from './lib/people.ts'
import { rowOf } from './lib/rows.ts'

interface Code {
  business_id: string
  code: string
  discount_id: string
  scope: 'group' | 'individual'
  customer_id: string | null
}

interface Discount {
  kind: 'percent' | 'fixed'
  value: number
  valid_until: string | null
}

async function sendCode(call: Call) {
  const code = await rowOf<Code>(call.db, 'discount_codes', call.body.codeId)
  await callerWith(call, code.business_id, 'manager')
  const discount = await rowOf<Discount>(call.db, 'discounts', code.discount_id)
  const business = await businessOf(call.db, code.business_id)
  const individual = code.scope === 'individual'
  const customer = individual ? await rowOf<Customer>(call.db, 'customers', code.customer_id) : null
  if (customer && !customer.email) throw new Refusal(400, `${customer.full_name} has no email address yet.`)
  const to = mailAddress(customer ? customer.email : call.body.email)
  const value = discount.kind === 'percent' ? `${discount.value}%` : usd(discount.value)
  await sendMailOnce(call, business, {
    to,
    subject: `${value} off at ${business.name}`,
    body: [
      `Here is your discount code: ${code.code}`,
      `It takes ${value} off your next booking.`,
      discount.valid_until && `Valid until ${dayText(business, discount.valid_until)}.`,
    ],
  })
  return { to }
}

export default byAction({ send_code: sendCode }) satisfies ServerFunction
