/*
 * Turns a request from the online booking page into a row in bookings, with its deposit paid. The
 * request is first compared with what the business offers now: service, add-ons, shop and time.
 * Then the price, the deposit and its split between gift card and bank card are worked out. One
 * transaction redeems the gift card, charges the bank card and inserts the row, so a refusal at
 * one of these steps leaves no booking behind. Mails and the text go out after that, built from
 * the same row that was stored.
 */
import { packageLabel } from '../../../src/shared/rules/catalog/catalog-names.ts'
import { inEffect, type PricedRow } from '../../../src/shared/rules/catalog/price.ts'
import { whoBooked } from '../../../src/shared/rules/customers/who-booked.ts'
import { type BookedJob, bookingItems } from '../../../src/shared/rules/jobs/job-items.ts'
import { jobName } from '../../../src/shared/rules/jobs/job-words.ts'
import { mailChoices, textChoices } from '../../../src/shared/rules/messages/automatic.ts'
import { depositPercent, expectedDepositAmount } from '../../../src/shared/rules/money/deposit.ts'
import { normalizeCode, splitDeposit } from '../../../src/shared/rules/money/gift.ts'
import { taxToCome } from '../../../src/shared/rules/money/tax.ts'
import { offersTimes } from '../../../src/shared/rules/settings/prefs-booking.ts'
import { mergeShop } from '../../../src/shared/rules/settings/prefs-booking-page.ts'
import { mergeTax } from '../../../src/shared/rules/settings/prefs-price.ts'
import { num, round2 } from '../../../src/shared/rules/values/cents.ts'
import { formatPhoneUS } from '../../../src/shared/rules/values/phone.ts'
import { listOf, objectOf } from '../../../src/shared/rules/values/stored.ts'
import { usd } from '../../../src/shared/rules/values/usd.ts'
import { type Call, Refusal } from '../../functions/call.ts'
import { type Business, businessOf, dayText, requireApproved, timeText, todayOf } from '../../functions/lib/business.ts'
import { dollars, id, mailAddress, text, withoutLinks } from '../../functions/lib/fields.ts'
import type { Customer } from '../../functions/lib/jobs.ts'
import { tellByMail } from '../../functions/lib/mail.ts'
import { packagesOf } from '../../functions/lib/packages.ts'
import { find } from '../../functions/lib/rows.ts'
import { payByCard } from '../../functions/lib/square.ts'
import { sendText } from '../../functions/lib/texts.ts'
import { requireOffered } from './offered-times.ts'

/** A request on the online booking page, with its deposit. */

const FIELDS = [
  'full_name',
  'phone',
  'email',
  'address',
  'location_type',
  'shop_id',
  'vehicle',
  'vehicle_type',
  'category',
  'package',
  'service_id',
  'service_date',
  'service_time',
  'addons',
  'answers',
  'receive_offers',
  'receive_reminders',
  'discount_code',
]

/**
 * The catalog columns that a booking takes over, beside the prices that inEffect reads. Where
 * vehicle_type is null, the booking keeps what the page named or stays without one.
 */
interface Service extends PricedRow {
  id: string
  category: string
  package: string | null
  vehicle_type: string | null
  at_shop: boolean
}

/** The page may have stood open since before the business changed its catalog. */
async function offeredService({ db, body }: Call, { business_id }: Business): Promise<Service | null> {
  // An entry without an id is dropped, because flatMap flattens the empty list to nothing. The ids
  // are compared as text, so a malformed one matches no row instead of failing a cast in the
  // query.
  const addons = listOf(body.addons).flatMap((addon) => text(objectOf(addon).id) || [])
  const offered = await find(db, 'business_addons', 'business_id = $1 and is_active and id::text = any ($2)', [
    business_id,
    addons,
  ])
  // The Set keeps a repeated add-on from counting twice. With ids a, a and b the set has 2
  // members, so 2 rows pass; if b was switched off, 1 row is fewer than 2 and the request is
  // refused.
  if (offered.length < new Set(addons).size) {
    throw new Refusal(409, 'An add-on is no longer offered. Please choose again.')
  }
  // The add-ons above are checked even for a request that names no service.
  if (!body.service_id) return null
  // The business is part of the condition, so the id of another business's service finds nothing
  // and is refused like one that was withdrawn.
  const [service] = await find<Service>(
    db,
    'business_services',
    'id = $1 and business_id = $2 and is_active and not app.in_hidden_category(r)',
    [id(body.service_id), business_id],
  )
  if (!service) throw new Refusal(409, 'This service is no longer offered. Please choose another one.')
  return service
}

/** What is done at the shop alone comes there, whatever the page asked for. With several shops the office chooses. */
async function placeOf({ db, body }: Call, { business_id }: Business, service: Service | null) {
  const shops = await find<{ id: string }>(db, 'shops', 'business_id = $1 and is_active', [business_id])
  // A shop that the page names must be one of the active ones, even when the service isn't bound
  // to the shop.
  const shop_id = text(body.shop_id) || null
  if (shop_id && !shops.some(({ id }) => id === shop_id)) {
    throw new Refusal(409, 'This shop takes no bookings any more. Please choose another one.')
  }
  // An empty object leaves the page's own location fields as they came, since booking spreads this
  // result over the body.
  if (!service?.at_shop || !shops.length) return {}
  // Without a choice, a single active shop is filled in. With two or more, shop_id becomes null
  // and the booking still says that the job is at the shop.
  return { location_type: 'shop', shop_id: shop_id ?? (shops.length === 1 ? shops[0]!.id : null) }
}

/** What the booked service costs today; a request without one names its own subtotal. */
function priced({ body }: Call, business: Business, service: Service | null) {
  // A missing or unreadable amount counts as 0.
  const addons_total = dollars(body.addons_total) ?? 0
  if (!service) return { subtotal: dollars(body.subtotal) ?? 0, addons_total, service_regular_price: null }
  // The day is the business's own today, which decides whether a price with a time limit is in
  // effect.
  const { price, regular } = inEffect(service, todayOf(business))
  return {
    category: service.category,
    package: service.package,
    vehicle_type: text(body.vehicle_type) || service.vehicle_type,
    subtotal: dollars(body.subtotal) ?? price ?? 0,
    addons_total,
    service_regular_price: regular,
  }
}

/**
 * Without a code the answer is a card with no id and a balance of 0, so split needs no case of its
 * own for it. A code that was entered but can't be used is refused rather than ignored.
 */
async function giftCardOf(call: Call, business: Business) {
  if (!call.body.giftCode) return { id: null, balance: 0 }
  const [card] = await find<{ id: string; balance: number }>(call.db, 'gift_cards', 'business_id = $1 and code = $2', [
    business.business_id,
    normalizeCode(call.body.giftCode),
  ])
  if (!card) throw new Refusal(404, 'There is no gift card with this code.')
  // The bank card would pay for all of it without a word.
  if (!card.balance) throw new Refusal(400, 'Nothing is left on this gift card.')
  return card
}

/** The gift card pays what it can of the deposit, the bank card the rest. Who takes no cards asks for no rest. */
async function split(call: Call, business: Business, wanted: number) {
  // With 50 wanted and 30 on the gift card, a business that takes cards gets a deposit of 50: 3000
  // cents by gift card and 2000 by bank card. One that takes none gets 30, all of it by gift card.
  const { id: giftCardId, balance } = await giftCardOf(call, business)
  const deposit = business.square_enabled ? wanted : Math.min(wanted, balance)
  // Rounding is needed because dollars times 100 isn't exact: 19.99 * 100 gives
  // 1998.9999999999998, which must become 1999 cents.
  return { deposit, giftCardId, ...splitDeposit(Math.round(deposit * 100), Math.round(balance * 100)) }
}

/**
 * The order matters: each check that can refuse the request comes before the transaction, and the
 * messages come after it. What is thrown before the transaction leaves the gift card and the bank
 * card untouched.
 */
export async function booking(asked: Call) {
  const business = await businessOf(asked.db, asked.body.businessId)
  requireApproved(business)
  const { shop_prefs, available_days, available_time_slots } = business
  // The booking page must be switched on and there must be days and times to offer; either one
  // missing closes booking.
  if (!mergeShop(shop_prefs).open || !offersTimes(available_days, available_time_slots))
    throw new Refusal(409, 'Online booking is closed right now.')
  if (!text(asked.body.full_name)) throw new Refusal(400, 'Enter your name.')
  // Before anything is charged.
  if (asked.body.email) mailAddress(asked.body.email)
  // Comes before placeOf, which needs the service's at_shop to settle the place.
  const service = await offeredService(asked, business)
  // A copy of the request with the settled place. The steps below must use call rather than asked,
  // or the time check, the stored row and the messages could speak of different places.
  const call: Call = { ...asked, body: { ...asked.body, ...(await placeOf(asked, business, service)) } }
  await requireOffered(call, business)
  const price = priced(call, business, service)
  // Rounded to cents, since sums of fractions drift: 0.1 + 0.2 is 0.30000000000000004 and has to
  // be 0.3.
  const total = round2(price.subtotal + price.addons_total)
  // Who takes no deposits any more gets none, although the page still asked for one.
  const wanted =
    depositPercent(business) > 0 ? (dollars(call.body.deposit) ?? expectedDepositAmount({ total }, business)) : 0
  // From here on deposit may be less than wanted, because a business without card payments asks
  // for no more than the gift card holds.
  const { deposit, giftCardId, giftCents, cardCents } = await split(call, business, wanted)
  // Only the names in FIELDS pass from the request into the row. One that the request leaves out
  // stays out, so the column's default applies; one sent as null is kept as null.
  const sent = Object.fromEntries(FIELDS.filter((name) => name in call.body).map((name) => [name, call.body[name]]))
  // Later entries win: category, package and vehicle type from the catalog replace what the page
  // sent, and total, deposit and business_id come from the code above.
  const row: Record<string, unknown> = {
    ...sent,
    ...price,
    total,
    deposit,
    business_id: business.business_id,
  }
  // The row gains its gift card and payment fields inside the transaction, so the insert has to be
  // the last step.
  const bookingId = await call.db.transaction(async (tx) => {
    // Skipped when the gift card has nothing to pay, for example when no deposit is asked for. The
    // database function takes dollars, hence the division by 100.
    if (giftCardId && giftCents > 0) {
      const { rows } = await tx.query<{ taken: { applied: number; redemption: string } }>(
        `select app.redeem_gift_card($1, null, $2, 'booking', null) as taken`,
        [giftCardId, giftCents / 100],
      )
      row.gift_card_redemption_id = rows[0]?.taken.redemption
      row.gift_card_amount = rows[0]?.taken.applied
    }
    // A declined card gives the gift card its money back, and a refused gift card leaves the bank card alone.
    if (cardCents > 0) row.square_payment_id = await payByCard(call, business)
    // The keys go into the statement as plain SQL, so they must stay names from the code: those in
    // FIELDS, those of priced and those set here. A key taken straight from the request must not
    // get in.
    const columns = Object.keys(row).join(', ')
    // Names its columns on both sides so that fields missing from the row get the table's
    // defaults. Selecting the whole populated record would write null into them.
    const { rows } = await tx.query<{ id: string }>(
      `insert into bookings (${columns}) select ${columns} from jsonb_populate_record(null::bookings, $1) returning id`,
      [JSON.stringify(row)],
    )
    return rows[0]?.id
  })
  const byGift = row.gift_card_amount ? `, ${usd(row.gift_card_amount)} of it by gift card` : ''
  // Runs after the transaction has ended, so nobody is told of a booking that was rolled back.
  // Parts that are false are left out by lines.
  await confirm(call, business, row, [
    `Total: ${usd(total)}${await taxOn(call, business, row)}`,
    await codeOf(call, business),
    deposit > 0 && `Deposit paid: ${usd(deposit)}${byGift}`,
  ])
  return { bookingId, deposit }
}

/** With its category where another one has such a package, too. */
async function nameOfService(call: Call, { business_id }: Business, booked: BookedJob): Promise<string> {
  // A request whose service isn't among the packages is named by its package text, or by its
  // category when that is empty. The name then stands in for the package, so add-ons are listed
  // with it as for other jobs.
  const { services, nameOf } = await packagesOf(call.db, business_id)
  const service = services.find(({ id }) => id === booked.service_id)
  const main = service ? nameOf(service) : packageLabel(text(booked.package) || text(booked.category))
  return jobName({}, bookingItems({ ...booked, package: main }))
}

/** What it takes off is worked out with the job. */
async function codeOf({ db, body }: Call, { business_id }: Business): Promise<string | false> {
  // Codes are compared without spaces and in capitals, so "spring 10" finds SPRING10.
  const known = await find<{ code: string }>(db, 'discount_codes', 'business_id = $1 and code = upper($2)', [
    business_id,
    text(body.discount_code).replace(/\s/g, ''),
  ])
  // An unknown or empty code gives false and its line disappears from the mail; the booking itself
  // goes through.
  return known.length > 0 && `Discount code: ${known[0]?.code}`
}

/** What the job will cost beyond the booked total. */
async function taxOn(call: Call, business: Business, booked: BookedJob): Promise<string> {
  // Finds the catalog rows whose taxable flag decides what tax is still to come. Both lookups stay
  // within the business.
  const rows = (table: string, ids: unknown[]) =>
    find<{ id: string; taxable: boolean }>(call.db, table, 'business_id = $1 and id::text = any ($2)', [
      business.business_id,
      ids,
    ])
  const services = await rows('business_services', [booked.service_id])
  const addons = await rows(
    'business_addons',
    listOf(booked.addons).map((addon) => objectOf(addon).id),
  )
  return taxToCome(mergeTax(business.tax_prefs), bookingItems(booked, { services, addons }))
}

/** The customer whose job the request will be, as the console finds them. */
async function knownCustomer(call: Call, business: Business): Promise<string | null> {
  // Without a mail address nobody is looked up, even if the phone number is known.
  const email = text(call.body.email)
  if (!email) return null
  // Several customers may share an address. They come oldest first, and whoBooked picks by name
  // and phone.
  const same = await find<Customer>(
    call.db,
    'customers',
    'business_id = $1 and lower(email) = lower($2) order by created_at',
    [business.business_id, email],
  )
  return whoBooked({ name: text(call.body.full_name), phone: text(call.body.phone) }, same)?.id ?? null
}

/**
 * Drops false and empty parts, so a missing detail leaves no blank line.
 */
const lines = (parts: (string | false)[]) => parts.filter(Boolean).join('\n')

async function confirm(
  call: Call,
  business: Business,
  booked: BookedJob & { deposit?: unknown },
  about: (string | false)[],
): Promise<void> {
  const { full_name, email, phone, service_date, service_time } = call.body
  // "at" appears only between two parts: a day alone stands by itself, and with neither the text
  // is empty and the sentences below leave out "for".
  const when = [dayText(business, service_date), timeText(business, text(service_time))].filter(Boolean).join(' at ')
  const mails = mailChoices(business.email_toggles)
  const service = await nameOfService(call, business, booked)
  if (email && mails.booking_confirmation) {
    // The name comes from a public form, so links are taken out before it is mailed. If nothing is
    // left, the greeting is "Hi there,".
    const body = [
      `Hi ${withoutLinks(text(full_name)) || 'there'},`,
      `We received your request${when && ` for ${when}`}.`,
      lines([service, ...about]),
    ]
    await tellByMail(call, business, { to: mailAddress(email), subject: `Your request to ${business.name}`, body })
  }
  // The address for notifications goes before the business's general one; with neither, no mail
  // goes to the office.
  const inbox = business.notification_email || business.email
  if (inbox && mails.internal_notification) {
    const body = [lines([text(full_name), formatPhoneUS(phone), when]), lines([service, ...about])]
    await tellByMail(call, business, { to: inbox, subject: `New booking request from ${text(full_name)}`, body })
  }
  // Its switch in Preferences says so.
  const isPaid = num(booked.deposit) > 0
  // Needs a paid deposit, the customer's consent and the business's switch. Consent must be the
  // value true itself; the string "true" doesn't count.
  if (isPaid && call.body.receive_reminders === true && textChoices(business.sms_toggles).booking_confirmation) {
    const body = `${business.name}: we received your request${when && ` for ${when}`}. Reply STOP to opt out.`
    // Null when no customer matches; the text is still sent, without a customer to file it under.
    const customerId = await knownCustomer(call, business)
    await sendText(call, business, { to: phone, body, action: 'booking_confirmation', customerId })
  }
}
