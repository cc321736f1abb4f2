/*
 * These entries cover writes that move money or change gift cards, discounts and codes. Most go
 * through own, which gives a kind its own customer, job and card for each way, builds them in
 * prepare, and hands their id to the kind's callbacks. On a later open for the same way, a kind
 * with shows waits for the result on the page instead of leading to the button again. The plain
 * discount and code entries at the end build on each other: the first creates a row that the
 * following ones switch off, mail or delete, so their order must stay.
 */
import type { Locator, Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { seedId } from '../../backend/seed/ids.ts'
import { openJob } from '../console.ts'
import { expect, restOf, signIn } from '../fixtures.ts'
import type { Before, Way, WrittenKind } from './kind.ts'

/** What a page asks while it loads is no press of anybody. */
export async function openConsole(page: Page): Promise<void> {
  // The watch is set up before signing in and awaited afterwards, so that it covers the requests
  // which the sign-in sets off.
  const rested = restOf(page)
  await signIn(page, 'owner')
  await rested()
}

/**
 * Takes the seventh, the eighth and the last character of the id: one that starts with "abcdef12"
 * and ends in "9" gives "Ada 129". Searches on the pages go by this name, so ids that agree in
 * those three places would be mixed up.
 */
const nameOf = (id: string) => `Ada ${id.slice(6, 8)}${id.slice(-1)}`
const cardOf = (id: string) => `Card for ${nameOf(id)}`

/** A customer with a gift card of $60 and a job of $400, all under one id. */
async function newJob(owner: SupabaseClient, id: string): Promise<void> {
  // The customer comes first because the job and the card point to it. Without throwOnError a
  // refused insert would only be reported in the result, and the kind would go on with half of its
  // records.
  const customer = { id, full_name: nameOf(id), email: `${id}@example.com` }
  await owner.from('customers').insert(customer).throwOnError()
  const job = { id, customer_id: id, package: 'Full Detail', status: 'Confirmed', source: 'import' }
  await owner.from('jobs').insert(job).throwOnError()
  // One item at 400 sets the job's total, on which the sums further down rest: 10% off is $40.00,
  // and 420 in cash is 20 too much.
  const p_items = [{ kind: 'service', name: 'Full Detail', qty: 1, unit_price: 400 }]
  await owner.rpc('job_save_items', { p_job: id, p_items }).throwOnError()
  const card = { id, customer_id: id, name: cardOf(id), initial_amount: 60 }
  await owner.from('gift_cards').insert(card).throwOnError()
}

/**
 * Returns a function in the shape of before, so that an entry only has to name the amount.
 */
const payCash = (amount: number) => (owner: SupabaseClient, job_id: string) =>
  owner.from('payments').insert({ job_id, amount, payment_method: 'Cash' }).throwOnError()

/**
 * Pays through a server function instead of the page. The job must exist already, as its number is
 * read from the table first.
 */
async function payWith(owner: SupabaseClient, name: string, id: string, call: object): Promise<void> {
  const { data } = await owner.from('jobs').select('job_number').eq('id', id).single().throwOnError()
  // The number is padded to three digits for jobId: 7 becomes "007", while 1234 stays as it is.
  const job = { jobNumber: data.job_number, jobId: String(data.job_number).padStart(3, '0') }
  const { error } = await owner.functions.invoke(name, { body: { businessId: 'demo', ...job, ...call } })
  // invoke hands a failure back in its result and does not throw, so it is thrown here to stop the
  // preparation.
  if (error) throw error
}

const giveCredit = (owner: SupabaseClient, id: string) =>
  owner.rpc('customer_credit_add', { p_customer: id, p_amount: 30, p_reason: 'Rain' }).throwOnError()

/**
 * Dialogs can lie on top of each other; the last in the document is taken for the one in use.
 */
const dialog = (page: Page) => page.getByRole('dialog').last()
const save = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true })

/**
 * Fills in the order in which the fields are written, each time in the last dialog. Labels must
 * match exactly, so "Amount" does not hit "Amount to Refund".
 */
async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(fields)) await dialog(page).getByLabel(label, { exact: true }).fill(text)
}

/**
 * Like WrittenKind, but the callbacks get the id of the kind's records where WrittenKind passes
 * the way. The function own translates between the two.
 */
interface Own extends Omit<WrittenKind, 'prepare' | 'open' | 'stored'> {
  /**
   * Runs after the customer, job and card are there, and adds what this kind needs besides.
   */
  before?: (owner: SupabaseClient, id: string) => PromiseLike<unknown>
  /** Leads from there to the button. */
  open: (page: Page, id: string, before?: Before) => Promise<Locator | null>
  /** The job's page when left out. */
  place?: (page: Page, id: string) => Promise<unknown>
  /** What stands there afterwards. Money goes on by itself: whoever closed its dialog comes back and finds it done. */
  shows?: (page: Page) => Locator
  /**
   * Must read by the given id only, so that records of other kinds don't show up in the result.
   */
  stored: (owner: SupabaseClient, id: string) => Promise<unknown>
}

/**
 * Counts the calls of own across both lists while the module loads. Moving or inserting an entry
 * shifts the ids of those after it.
 */
let kinds = 0

/** Each kind has records of its own: what is on its way on a job or a card holds up whatever comes next there. */
function own({ before, open, place = openPage, shows, stored, ...kind }: Own): WrittenKind {
  // The first kind gets 51 and the last of CONSOLE_MONEY 64; the gift cards in CONSOLE_GIFTS go on
  // from 65.
  const at = 50 + ++kinds
  const idFor = (way: Way) => seedId(at, way === 'again' ? 1 : 2)
  // Remembers, for this kind alone, the ways that were opened before. It lives in memory, so a new
  // process starts with an empty set.
  const begun = new Set<Way>()
  return {
    ...kind,
    // The records must be complete before the kind's own addition, which may pay on the job or use
    // the customer.
    prepare: async (owner, way) => {
      await newJob(owner, idFor(way))
      await before?.(owner, idFor(way))
    },
    open: async (page, way, left) => {
      await place(page, idFor(way))
      // A second open of the same way expects the write to have arrived. It waits for the result
      // to show and returns null, so nothing is pressed twice. Kinds without shows lead to their
      // button again.
      if (shows && begun.has(way)) {
        await expect(shows(page)).toBeVisible()
        return null
      }
      // Noted before open runs, so the way counts as begun even if leading to the button fails.
      begun.add(way)
      return open(page, idFor(way), left)
    },
    stored: (owner, way) => stored(owner, idFor(way)),
  }
}

async function openPage(page: Page, id: string): Promise<void> {
  await openJob(page, id)
  // The line items stand for a loaded page; the steps that follow work on the job's buttons.
  await expect(page.getByRole('region', { name: 'Line items' })).toBeVisible()
}

/**
 * Gives a function of the page, as shows needs it. The text may be any part of the totals, such as
 * a fee's name or "Total $400.00".
 */
const totals = (text: string) => (page: Page) =>
  page.getByRole('region', { name: 'Line items' }).locator('.totals').filter({ hasText: text })

async function adjust(page: Page, item: string): Promise<void> {
  await page.getByRole('button', { name: 'Apply adjustment' }).click()
  await page.getByRole('menuitem', { name: item, exact: true }).click()
}

/**
 * Reduces the rows to their names, so expected can be a plain list. A removed fee leaves an empty
 * one, and a fee added twice would appear twice.
 */
const linesOf = (table: string) => async (owner: SupabaseClient, id: string) =>
  (await owner.from(table).select('name').eq('job_id', id).throwOnError()).data.map(({ name }) => name)

/**
 * Each payment becomes a short text such as "20 Cash". Sorting by creation puts a refund after its
 * payment: "50 Square", then "-10 Square".
 */
const paid = async (owner: SupabaseClient, id: string) => {
  const payments = owner.from('payments').select('amount,payment_method').eq('job_id', id).order('created_at')
  return (await payments.throwOnError()).data.map(({ amount, payment_method }) => `${amount} ${payment_method}`)
}

/**
 * Leads to a payment of 20 on the job's 400, which leaves the job open for more. The dialog's
 * button has another name for gift cards, so the caller passes it.
 */
const take = (method: string, button: string) => async (page: Page) => {
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await dialog(page).getByRole('radio', { name: method, exact: true }).click()
  await dialog(page).getByRole('radio', { name: 'Custom amount' }).click()
  await fill(page, { Amount: '20' })
  // The customer's card has to be chosen in the field before the button is of use. Waiting for its
  // name makes sure of that, since the cards may arrive after the dialog.
  if (method === 'Gift card') await expect(dialog(page).getByLabel('Gift card', { exact: true })).toHaveText(/Card for/)
  return save(page, button)
}

const payments = (text: string | RegExp) => (page: Page) =>
  page.getByRole('region', { name: 'Payments' }).filter({ hasText: text })

const activity = (text: string) => (page: Page) =>
  page.getByRole('region', { name: 'Activity' }).filter({ hasText: text })

/**
 * Searching by the customer's name narrows the list to the records of this kind and way.
 */
async function openPayments(page: Page, id: string): Promise<void> {
  await page.getByRole('button', { name: 'Payments', exact: true }).first().click()
  await page.getByRole('searchbox', { name: 'Search payments' }).fill(nameOf(id))
}

const PAYMENTS = '#payments-list article'

/**
 * The first button of the payment's entry is clicked to reach its Refund button. The wait at the
 * end holds callers back until the dialog has its buttons.
 */
async function refund(page: Page, id: string): Promise<void> {
  const job = page.locator(PAYMENTS).filter({ hasText: nameOf(id) })
  await job.getByRole('button').first().click()
  await job.getByRole('button', { name: 'Refund', exact: true }).click()
  await expect(dialog(page).getByRole('button').last()).toBeVisible()
}

async function viewInvoice(page: Page): Promise<void> {
  await page.getByRole('region', { name: 'Payments' }).getByRole('button', { name: 'View Invoice' }).click()
}

export const CONSOLE_MONEY: WrittenKind[] = [
  own({
    name: 'a fee',
    open: async (page) => {
      await adjust(page, 'Fee')
      await fill(page, { Name: 'Long drive', Amount: '30' })
      return save(page, 'Add fee')
    },
    shows: totals('Long drive'),
    stored: linesOf('job_charges'),
    expected: ['Long drive'],
  }),
  own({
    name: 'a fee that is removed',
    // The fee is added straight in the database, so that the only write made from the page is its
    // removal.
    before: (owner, p_job) =>
      owner.rpc('job_charge_add', { p_job, p_name: 'Long drive', p_mode: 'fixed', p_value: 30 }).throwOnError(),
    open: async (page) => {
      await page.getByRole('button', { name: 'Remove Long drive' }).click()
      return save(page, 'Remove')
    },
    // With the fee of 30 gone, the total is back at the price of the one item.
    shows: (page) => totals('Total $400.00')(page),
    stored: linesOf('job_charges'),
    expected: [],
    log: ['Fee removed — Long drive'],
  }),
  own({
    name: 'a discount',
    open: async (page) => {
      await adjust(page, 'Discount')
      // The value is taken as a percentage, as the log line below shows: 10 means 10% off.
      await fill(page, { 'Name or reason': 'Loyalty', Value: '10' })
      return save(page, 'Apply')
    },
    shows: totals('Loyalty'),
    stored: linesOf('job_discounts'),
    expected: ['Loyalty'],
    log: ['Discount added — Loyalty (10% off)'],
  }),
  own({
    name: 'a code',
    open: async (page) => {
      await adjust(page, 'Coupon')
      // Typed in small letters on purpose of the lookup: the line and the log carry the code as
      // SPRING10, and 10% of 400 makes the $40.00.
      await fill(page, { Code: 'spring10' })
      return save(page, 'Apply')
    },
    shows: totals('SPRING10'),
    stored: linesOf('job_discounts'),
    expected: ['SPRING10'],
    log: ['Code SPRING10 applied — −$40.00'],
  }),
  own({
    name: 'cash',
    open: take('Cash', 'Record Payment'),
    shows: payments('$20.00'),
    stored: paid,
    expected: ['20 Cash'],
    log: ['Payment recorded — $20.00 via Cash'],
  }),
  own({
    name: 'a payment by gift card',
    open: take('Gift card', 'Pay with Gift Card'),
    shows: payments('$20.00'),
    stored: paid,
    expected: ['20 Gift card'],
    log: ['Payment recorded — $20.00 via Gift card'],
  }),
  own({
    name: 'store credit that pays',
    before: giveCredit,
    open: async (page) => {
      await adjust(page, 'Credit')
      // The dialog offers the whole credit of 30 by itself. Pressing before that amount is there
      // could use a different one.
      await expect(dialog(page).getByLabel('Amount to use')).toHaveValue('30.00')
      return save(page, 'Use credit')
    },
    shows: payments('$30.00'),
    stored: paid,
    expected: ['30 Credit'],
  }),
  own({
    name: 'store credit that comes back',
    // The credit has to exist before it can be applied. Returning it takes the payment away again,
    // so no payment is left and the balance is the full $400.00.
    before: async (owner, id) => {
      await giveCredit(owner, id)
      await owner.rpc('job_credit_apply', { p_job: id, p_amount: 30 }).throwOnError()
    },
    open: async (page) => page.getByRole('button', { name: 'Return to store credit' }),
    confirm: 'Return it',
    shows: payments(/Balance\s*\$400\.00/),
    stored: paid,
    expected: [],
  }),
  own({
    name: 'an overpayment that becomes credit',
    before: payCash(420),
    // 420 paid on 400 leaves 20 over. Moving it adds a payment of -20, and the two rows together
    // come to the job's price.
    open: async (page) => page.getByRole('button', { name: 'Move $20.00 overpayment to credit' }),
    confirm: 'Move to credit',
    shows: payments('−$20.00'),
    stored: paid,
    expected: ['420 Cash', '-20 Credit'],
  }),
  own({
    name: 'money that goes back to a card',
    before: (owner, id) => {
      // The charge is given in cents, so 5000 is stored as 50. The id doubles as the attempt's id,
      // which keeps the two ways apart.
      const charge = { action: 'charge', sourceId: 'cnon:card-nonce-ok', amount: 5000, attemptId: id }
      return payWith(owner, 'square-payment', id, charge)
    },
    place: openPayments,
    open: async (page, id) => {
      await refund(page, id)
      await fill(page, { 'Amount to Refund': '10', 'Reason (required)': 'A scratch' })
      return save(page, 'Confirm Refund')
    },
    // 50 paid less 10 returned leaves $40.00 in the list, a sum that is not there before the
    // refund.
    shows: (page) => page.locator(PAYMENTS).filter({ hasText: '$40.00' }),
    stored: paid,
    expected: ['50 Square', '-10 Square'],
    log: ['Refund — $10.00 to the card: A scratch'],
  }),
  own({
    name: 'money that goes back to a gift card',
    // Here the amount is in dollars, unlike the card charge above: 20 is stored as 20.
    before: (owner, id) => payWith(owner, 'gift-cards', id, { action: 'redeem_job', giftCardId: id, amount: 20 }),
    place: openPayments,
    // No amount is filled in; all 20 go back to the gift card, and the list shows $0.00 as paid.
    open: async (page, id) => {
      await refund(page, id)
      return save(page, 'Return to card')
    },
    shows: (page) => page.locator(PAYMENTS).filter({ hasText: /Paid\s*\$0\.00/ }),
    stored: paid,
    expected: ['20 Gift card', '-20 Gift card'],
    log: ['Refund — $20.00 returned to gift card'],
  }),
  own({
    name: 'an invoice that is marked as sent',
    // The job needs a draft to begin with, as the button only changes the state of an invoice.
    before: (owner, job_id) => owner.from('invoices').insert({ job_id, status: 'Draft' }).throwOnError(),
    open: async (page) => {
      await viewInvoice(page)
      return save(page, 'Mark as Sent')
    },
    shows: activity('Invoice marked as sent'),
    // Only invoices with a sending time are read, so a row whose status changed without it would
    // not count.
    stored: async (owner, id) =>
      (await owner.from('invoices').select('status').eq('job_id', id).not('sent_at', 'is', null)).data,
    expected: [{ status: 'Sent' }],
    log: ['Invoice marked as sent'],
  }),
  own({
    name: 'an invoice',
    // Its row is looked for first. Where that can't be read either, it may stand there without its mail.
    open: async (page, _id, before) => {
      // This kind has no shows, because it has to tell the cases apart itself. When settled, the
      // activity must name the sent invoice and no button is returned; otherwise it leads there
      // again.
      if (before === 'settled') {
        await expect(activity('Invoice sent')(page)).toBeVisible()
        return null
      }
      await viewInvoice(page)
      // This press only opens the dialog for sending. The button returned next has the same name
      // but sits in that dialog, and it is the one that sends.
      await save(page, 'Send Invoice').click()
      return page.getByRole('dialog', { name: 'Send Invoice' }).getByRole('button', { name: 'Send Invoice' })
    },
    // The job starts without an invoice, so one row with 400 means that exactly one was made.
    stored: async (owner, id) => (await owner.from('invoices').select('final_amount').eq('job_id', id)).data,
    expected: [{ final_amount: 400 }],
    log: [/Invoice sent — INV-[\d-]+ to /],
    messages: ['/pay/?token='],
  }),
  own({
    name: 'a receipt',
    before: payCash(100),
    // There is no shows here, so opening again leads to the button again. Sending a receipt leaves
    // the payments as they were, hence the single 100.
    open: async (page) => {
      await page.getByRole('button', { name: 'Resend Receipt' }).click()
      // The job's page has a button of this name, too.
      return page.getByRole('dialog', { name: 'Resend Receipt' }).getByRole('button', { name: 'Resend Receipt' })
    },
    stored: paid,
    expected: ['100 Cash'],
    log: ['Receipt resent — to '],
    messages: ['We received $100.00'],
  }),
]

const cards = (text: string) => (page: Page) => page.locator('#gc-list .row').filter({ hasText: text })

async function openGiftCards(page: Page, id: string): Promise<void> {
  await page.getByRole('button', { name: 'eGift Cards' }).click()
  await page.getByRole('searchbox', { name: 'Search gift cards' }).fill(nameOf(id))
}

/**
 * Works for cards and codes alike, as their menu buttons are both named after the thing they
 * belong to.
 */
async function choose(page: Page, of: string, action: string): Promise<void> {
  await page.getByRole('button', { name: `More actions for ${of}` }).click()
  await page.getByRole('menuitem', { name: action, exact: true }).click()
}

/**
 * Reads a customer's cards of one name. The name matters because newJob has already made a card
 * for the same customer: without it, the new card of 80 would come back along with the old one of
 * 60.
 */
const cardsOf =
  (nameFor = cardOf): Own['stored'] =>
  async (owner, customer_id) =>
    (
      await owner
        .from('gift_cards')
        .select('balance,void_reason')
        .match({ customer_id, name: nameFor(customer_id) })
    ).data

async function openDiscounts(page: Page, tab: string): Promise<void> {
  await page.getByRole('button', { name: 'Discounts', exact: true }).click()
  await page.getByRole('tab', { name: tab }).click()
}

/**
 * Codes are rows of the same table and are found by name too, the code itself being the name.
 */
const discountsNamed =
  (named: (way: Way) => string): WrittenKind['stored'] =>
  async (owner, way) =>
    (await owner.from('discounts').select('is_active').eq('name', named(way))).data

/**
 * The way "again" gives LOST-AGAIN.
 */
const codeOf = (way: Way) => `LOST-${way.toUpperCase()}`

export const CONSOLE_GIFTS: WrittenKind[] = [
  own({
    name: 'a gift card',
    place: openGiftCards,
    open: async (page, id) => {
      await page.locator('#gc-add').click()
      // Typing only searches; the customer is set by clicking the button with the name that comes
      // up.
      await dialog(page).getByLabel('Customer').fill(nameOf(id))
      await dialog(page)
        .getByRole('button', { name: nameOf(id) })
        .click()
      await fill(page, { Name: 'New card', Amount: '80' })
      return save(page, 'Create eGift Card')
    },
    shows: cards('New card'),
    stored: cardsOf(() => 'New card'),
    expected: [{ balance: 80, void_reason: null }],
  }),
  own({
    name: 'a gift card that is mailed',
    place: openGiftCards,
    // Mailing changes nothing on the card, so its 60 stay and the message is what tells that it
    // went out.
    open: async (page, id) => {
      await choose(page, cardOf(id), 'Send eGift Card')
      return save(page, 'Send')
    },
    stored: cardsOf(),
    expected: [{ balance: 60, void_reason: null }],
    messages: ['gift'],
  }),
  own({
    name: "a gift card's balance",
    place: openGiftCards,
    open: async (page, id) => {
      await choose(page, cardOf(id), 'Adjust balance')
      // The change is a difference and not the new balance: 60 less 5 gives the 55 expected.
      await fill(page, { Change: '-5', Reason: 'Wrong amount' })
      return save(page, 'Save change')
    },
    shows: cards('$55.00'),
    stored: cardsOf(),
    expected: [{ balance: 55, void_reason: null }],
  }),
  own({
    name: 'a gift card that becomes void',
    place: openGiftCards,
    // Voiding empties the card and keeps the reason, so both are read back.
    open: async (page, id) => {
      await choose(page, cardOf(id), 'Void')
      await fill(page, { Reason: 'Lost' })
      return save(page, 'Void card')
    },
    shows: cards('Void'),
    stored: cardsOf(),
    expected: [{ balance: 0, void_reason: 'Lost' }],
  }),
  {
    name: 'a discount',
    open: async (page, way) => {
      await openDiscounts(page, 'Discounts')
      await page.locator('#dc-new').click()
      await fill(page, { 'Name (customers see it)': `Lost ${way}`, Value: '10' })
      return save(page, 'Save')
    },
    stored: discountsNamed((way) => `Lost ${way}`),
    expected: [{ is_active: true }],
  },
  {
    name: 'a discount that is switched off',
    // Works on the discount that the entry before created for the same way. Once it is off, the
    // menu has no Deactivate and null is returned.
    open: async (page, way) => {
      await openDiscounts(page, 'Discounts')
      await page.getByRole('button', { name: `More actions for Lost ${way}` }).click()
      const off = page.getByRole('menuitem', { name: 'Deactivate' })
      return (await off.isVisible()) ? off : null
    },
    stored: discountsNamed((way) => `Lost ${way}`),
    expected: [{ is_active: false }],
  },
  {
    name: 'a code',
    open: async (page, way) => {
      await openDiscounts(page, 'Codes')
      await page.locator('#dc-new').click()
      await fill(page, { Code: codeOf(way), Value: '10' })
      return save(page, 'Save')
    },
    stored: discountsNamed(codeOf),
    expected: [{ is_active: true }],
  },
  {
    name: 'a code that is mailed',
    // Needs the code from the entry before, and has to come ahead of the one that deletes it.
    open: async (page, way) => {
      await openDiscounts(page, 'Codes')
      await choose(page, codeOf(way), 'Send by email')
      await fill(page, { Email: 'club@example.com' })
      return save(page, 'Send')
    },
    stored: async () => null,
    expected: null,
    messages: ['Here is your discount code'],
  },
  {
    name: 'a code that is deleted',
    open: async (page, way) => {
      await openDiscounts(page, 'Codes')
      const more = page.getByRole('button', { name: `More actions for ${codeOf(way)}` })
      // Without its menu button the code is gone from the list, so there is nothing left to
      // delete.
      if (!(await more.isVisible())) return null
      await more.click()
      return page.getByRole('menuitem', { name: 'Delete' })
    },
    confirm: 'Delete',
    stored: discountsNamed(codeOf),
    expected: [],
  },
]
