/*
 * Draws the plain forms in which customers book, buy gift cards, answer an estimate or pay an
 * invoice. `FORMS` picks a function by the page's address; it takes the business or the token from
 * the query, reads the rows it needs and puts the page together from the small helpers for fields,
 * buttons and lists. Each form is posted with a hidden `call`, which is a key of `CALLS` and so
 * decides which of the fields count.
 */
import { randomUUID } from 'node:crypto'
import { inEffect, type PricedRow } from '../../../src/shared/rules/catalog/price.ts'
import { items, lineName, money } from '../../../src/shared/rules/invoices/estimates.ts'
import { offeredSlots, offersTimes } from '../../../src/shared/rules/settings/prefs-booking.ts'
import { mergeShop } from '../../../src/shared/rules/settings/prefs-booking-page.ts'
import { type Markup, markup } from '../../../src/shared/rules/values/markup.ts'
import { usd } from '../../../src/shared/rules/values/usd.ts'
import { Refusal } from '../../functions/call.ts'
import { businessOf, todayOf } from '../../functions/lib/business.ts'
import { packagesOf } from '../../functions/lib/packages.ts'
import { type Database, find } from '../../functions/lib/rows.ts'
import { estimateToAnswer } from '../customers/estimate-page.ts'
import { invoiceDue } from '../customers/pay-page.ts'

/**
 * What a form may do, by its name in `customerSide`, and what people fill in there. Whatever else somebody sends along, such
 * as a price of their own, is left out.
 */
export const CALLS: Record<string, readonly string[]> = {
  booking: [
    'businessId',
    'full_name',
    'phone',
    'email',
    'address',
    'vehicle',
    'service_id',
    'service_date',
    'service_time',
  ],
  'gift-order': [
    'productId',
    'amount',
    'purchaserName',
    'purchaserEmail',
    'recipientName',
    'recipientEmail',
    'message',
  ],
  estimate: ['token', 'version', 'decision', 'deposit', 'reason'],
  pay: ['token', 'amount', 'step', 'body'],
}

export const LONGEST_TEXT = 1000

/** What customers fill in, by the address of the page. */
export const FORMS: Record<string, (db: Database, asked: URLSearchParams) => Promise<Markup>> = {
  '/booking/': bookingForms,
  '/estimate/': estimateForm,
  '/pay/': payForm,
}

/**
 * Each form drawn gets a random id of its own, so the two forms of one estimate differ in it, and
 * so does the same page loaded twice. `fixed` is spread last and would replace `call` or `form` if
 * it had an entry of that name.
 */
const form = (call: string, fixed: Record<string, string>, content: Markup) => markup`<form method="post">
  ${Object.entries({ call, form: randomUUID(), ...fixed }).map(([name, value]) => markup`<input type="hidden" name="${name}" value="${value}">`)}
  ${content}
</form>`

const field = (name: string, label: string, attributes?: Markup) =>
  markup`<label>${label}<input name="${name}" ${attributes}></label>`

/**
 * Browsers send nothing for a box that is not ticked. Boxes may share a name and differ in their
 * value, as the extras of an estimate do.
 */
const tick = (name: string, label: string, value = 'true') =>
  markup`<label><input type="checkbox" name="${name}" value="${value}"> ${label}</label>`

const select = (name: string, label: string, options: [value: string, text: string][]) =>
  markup`<label>${label}<select name="${name}">${options.map(
    ([value, text]) => markup`<option value="${value}">${text}</option>`,
  )}</select></label>`

/**
 * Of several buttons in a form, only the pressed one sends its name and value. A button without a
 * name just sends the form.
 */
const button = (text: string, name = '', value = '') =>
  markup`<button ${name && markup`name="${name}" value="${value}"`}>${text}</button>`

interface Service extends PricedRow {
  id: string
  category: string
  package: string | null
  vehicle_type: string | null
}

async function bookingForms(db: Database, asked: URLSearchParams): Promise<Markup> {
  const business = await businessOf(db, asked.get('b'))
  const businessId = business.business_id
  // Without `cat`, services of a category that is not public are left out. With `cat=vip`, those
  // of every other category are left out, and those of "vip" too if it is hidden. A service finds
  // its category by id or, where it has none, by comparing its `category` with the slug. One that
  // matches no category at all is offered in both cases, because only a match can exclude it.
  const services = await find<Service>(
    db,
    'business_services',
    // A private category opens with its own link alone.
    `business_id = $1 and is_active and not exists (
      select from service_categories c where c.business_id = r.business_id
        and case when r.category_id is null then c.slug = r.category else c.id = r.category_id end
        and case $2 when '' then c.visibility <> 'public' else c.slug <> $2 or c.visibility = 'hidden' end
    ) order by category, sort_order`,
    [businessId, asked.get('cat') ?? ''],
  )
  const cards = await find<{ id: string; name: string }>(
    db,
    'gift_card_products',
    'business_id = $1 and is_active order by sort_order',
    [businessId],
  )
  const priceOf = (service: Service) => usd(inEffect(service, todayOf(business)).price)
  const packages = await packagesOf(db, businessId)
  // Services without a vehicle type get two parts instead of three, with no separator left over.
  const nameOf = (service: Service) =>
    [packages.nameOf(service), service.vehicle_type, priceOf(service)].filter(Boolean).join(' · ')
  const slots = offeredSlots(business.available_time_slots)
  const book = form(
    'booking',
    { businessId },
    markup`${field('full_name', 'Name', markup`required autocomplete="name"`)}
    ${field('phone', 'Phone', markup`type="tel"`)}
    ${field('email', 'Email', markup`type="email"`)}
    ${field('address', 'Address')}
    ${field('vehicle', 'Vehicle', markup`placeholder="2022 Honda Civic"`)}
    ${select(
      'service_id',
      'Service',
      services.map((service) => [service.id, nameOf(service)]),
    )}
    ${field('service_date', 'Day', markup`type="date" required`)}
    ${select(
      'service_time',
      'Time',
      slots.map((slot) => [slot, slot]),
    )}
    ${tick('receive_reminders', 'Send me reminders')}
    ${button('Book')}`,
  )
  const order = form(
    'gift-order',
    {},
    markup`${select(
      'productId',
      'Gift card',
      cards.map(({ id, name }) => [id, name]),
    )}
    ${field('amount', 'Amount', markup`inputmode="decimal" required`)}
    ${field('purchaserName', 'Your name')}
    ${field('purchaserEmail', 'Your email', markup`type="email"`)}
    ${field('recipientName', 'For')}
    ${field('recipientEmail', 'Their email', markup`type="email"`)}
    ${field('message', 'Message')}
    ${button('Buy the gift card')}`,
  )
  const { shop_prefs, available_days, available_time_slots } = business
  // Any one of these closes booking: the shop's own switch, no days or times to offer, or no
  // service left for this link. Gift cards don't depend on it and are sold as long as there is an
  // active product.
  const isOpen = mergeShop(shop_prefs).open && offersTimes(available_days, available_time_slots) && services.length > 0
  return markup`<h2>${business.name}</h2>
    ${isOpen ? book : markup`<p>No bookings are taken online right now.</p>`}
    ${cards.length > 0 && markup`<h2>Gift cards</h2>${order}`}`
}

async function estimateForm(db: Database, asked: URLSearchParams): Promise<Markup> {
  const token = asked.get('token') ?? ''
  const row = await estimateToAnswer(db, token)
  const extras = items(row).filter(({ optional }) => optional)
  // The version goes along with the answer, so that it says which state of the estimate the
  // customer had before them.
  const fixed = { token, version: String(row.version) }
  // Only optional lines get a box, with the price for their whole quantity: 2 at 15 show as 30. A
  // ticked box sends the id of its line.
  const approve = markup`<p>Total: ${row.total}</p>
    ${extras.map((line) => tick('options', `${lineName(line)} ${money(line.qty * line.price)}`, line.id))}
    ${field('deposit', 'Deposit to pay now', markup`inputmode="decimal"`)}
    ${button('Approve', 'decision', 'accept')}`
  // Apart, because Enter in a field presses the first button of its form.
  const decline = markup`${field('reason', 'Or why not')} ${button('Decline', 'decision', 'decline')}`
  return markup`${form('estimate', fixed, approve)} ${form('estimate', fixed, decline)}`
}

async function payForm(db: Database, asked: URLSearchParams): Promise<Markup> {
  const token = asked.get('token') ?? ''
  // A missing token is looked up as an empty text; where nothing is found, the page is refused
  // with 404.
  const due = await invoiceDue(db, token)
  if (!due) throw new Refusal(404, 'There is no such invoice.')
  // Both buttons send the same amount and differ only in `step`, so either outcome of a card
  // payment can be tried. With nothing due, or where cards are not taken, this form is left out
  // and the comment remains.
  const pay = markup`${button('Pay with a card that works', 'step', 'pay')}
    ${button('Pay with a card that is declined', 'step', 'fail')}`
  const comment = markup`${field('body', 'Comment')} ${button('Send the comment', 'step', 'comment')}`
  // Whoever pays agreed to this amount, whatever the office changes meanwhile.
  return markup`<p>${due.text}</p>
    ${due.amount > 0 && due.takesCards && form('pay', { token, amount: String(due.amount) }, pay)}
    ${form('pay', { token }, comment)}`
}
