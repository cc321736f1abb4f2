/*
 * Mails a discount code when a manager asks for it, after checking that the code can still be
 * used. The code's row leads to the rest: its business decides who may ask, its scope decides who
 * is written to, and its discount supplies the value, the services and the dates. These checks run
 * before the mail step, so a code refused here is never mailed.
 */
import { codeStatus } from '../../src/shared/rules/money/discount.ts'
import { usd } from '../../src/shared/rules/values/usd.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { type Business, businessOf, dayText, todayOf } from './lib/business.ts'
import { byAction, mailAddress } from './lib/fields.ts'
import type { Customer } from './lib/jobs.ts'
import { sendMailOnce } from './lib/messages.ts'
import { packagesOf } from './lib/packages.ts'
import { callerWith } from './lib/people.ts'
import { find, rowOf } from './lib/rows.ts'

interface Code {
  id: string
  business_id: string
  code: string
  discount_id: string
  scope: 'group' | 'individual'
  customer_id: string | null
  is_active: boolean
  max_uses: number | null
  max_uses_per_customer: number
}

interface Discount {
  kind: 'percent' | 'fixed'
  value: number
  applies_to: 'all' | 'services'
  service_ids: string[]
  is_active: boolean
  valid_from: string | null
  valid_until: string | null
}

const unusable = ({ code }: Code, why: string) =>
  new Refusal(400, `The code ${code} ${why}. Change it before you send it.`)

/** Its customer would be refused. */
async function requireUsable(call: Call, business: Business, code: Code, discount: Discount): Promise<void> {
  // A released use no longer counts, so giving one back frees a place under both limits.
  const uses = await find<{ customer_id: string | null }>(
    call.db,
    'discount_code_uses',
    'code_id = $1 and released_at is null',
    [code.id],
  )
  // Uses without a customer are skipped first; otherwise null would equal the null customer of a
  // code that belongs to nobody.
  const own = uses.filter(({ customer_id }) => customer_id && customer_id === code.customer_id)
  // With a limit of 1, one unreleased use by this customer gives 1 >= 1, so the code counts as
  // used up whatever its overall limit says.
  const isUsed = own.length >= code.max_uses_per_customer
  const status = isUsed ? 'Used up' : codeStatus(code, discount, uses.length, todayOf(business))
  // A scheduled code may go out early, because the mail then names the day it starts.
  if (status === 'Active' || status === 'Scheduled') return
  const why = { Inactive: 'is switched off', Expired: 'has expired', 'Used up': 'is used up' }[status]
  throw unusable(code, why)
}

async function coveredServices(call: Call, code: Code, { applies_to, service_ids }: Discount): Promise<string> {
  if (applies_to === 'all') return ''
  const { services, nameOf } = await packagesOf(call.db, code.business_id)
  // Ids that match no service of the business drop out here, and a code left with none is refused.
  const covered = services.filter(({ id }) => service_ids.includes(id))
  if (!covered.length) throw unusable(code, 'covers no service')
  // Two covered services that share a name are listed once.
  return [...new Set(covered.map(nameOf))].join(', ')
}

async function sendCode(call: Call) {
  const code = await rowOf<Code>(call.db, 'discount_codes', call.body.codeId)
  await callerWith(call, code.business_id, 'manager')
  const discount = await rowOf<Discount>(call.db, 'discounts', code.discount_id)
  const business = await businessOf(call.db, code.business_id)
  const individual = code.scope === 'individual'
  // An individual code goes to the address on its customer's record, and an email in the request
  // is ignored. A group code has no such record, so the request must name the address.
  const customer = individual ? await rowOf<Customer>(call.db, 'customers', code.customer_id) : null
  if (customer && !customer.email) throw new Refusal(400, `${customer.full_name} has no email address yet.`)
  const to = mailAddress(customer ? customer.email : call.body.email)
  await requireUsable(call, business, code, discount)
  const services = await coveredServices(call, code, discount)
  const value = discount.kind === 'percent' ? `${discount.value}%` : usd(discount.value)
  await sendMailOnce(call, business, {
    to,
    subject: `${value} off at ${business.name}`,
    body: [
      `Here is your discount code: ${code.code}`,
      `It takes ${value} off your next booking.`,
      services && `It holds for ${services}.`,
      discount.valid_from &&
        discount.valid_from > todayOf(business) &&
        `Valid from ${dayText(business, discount.valid_from)}.`,
      discount.valid_until && `Valid until ${dayText(business, discount.valid_until)}.`,
    ],
  })
  return { to }
}

export default byAction({ send_code: sendCode }) satisfies ServerFunction
