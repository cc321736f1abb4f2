/*
 * Lists what is done with estimates and online booking requests, for the test that loses an answer
 * and repeats the action. Most entries come from the builders `send` and `answerTo`, which fill in
 * the shared steps and let an entry replace any of them through `more`. The `prepare` functions
 * have put their estimates and requests in place before the page opens, each under a customer's
 * name that ends in the way. `open` and `stored` find them by that same name, so it has to be
 * spelled alike in all three.
 */
import type { Page } from '@playwright/test'
import { request } from '../booking-request.ts'
import { expect, typeInNext } from '../fixtures.ts'
import type { Way, WrittenKind } from './kind.ts'

/** Each kind and way has an estimate of its own, or a request, which its customer's name tells apart. */
const named = (name: string, way: Way) => `${name} ${way}`

/**
 * Builds a `prepare` that writes the estimate straight into the table, without the page. `more` is
 * spread last and so wins over the defaults: with `sentBefore` the estimate starts out as sent.
 */
const newOffer =
  (name: string, more: object = {}): NonNullable<WrittenKind['prepare']> =>
  async (owner, way) => {
    const items = [{ id: 'a', name: 'Hand wash', qty: 1, price: 90 }]
    const offer = { customer_name: named(name, way), customer_email: 'ann@example.com', items, price: 90 }
    await owner
      .from('proposals')
      .insert({ ...offer, ...more })
      .throwOnError()
  }

/**
 * The text is matched as a part of the card's text, without regard to case. A customer's name
 * contained in another one would find two cards, and the click on the card would then fail.
 */
async function inList(page: Page, name: string) {
  await page.getByRole('button', { name: 'Proposals', exact: true }).click()
  return page.getByRole('article').filter({ hasText: name })
}

async function openEstimate(page: Page, name: string) {
  await (await inList(page, name)).getByRole('button').click()
  return page.getByRole('dialog', { name: /^Estimate EST-/ })
}

/** The estimate's own columns, and how many there are of it. */
const stored =
  (name: string, columns: string): WrittenKind['stored'] =>
  async (owner, way) =>
    (await owner.from('proposals').select(columns).eq('customer_name', named(name, way)).throwOnError()).data

const send = (name: string, button: 'Send' | 'Resend', by: string, more: Partial<WrittenKind>): WrittenKind => ({
  name,
  // `before` is missing the first time, when the button must carry exactly the given label. The
  // second time it says whether the page left doubt: after `unsure` the estimate is opened again,
  // and one more press must still leave one message and one log line.
  open: async (page, way, before) => {
    // One that the page called sent would be sent once more on purpose.
    if (before === 'settled') return null
    const view = await openEstimate(page, named(name, way))
    // It has its link by then, and is offered as one to resend as soon as the page has read that.
    await view.getByRole('button', { name: before ? /^(Send|Resend)$/ : button, exact: true }).click()
    const sheet = page.getByRole('dialog', { name: /^Send EST-/ })
    await sheet.getByRole('radio', { name: by }).click()
    return sheet.locator('.es-save')
  },
  stored: stored(name, 'status'),
  expected: [{ status: 'Sent' }],
  ...more,
})

/**
 * Puts an estimate in the state in which the page offers to resend it.
 */
const sentBefore = { status: 'Sent', sent_at: '2026-01-02T12:00:00Z' }

const card = (page: Page, name: string) => page.getByRole('article', { name: `Request from ${name}` })

/**
 * The empty `expected` is only a starting value, which both uses replace with the booking they
 * should leave.
 */
const answerTo = (name: string, button: string, more: Partial<WrittenKind>): WrittenKind => ({
  name,
  // The request comes in through the booking function, as a customer's would, and not as a row
  // written directly. The two ways ask for different days, 8 and 9 May 2031.
  prepare: (_, way, local) =>
    local('booking', request(named(name, way), { service_date: way === 'again' ? '2031-05-08' : '2031-05-09' })),
  open: async (page, way) => {
    await page.getByRole('button', { name: 'Calendar', exact: true }).click()
    const waiting = card(page, named(name, way)).getByRole('button', { name: button, exact: true })
    // An answered request no longer offers the button, so the second opening gives null and
    // nothing is pressed twice.
    return (await waiting.isVisible()) ? waiting : null
  },
  // The job is read along with its booking: it is null after a dismissal, and after a conversion
  // it has its own status and lines.
  stored: async (owner, way) => {
    const columns = 'status,jobs(status,job_items(name))'
    return (await owner.from('bookings').select(columns).eq('full_name', named(name, way)).throwOnError()).data
  },
  expected: [],
  ...more,
})

export const CONSOLE_ESTIMATES: WrittenKind[] = [
  {
    name: 'a new estimate',
    open: async (page, way, before) => {
      const written = await inList(page, named('Newly written', way))
      // What is typed once more after the page called it saved is a second one.
      if (before === 'settled') await expect(written).toBeVisible()
      // Covers the case in which the page was unsure but the estimate did get stored. Only if it
      // is not in the list is everything typed again.
      if (await written.isVisible()) return null
      await page.getByRole('button', { name: 'Create new' }).click()
      await page.getByRole('menuitem', { name: 'Proposal' }).click()
      const editor = page.getByRole('dialog', { name: 'New Estimate' })
      await editor.getByLabel('Name', { exact: true }).fill(named('Newly written', way))
      await editor.getByRole('button', { name: 'Custom item' }).click()
      await typeInNext(page, 'Hand wash')
      await editor.getByLabel('Price').fill('90')
      return editor.getByRole('button', { name: 'Save draft' })
    },
    stored: stored('Newly written', 'price'),
    expected: [{ price: 90 }],
    log: [/^Estimate EST-\d+ created for Newly written \w+ \(\$90\.00\)$/],
  },
  {
    name: 'an edited estimate',
    prepare: newOffer('Edited'),
    open: async (page, way) => {
      const view = await openEstimate(page, named('Edited', way))
      // The new description in the view shows that the edit was stored. Saving again is then
      // pointless, and the log may hold just one line about it.
      if (await view.getByText('Two coats').isVisible()) return null
      await view.getByRole('button', { name: 'Edit' }).click()
      const editor = page.getByRole('dialog', { name: /^Edit EST-/ })
      await editor.getByLabel('Description').fill('Two coats')
      return editor.getByRole('button', { name: 'Save draft' })
    },
    stored: stored('Edited', 'items'),
    expected: [{ items: [expect.objectContaining({ description: 'Two coats' })] }],
    log: [/^Estimate EST-\d+ edited$/],
  },
  send('First mailed', 'Send', 'Email', {
    prepare: newOffer('First mailed'),
    log: [/^Estimate EST-\d+ sent to ann@example\.com$/],
    messages: ['EST-'],
  }),
  send('Mailed again', 'Resend', 'Email', {
    // Built when it runs and not beforehand, because the token takes in the way: `mailed-again` or
    // `mailed-anew`.
    prepare: (owner, way, local) =>
      newOffer('Mailed again', { ...sentBefore, public_token: `mailed-${way}` })(owner, way, local),
    log: [/^Estimate EST-\d+ sent to ann@example\.com$/],
    messages: ['EST-'],
  }),
  send('Copied', 'Send', 'Copy link', {
    prepare: newOffer('Copied'),
    log: [/^Estimate EST-\d+ link created \(copied to send by hand\)$/],
  }),
  answerTo('Booked', 'Convert to Job', {
    expected: [{ status: 'Converted', jobs: { status: 'Confirmed', job_items: [{ name: 'premium' }] } }],
    log: ['Job created from online booking', 'Original booking preserved — Booked'],
  }),
  answerTo('Dismissed', 'Dismiss', {
    confirm: 'Dismiss',
    expected: [{ status: 'Dismissed', jobs: null }],
    log: ['Online booking request from Dismissed'],
  }),
  // Last, because it opens the job.
  {
    name: 'an estimate that becomes a job',
    prepare: newOffer('Converted'),
    open: async (page, way) => {
      const view = await openEstimate(page, named('Converted', way))
      const button = view.getByRole('button', { name: 'Convert to Job' })
      // Waits until the view shows one of the two buttons. Asking for the first one straight away
      // could give null merely because nothing was drawn yet.
      await expect(button.or(view.getByRole('button', { name: /^Open Job/ }))).toBeVisible()
      return (await button.isVisible()) ? button : null
    },
    confirm: 'Convert',
    stored: stored('Converted', 'status,jobs(status,total,customers(full_name))'),
    // The customer's name shows that the job got a customer made from the estimate, and the total
    // of 90 is its one line, 1 at 90.
    expected: (way: Way) => [
      { status: 'Accepted', jobs: { status: 'Quote', total: 90, customers: { full_name: named('Converted', way) } } },
    ],
    log: [
      /^Job #\d+ .*— Job created from proposal EST-\d+$/,
      /^Proposal EST-\d+ for Converted \w+ converted to a job$/,
    ],
  },
]
