import type { Locator, Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { seedId } from '../../backend/seed/ids.ts'
import { openJob } from '../console.ts'
import { expect, restOf, signIn } from '../fixtures.ts'
import type { Way, WrittenKind } from './kind.ts'

/** The id of each way's own customer, job and gift card. */
const own = (way: Way) => seedId(90, way === 'again' ? 1 : 2)
/** The same for a job that was paid twice. */
const overpaid = (way: Way) => seedId(91, way === 'again' ? 1 : 2)

const WORN = 'Worn card'

async function prepare(owner: SupabaseClient, way: Way): Promise<void> {
  const id = own(way)
  const customer = { id, full_name: `Ada ${way}`, email: `${way}@example.com` }
  await owner.from('customers').insert(customer).throwOnError()
  for (const [job, unit_price] of [
    [id, 400],
    [overpaid(way), 100],
  ] as const) {
    const row = { id: job, customer_id: id, package: 'Full Detail', status: 'Confirmed', source: 'import' }
    await owner.from('jobs').insert(row).throwOnError()
    const p_items = [{ kind: 'service', name: 'Full Detail', qty: 1, unit_price }]
    await owner.rpc('job_save_items', { p_job: job, p_items }).throwOnError()
  }
  const twice = { job_id: overpaid(way), amount: 200, payment_method: 'Cash' }
  await owner.from('payments').insert(twice).throwOnError()
  const { data } = await owner.from('jobs').select('job_number').eq('id', id).single().throwOnError()
  const jobId = String(data.job_number).padStart(3, '0')
  const body = { action: 'charge', businessId: 'demo', sourceId: 'cnon:card-nonce-ok', amount: 5000, jobId }
  const { error } = await owner.functions.invoke('square-payment', { body: { ...body, attemptId: id } })
  if (error) throw error
  await owner.from('invoices').insert({ job_id: id, status: 'Draft', final_amount: 350 }).throwOnError()
  const card = { customer_id: id, name: WORN, initial_amount: 60 }
  await owner
    .from('gift_cards')
    .insert({ ...card, id })
    .throwOnError()
  await owner.rpc('customer_credit_add', { p_customer: id, p_amount: 30, p_reason: 'Rain' }).throwOnError()
}

/** What a page asks while it loads is no press of anybody. */
export async function openConsole(page: Page): Promise<void> {
  const rested = restOf(page)
  await signIn(page, 'owner')
  await rested()
}

const dialog = (page: Page) => page.getByRole('dialog').last()

async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [label, text] of Object.entries(fields)) await dialog(page).getByLabel(label, { exact: true }).fill(text)
}

async function onJob(page: Page, way: Way, jobOf = own): Promise<void> {
  // The page that was closed a moment ago may still be leaving the address.
  await expect(async () => {
    await openJob(page, jobOf(way))
    await expect(page.getByRole('region', { name: 'Line items' })).toBeVisible({ timeout: 2_000 })
  }).toPass()
}

interface Move extends Omit<WrittenKind, 'open'> {
  /** Leads to the button. */
  open: (page: Page, way: Way) => Promise<Locator>
  /** Where it is done. */
  place?: (page: Page, way: Way) => Promise<unknown>
  /** What the page shows there afterwards. */
  shows: (page: Page) => Locator
}

/** Money goes on by itself, also when its dialog was closed: whoever comes back finds it done. */
function move({ open, place = onJob, shows, ...kind }: Move): WrittenKind {
  const begun = new Set<Way>()
  return {
    ...kind,
    open: async (page, way) => {
      await place(page, way)
      if (begun.has(way)) {
        await expect(shows(page)).toBeVisible()
        return null
      }
      begun.add(way)
      const button = await open(page, way)
      // A dialog waits until it is known how the kind before this one ended.
      await expect(button).toBeEnabled()
      return button
    },
  }
}

const totals = (text: string) => (page: Page) =>
  page.getByRole('region', { name: 'Line items' }).locator('.totals').filter({ hasText: text })

const adjust = async (page: Page, item: string) => {
  await page.getByRole('button', { name: 'Apply adjustment' }).click()
  await page.getByRole('menuitem', { name: item, exact: true }).click()
}

const save = (page: Page, name: string) => dialog(page).getByRole('button', { name, exact: true })

const linesOf = (table: string) => async (owner: SupabaseClient, way: Way) =>
  (await owner.from(table).select('name').eq('job_id', own(way)).order('name').throwOnError()).data.map(
    ({ name }) => name,
  )

const paidBy =
  (payment_method: string, jobOf = own): WrittenKind['stored'] =>
  async (owner, way) => {
    const payments = owner
      .from('payments')
      .select('amount')
      .match({ job_id: jobOf(way), payment_method })
    return (await payments.order('created_at').throwOnError()).data.map(({ amount }) => amount)
  }

const take = (method: string, button: string, amount: string) => async (page: Page) => {
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await dialog(page).getByRole('radio', { name: method, exact: true }).click()
  await dialog(page).getByRole('radio', { name: 'Custom amount' }).click()
  await fill(page, { Amount: amount })
  if (method === 'Gift card') await expect(dialog(page).getByLabel('Gift card', { exact: true })).toHaveText(/Worn/)
  return save(page, button)
}

const payments = (page: Page) => page.getByRole('region', { name: 'Payments' })

async function openPayments(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Payments', exact: true }).first().click()
  await page.getByRole('searchbox', { name: 'Search payments' }).fill('Ada')
}

async function refund(page: Page): Promise<void> {
  const job = page.locator('#payments-list').getByRole('article').filter({ hasText: 'Square' })
  if (!(await job.getByRole('button', { name: 'Refund' }).isVisible())) await job.getByRole('button').first().click()
  await job.getByRole('button', { name: 'Refund' }).click()
  await expect(dialog(page)).toContainText('Original Payment')
}

export const CONSOLE_MONEY: WrittenKind[] = [
  move({
    name: 'a fee',
    prepare,
    open: async (page) => {
      await adjust(page, 'Fee')
      await fill(page, { Name: 'Long drive', Amount: '30' })
      return save(page, 'Add fee')
    },
    shows: totals('Long drive'),
    stored: linesOf('job_charges'),
    expected: ['Long drive'],
  }),
  move({
    name: 'a discount',
    open: async (page) => {
      await adjust(page, 'Discount')
      await fill(page, { 'Name or reason': 'Loyalty', Value: '10' })
      return save(page, 'Apply')
    },
    shows: totals('Loyalty'),
    stored: linesOf('job_discounts'),
    expected: ['Loyalty'],
    log: ['Discount added — Loyalty (10% off)'],
  }),
  move({
    name: 'a code',
    open: async (page) => {
      await adjust(page, 'Coupon')
      await fill(page, { Code: 'spring10' })
      return save(page, 'Apply')
    },
    shows: totals('SPRING10'),
    stored: linesOf('job_discounts'),
    expected: ['Loyalty', 'SPRING10'],
    log: ['Code SPRING10 applied — −$'],
  }),
  move({
    name: 'a fee that is removed',
    open: async (page) => {
      await page.getByRole('button', { name: 'Remove Long drive' }).click()
      return save(page, 'Remove')
    },
    shows: (page) =>
      page.getByRole('region', { name: 'Line items' }).locator('.totals').filter({ hasNotText: 'Long drive' }),
    stored: linesOf('job_charges'),
    expected: [],
    log: ['Fee removed — Long drive'],
  }),
  move({
    name: 'cash',
    open: take('Cash', 'Record Payment', '100'),
    shows: (page) => payments(page).filter({ hasText: '$100.00' }),
    stored: paidBy('Cash'),
    expected: [100],
    log: ['Payment recorded — $100.00 via Cash'],
  }),
  move({
    name: 'a payment by gift card',
    open: take('Gift card', 'Pay with Gift Card', '20'),
    shows: (page) => payments(page).filter({ hasText: '$20.00' }),
    stored: paidBy('Gift card'),
    expected: [20],
    log: ['Payment recorded — $20.00 via Gift card'],
  }),
  move({
    name: 'money that goes back to a gift card',
    place: openPayments,
    open: async (page) => {
      await refund(page)
      return save(page, 'Return to card').and(page.locator(':not([aria-busy="true"])'))
    },
    shows: (page) => page.locator('#payments-list').getByRole('article').first(),
    stored: paidBy('Gift card'),
    expected: [20, -20],
    log: ['Refund — $20.00 returned to gift card'],
  }),
  move({
    name: 'store credit that pays',
    open: async (page) => {
      await adjust(page, 'Credit')
      await expect(dialog(page).getByLabel('Amount to use')).toHaveValue('30.00')
      return save(page, 'Use credit')
    },
    shows: (page) => payments(page).filter({ hasText: '$30.00' }),
    stored: paidBy('Credit'),
    expected: [30],
  }),
  move({
    name: 'store credit that comes back',
    open: async (page) => page.getByRole('button', { name: 'Return to store credit' }),
    confirm: 'Return it',
    shows: (page) => payments(page).filter({ hasNotText: '$30.00' }),
    stored: paidBy('Credit'),
    expected: [],
  }),
  move({
    name: 'an overpayment that becomes credit',
    place: (page, way) => onJob(page, way, overpaid),
    open: async (page) => page.getByRole('button', { name: 'Move $100.00 overpayment to credit' }),
    confirm: 'Move to credit',
    shows: (page) => payments(page).filter({ hasText: 'credit' }),
    stored: paidBy('Credit', overpaid),
    expected: [-100],
  }),
  move({
    name: 'money that goes back to a card',
    place: openPayments,
    open: async (page) => {
      await refund(page)
      await fill(page, { 'Amount to Refund': '10', 'Reason (required)': 'A scratch' })
      return save(page, 'Confirm Refund')
    },
    shows: (page) => page.locator('#payments-list').getByRole('article').first(),
    stored: paidBy('Square'),
    expected: [50, -10],
    log: ['Refund — $10.00 to the card: A scratch'],
  }),
  {
    name: 'an invoice that is marked as sent',
    open: async (page, way) => {
      await onJob(page, way)
      await payments(page).getByRole('button', { name: 'View Invoice' }).click()
      return (await dialog(page)
        .getByText(/^Sent on /)
        .isVisible())
        ? null
        : save(page, 'Mark as Sent')
    },
    stored: async (owner, way) =>
      (await owner.from('invoices').select('status').eq('job_id', own(way)).not('sent_at', 'is', null)).data,
    expected: [{ status: 'Sent' }],
    log: ['Invoice marked as sent'],
  },
  {
    name: 'an invoice',
    open: async (page, way) => {
      await onJob(page, way)
      await payments(page).getByRole('button', { name: 'View Invoice' }).click()
      await save(page, 'Send Invoice').click()
      return page.getByRole('dialog', { name: 'Send Invoice' }).getByRole('button', { name: 'Send Invoice' })
    },
    stored: async (owner, way) =>
      (await owner.from('invoices').select('id').eq('job_id', own(way)).not('public_token', 'is', null)).data?.length,
    expected: 1,
    log: [/Invoice sent — INV-[\d-]+ to \w+@example.com/],
    messages: ['/pay/?token='],
  },
  {
    name: 'a receipt',
    open: async (page, way) => {
      await onJob(page, way)
      await payments(page).getByRole('button', { name: 'Resend Receipt' }).click()
      await dialog(page).getByRole('button', { name: 'Cash — $100.00' }).click()
      return save(page, 'Resend Receipt')
    },
    stored: async () => null,
    expected: null,
    log: ['Receipt resent — to '],
    messages: ['We received $100.00'],
  },
]

const cardNamed = (page: Page, name: string) => page.locator('#gc-list').getByRole('group', { name, exact: true })

async function openGiftCards(page: Page, way: Way): Promise<void> {
  await page.getByRole('button', { name: 'eGift Cards' }).click()
  await page.getByRole('searchbox', { name: 'Search gift cards' }).fill(`Ada ${way}`)
}

async function choose(page: Page, of: string, action: string): Promise<void> {
  await page.getByRole('button', { name: `More actions for ${of}` }).click()
  await page.getByRole('menuitem', { name: action, exact: true }).click()
}

const cardsOf =
  (column: string): WrittenKind['stored'] =>
  async (owner, way) =>
    (await owner.from('gift_cards').select(column).eq('customer_id', own(way)).eq('name', WORN)).data

async function openDiscounts(page: Page, tab: string): Promise<void> {
  await page.getByRole('button', { name: 'Discounts', exact: true }).click()
  await page.getByRole('tab', { name: tab }).click()
}

const discountsNamed =
  (nameOf: (way: Way) => string): WrittenKind['stored'] =>
  async (owner, way) =>
    (await owner.from('discounts').select('is_active').eq('name', nameOf(way))).data

const codeOf = (way: Way) => `LOST-${way.toUpperCase()}`

export const CONSOLE_GIFTS: WrittenKind[] = [
  move({
    name: 'a gift card',
    prepare,
    place: openGiftCards,
    open: async (page, way) => {
      await page.locator('#gc-add').click()
      await dialog(page).getByLabel('Customer').fill(`Ada ${way}`)
      await dialog(page)
        .getByRole('button', { name: new RegExp(`Ada ${way}`) })
        .click()
      await fill(page, { Name: 'New card', Amount: '80' })
      return save(page, 'Create eGift Card')
    },
    shows: (page) => cardNamed(page, 'New card'),
    stored: async (owner, way) =>
      (await owner.from('gift_cards').select('balance').eq('customer_id', own(way)).eq('name', 'New card')).data,
    expected: [{ balance: 80 }],
  }),
  {
    name: 'a gift card that is mailed',
    open: async (page, way) => {
      await openGiftCards(page, way)
      await choose(page, WORN, 'Send eGift Card')
      return save(page, 'Send')
    },
    stored: async () => null,
    expected: null,
    messages: ['gift'],
  },
  move({
    name: "a gift card's balance",
    place: openGiftCards,
    open: async (page) => {
      await choose(page, WORN, 'Adjust balance')
      await fill(page, { Change: '-5', Reason: 'Wrong amount' })
      return save(page, 'Save change')
    },
    shows: (page) => cardNamed(page, WORN).filter({ hasText: '$55.00' }),
    stored: cardsOf('balance'),
    expected: [{ balance: 55 }],
  }),
  move({
    name: 'a gift card that becomes void',
    place: openGiftCards,
    open: async (page) => {
      await choose(page, WORN, 'Void')
      await fill(page, { Reason: 'Lost' })
      return save(page, 'Void card')
    },
    shows: (page) => cardNamed(page, WORN).filter({ hasText: 'Void' }),
    stored: cardsOf('void_reason'),
    expected: [{ void_reason: 'Lost' }],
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
      if (!(await more.isVisible())) return null
      await more.click()
      return page.getByRole('menuitem', { name: 'Delete' })
    },
    confirm: 'Delete',
    stored: discountsNamed(codeOf),
    expected: [],
  },
]
