/*
 * Runs the functions that send texts, campaigns and mails against one seeded test desk, asking as
 * different roles and then reading what reached app.outbox. A refusal comes back from desk.ask as
 * a string of status and message, an answer as an object, which is why expectations switch between
 * patterns and objects. All tests share one database and run in order, and what they write outside
 * the outbox stays for the next ones. A test that changes settings or customers therefore often
 * puts them back itself.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { type CalledJob, jobName, nameForCustomer } from '../../src/shared/rules/jobs/job-words.ts'
import {
  CODE,
  CONTACT,
  CUSTOMER,
  EMPLOYEE,
  ESTIMATE,
  GIFT_CARD,
  INVOICE,
  JOB,
  SERVICE,
  SHOP,
  TOKEN,
} from '../seed/ids.ts'
import type { ServerFunction } from './call.ts'
import discounts from './discounts.ts'
import giftCards from './gift-cards.ts'
import inspectionReport from './inspection-report.ts'
import { TestDesk } from './lib/test-desk.ts'
import sendCampaign, { goOnWithCampaigns } from './send-campaign.ts'
import sendEmail from './send-email.ts'
import sendSms from './send-sms.ts'

let desk: TestDesk
beforeAll(async () => {
  desk = await TestDesk.open('demo')
})
afterAll(() => desk.close())
// The outbox alone is emptied. Messages, campaigns, payments and drives of earlier tests remain,
// so later tests look for a row by a value of its own, such as 20 minutes or '35% off'.
beforeEach(() => desk.rows('delete from app.outbox'))

/**
 * Sorted by time of creation, so that tests can take the mails and texts apart by position, in the
 * order they went out.
 */
const outbox = () => desk.rows<{ to_address: string; body: string }>('select * from app.outbox order by created_at')
/**
 * Builds the request for mails as well: letter below wraps it, and sendEmail takes the same shape
 * of action, business and data.
 */
const sms = (action: string, data: Record<string, unknown>) => ({ action, businessId: 'demo', data })

describe('texts', () => {
  // The extra fields are spread last, so a test can replace the default body as well as add
  // fields.
  const reply = (customerId: string, more = {}) => sms('manual_reply', { customerId, body: 'See you soon', ...more })

  it('go to the customer and stand in the conversation', async () => {
    expect(await desk.ask(sendSms, 'manager', reply(CUSTOMER.nora))).toEqual({ sent: true })
    expect(await outbox()).toMatchObject([{ to_address: '+17325550121', body: 'See you soon' }])
    const [kept] = await desk.rows('select * from sms_messages order by created_at desc limit 1')
    expect(kept).toMatchObject({ status: 'sent', sent_by: EMPLOYEE.manager, customer_id: CUSTOMER.nora })
  })

  // A skip is an ordinary answer with its reason, so the caller can tell a customer who may not be
  // texted from a mistake in the request. A body of one space is such a mistake and gets a 400.
  it('do not go to people who replied STOP or are blocked, which is no error', async () => {
    expect(await desk.ask(sendSms, 'manager', reply(CUSTOMER.dale))).toEqual({ skipped: 'opted_out' })
    expect(await desk.ask(sendSms, 'manager', reply(CUSTOMER.terry))).toEqual({ skipped: 'blocked' })
    expect(await desk.ask(sendSms, 'manager', reply(CUSTOMER.hannah, { body: ' ' }))).toMatch(/^400 Write/)
    expect(await outbox()).toEqual([])
  })

  // Eleven requests go out one after the other. The slice from index 9 keeps the tenth, which
  // still goes through, and the eleventh, which is skipped without an error.
  it('stop after ten to one number within minutes', async () => {
    const answers = []
    for (let n = 0; n < 11; n++) answers.push(await desk.ask(sendSms, 'manager', reply(CUSTOMER.owen)))
    expect(answers.slice(9)).toEqual([{ sent: true }, { skipped: 'rate_limited' }])
  })

  // The second number is a valid one but Nora's, so the refusal is about whom it belongs to and
  // not about its form. The photo lies in the owner's folder while the manager sends, which is
  // refused as well.
  it('reach only numbers of the customer, with photos of the sender', async () => {
    const bayline = (more: object) => desk.ask(sendSms, 'manager', reply(CUSTOMER.bayline, more))
    expect(await bayline({ toPhone: '732-555-0142' })).toEqual({ sent: true })
    expect(await bayline({ toPhone: '+17325550121' })).toBe('400 This number does not belong to the customer.')
    expect(await bayline({ mediaPath: `demo/sms/${EMPLOYEE.owner}/a.jpg` })).toMatch(/^400 This photo/)
  })

  // The number is tried in each place it can come from: the customer's row, toPhone in the
  // request, the customer of a job and the recipients of a campaign. Consent is switched on along
  // with the number, so that the campaign skips Nora for her phone and not for lack of consent.
  it('never take the number of another country for one here', async () => {
    const omw = sms('on_my_way', { jobId: JOB.todayConfirmed, etaMinutes: 5 })
    const phoneOf = (phone: string) =>
      desk.rows('update customers set phone = $2, sms_marketing_opt_in = true where id = $1', [CUSTOMER.nora, phone])
    await phoneOf('+47 91 23 45 67')
    const texts = [reply(CUSTOMER.nora), reply(CUSTOMER.nora, { toPhone: '+47 91 23 45 67' }), omw]
    for (const text of texts) expect(await desk.ask(sendSms, 'owner', text)).toEqual({ skipped: 'no phone' })
    const offer = sms('send', { category: 'promotional', body: 'Hei', customerIds: [CUSTOMER.nora] })
    expect(await desk.ask(sendCampaign, 'owner', offer)).toEqual({ sent: 0, skipped: 1, failed: 0 })
    expect(await outbox()).toEqual([])
    await phoneOf('(732) 555-0121')
    // Nora has to be without consent again: the campaign '10% off' further down names her among
    // three customers and expects a single text.
    await desk.rows('update customers set sms_marketing_opt_in = false where id = $1', [CUSTOMER.nora])
  })

  // The owner of harbor asks in the name of their own business about a customer of demo, hence a
  // 404 and not a 403. The tech may text about JOB.todayConfirmed in other tests but not about
  // JOB.todayShop, so the right depends on the job as well as on the role.
  it('are for those who may write them, about their own business', async () => {
    expect(await desk.ask(sendSms, 'tech', reply(CUSTOMER.nora))).toBe('403 You may not do this.')
    const harbor = { ...reply(CUSTOMER.nora), businessId: 'harbor' }
    expect(await desk.ask(sendSms, 'harborOwner', harbor)).toBe('404 Not found.')
    expect(await desk.ask(sendSms, 'manager', sms('test', { to: '7325550111' }))).toBe('403 You may not do this.')
    const omw = sms('on_my_way', { jobId: JOB.todayShop, etaMinutes: 5 })
    expect(await desk.ask(sendSms, 'tech', omw)).toBe('403 You may not do this.')
  })

  // The preview returns the words without sending, and 75 minutes read as "1 h 15 min". After that
  // the order matters: the failed text must leave no drive behind before the successful ones
  // record theirs.
  it('say "on my way" and record the drive once it went out', async () => {
    const omw = (more: object) => sms('on_my_way', { jobId: JOB.todayConfirmed, etaMinutes: 75, ...more })
    const legs = () =>
      desk.rows('select employee_id, minutes, miles::float, to_text from drive_legs where day = app.today($1)', [
        'demo',
      ])
    const body =
      "Hi Nora, this is Demo Detailing Co. We're on our way to 48 Juniper Court, Port Ellery, NJ 08799. Arriving in about 1 h 15 min."
    expect(await desk.ask(sendSms, 'tech', omw({ preview: true }))).toEqual({ body })
    // The failure holds for one sending. The next request goes through without the switch being
    // set back, and other tests here count on that too.
    desk.switches.set({ sms: 'fail' })
    expect(await desk.ask(sendSms, 'tech', omw({ miles: 12.3 }))).toMatch(/^502 /)
    expect(await legs()).toEqual([])
    // Who texts again on the way still drives once.
    for (const miles of [13.1, 12.3, null]) {
      expect(await desk.ask(sendSms, 'tech', omw({ miles }))).toEqual({ sent: true })
    }
    // Three texts leave one row. 13.1 miles is replaced by 12.3, and the last text, which has no
    // miles, does not wipe out the 12.3.
    expect(await legs()).toEqual([
      { employee_id: EMPLOYEE.tech, minutes: 75, miles: 12.3, to_text: '48 Juniper Court, Port Ellery, NJ 08799' },
    ])
  })

  // The business's own template under the key 'omw' takes the place of the usual words. It says
  // "{date} at {time}", yet a job without a time must read "May 4 all day", so the "at" has to go
  // together with the time. Further services on the job are counted as "+2 more".
  it("name the job, its service and its day as the business's screens do", async () => {
    const body = '{job_number}, {service}, {date} at {time}'
    const prefs = { templates: [{ key: 'omw', name: 'On my way', body }] }
    await desk.rows(`update business_settings set job_prefs = $1 where business_id = 'demo'`, [JSON.stringify(prefs)])
    const plan = (time: string | null) =>
      desk.rows(`update jobs set service_date = '2031-05-04', service_time = $2 where id = $1`, [
        JOB.todayConfirmed,
        time,
      ])
    const preview = sms('on_my_way', { jobId: JOB.todayConfirmed, preview: true })
    for (const [time, told] of [
      [null, 'all day'],
      ['8:00 AM', 'at 8:00 AM'],
    ] as const) {
      await plan(time)
      expect(await desk.ask(sendSms, 'tech', preview)).toEqual({
        body: expect.stringMatching(new RegExp(`^#0\\d\\d, Premium Detail \\+2 more, May 4 ${told}$`)),
      })
    }
    // The template is taken back, else later "on my way" texts would use it. The job itself keeps
    // the date and the time planned last.
    await desk.rows(`update business_settings set job_prefs = null where business_id = 'demo'`)
  })

  // An id is used up by a success, not by a failure: after the 502 the same id still sends. Of
  // three requests at once, one sends and the others get the same answer, so a caller can't tell a
  // repeat from the first.
  it('with an id go out once, also when asked for twice at once', async () => {
    const omw = { id: randomUUID(), ...sms('on_my_way', { jobId: JOB.todayConfirmed, etaMinutes: 20 }) }
    const legs = () => desk.rows('select from drive_legs where job_id = $1 and minutes = 20', [JOB.todayConfirmed])
    desk.switches.set({ sms: 'fail' })
    expect(await desk.ask(sendSms, 'tech', omw)).toMatch(/^502 /)
    expect(await Promise.all([1, 2, 3].map(() => desk.ask(sendSms, 'tech', omw)))).toEqual(
      Array(3).fill({ sent: true }),
    )
    // The drive goes on, so that a person who tries again sends other minutes.
    const later = { ...omw, data: { ...omw.data, etaMinutes: 18 } }
    expect(await desk.ask(sendSms, 'tech', later)).toEqual({ sent: true })
    // Still one text and one drive of 20 minutes. For "on my way" the id alone decides, so the
    // repeat with 18 minutes neither sends nor changes the drive recorded.
    expect(await outbox()).toHaveLength(1)
    expect(await legs()).toHaveLength(1)

    const id = randomUUID()
    const words = ['See you at 5', 'See you at 5', 'See you at 6']
    // For a written reply the words count along with the id. The second "See you at 5" is taken
    // for a repeat, while "See you at 6" goes out under the same id. The slice below drops the "on
    // my way" text that is still in the outbox.
    for (const body of words) await desk.ask(sendSms, 'manager', { id, ...reply(CUSTOMER.nora, { body }) })
    expect((await outbox()).slice(1).map((sent) => sent.body)).toEqual(['See you at 5', 'See you at 6'])
  })

  // The job names one contact as its own and another to be notified, yet a single text goes out,
  // since one of the two gets no texts. An arrival time of null does not stop it.
  it('of a company go to its contacts, but not to those without texts', async () => {
    await desk.rows('update jobs set contact_id = $2, notify_contact_ids = $3 where id = $1', [
      JOB.todayCompany,
      CONTACT.dispatch,
      [CONTACT.accounts],
    ])
    await desk.ask(sendSms, 'tech', sms('on_my_way', { jobId: JOB.todayCompany, etaMinutes: null }))
    expect((await outbox()).map((sent) => sent.to_address)).toEqual(['+17325550142'])
  })

  // The links are checked twice, first without a website of the business and then with one. With
  // it the payment link moves to that website, while the estimate link keeps the address it had.
  it('carry the links of invoices and estimates', async () => {
    const setSite = (site: string | null) =>
      desk.rows(`update business_settings set link_domain = $1 where business_id = 'demo'`, [site])
    await desk.ask(sendSms, 'manager', sms('invoice_link', { invoiceId: INVOICE.pastDue }))
    await desk.ask(sendSms, 'manager', sms('estimate_link', { proposalId: ESTIMATE.sent }))
    const [invoice, estimate] = await outbox()
    expect(invoice?.body).toMatch(
      new RegExp(`\\$283\\.99 .*http://tovrena\\.test/pay/\\?token=${TOKEN.invoicePastDue}`),
    )
    const own = `http://tovrena.test/estimate/?token=${TOKEN.estimateSent}`
    expect(estimate?.body).toContain(own)
    // The business's own website forwards payments alone.
    await setSite('https://shine.example')
    await desk.ask(sendSms, 'manager', sms('invoice_link', { invoiceId: INVOICE.pastDue }))
    await desk.ask(sendSms, 'manager', sms('estimate_link', { proposalId: ESTIMATE.sent }))
    const bodies = (await outbox()).map(({ body }) => body)
    expect(bodies.some((body) => body.includes(`https://shine.example/pay/?token=${TOKEN.invoicePastDue}`))).toBe(true)
    // The outbox still holds the first pair of texts here. Comparing two counts says that each
    // text about an estimate carries the unchanged link, without fixing how many such texts there
    // are.
    expect(bodies.filter((body) => body.includes(own))).toHaveLength(
      bodies.filter((body) => /estimate/.test(body)).length,
    )
    // Without this, payment links in the tests below would point to the website set here.
    await setSite(null)
  })
})

describe('campaigns', () => {
  const { priya, dale, nora, victor, leo } = CUSTOMER
  const campaign = (body: string, customerIds: string[]) => sms('send', { category: 'promotional', body, customerIds })
  // The last four digits are enough to tell the recipients apart: 0126 is Priya, 0130 Leo and 0132
  // Victor.
  const texted = async () => (await outbox()).map(({ to_address }) => to_address.slice(-4))
  const agree = (ids: string[], agreed = true) =>
    desk.rows('update customers set sms_marketing_opt_in = $2 where id = any ($1)', [ids, agreed])

  // Victor and Leo need consent for the promotional campaigns below. Priya gets texts without
  // being listed here, and Dale is given consent later, by the test about STOP.
  beforeAll(() => agree([victor, leo]))

  // Three customers are asked for, but sent and skipped add up to two, so the counts need not
  // cover everybody named. The text that goes out has the sentence about STOP added to the words
  // the owner wrote.
  it('reach who agreed and did not reply STOP', async () => {
    const offer = campaign('10% off', [priya, dale, nora])
    expect(await desk.ask(sendCampaign, 'tech', offer)).toBe('403 You may not do this.')
    expect(await desk.ask(sendCampaign, 'owner', offer)).toEqual({ sent: 1, skipped: 1, failed: 0 })
    expect(await outbox()).toMatchObject([{ to_address: '+17325550126', body: '10% off Reply STOP to opt out.' }])
  })

  // Two requests share an id, as when an answer got lost, and both get the counts of the one
  // campaign. The manager's request has the same words and recipients under another id and is told
  // that it is a duplicate. Asking once more afterwards repeats the counts and sends nothing.
  it('go out once, though the answer got lost or two people press at the same time', async () => {
    const first = { id: randomUUID(), ...campaign('20% off', [priya, leo]) }
    const counts = { sent: 2, skipped: 0, failed: 0 }
    const answers = await Promise.all([
      desk.ask(sendCampaign, 'owner', first),
      desk.ask(sendCampaign, 'owner', first),
      desk.ask(sendCampaign, 'manager', { ...first, id: randomUUID() }),
    ])
    expect(answers).toEqual([counts, counts, { duplicate: true }])
    expect(await desk.ask(sendCampaign, 'owner', first)).toEqual(counts)
    expect(await texted()).toEqual(['0130', '0126'])
  })

  // The first campaign fails for Leo and reaches Priya. The second names both and Victor: Priya is
  // skipped because she has the text, Leo and Victor get it, which makes two sent and one skipped.
  // A failed text must therefore not count as received.
  it('go to those of a larger group who did not get the text yet, a failed one included', async () => {
    desk.switches.set({ sms: 'fail' })
    expect(await desk.ask(sendCampaign, 'owner', campaign('30% off', [priya, leo]))).toMatchObject({ failed: 1 })
    const all = campaign('30% off', [priya, leo, victor])
    expect(await desk.ask(sendCampaign, 'owner', all)).toEqual({ sent: 2, skipped: 1, failed: 0 })
    expect(await texted()).toEqual(['0126', '0130', '0132'])
  })

  // Dale has consent from here on but replied STOP, so he is skipped both times. Someone who can't
  // be texted must not count as still waiting for the text, else the second request would not be
  // recognized as a duplicate.
  it('say that a text went out already, also when somebody among the recipients replied STOP', async () => {
    await agree([dale])
    const offer = campaign('35% off', [priya, dale])
    expect(await desk.ask(sendCampaign, 'owner', offer)).toEqual({ sent: 1, skipped: 1, failed: 0 })
    expect(await desk.ask(sendCampaign, 'owner', offer)).toEqual({ duplicate: true })
    expect(await texted()).toEqual(['0126'])
  })

  it('that a crash cut off go on with those who did not get them, unless it became late', async () => {
    // Writes a campaign as a crash leaves it: three phones to reach, none counted as sent, begun
    // as long ago as the interval says.
    const cutOff = (body: string, begun: string) =>
      desk.rows(
        `insert into sms_campaigns (business_id, category, body, recipient_count, sent_count, phones, created_at)
          values ('demo', 'informational', $1, 3, 0, '{+17325550126,+17325550130,+17325550132}', now() - $2::interval)`,
        [body, begun],
      )
    await cutOff('Closed on Monday', '1 minute')
    await cutOff('Closed on Friday', '3 hours')
    // Both campaigns had got as far as the first phone. Its message is merely 'queued', yet it
    // counts as received and is not texted again.
    await desk.rows(`insert into sms_messages (business_id, phone, direction, body, status, action)
      select 'demo', '+17325550126', 'outbound', body, 'queued', 'campaign' from sms_campaigns where body like 'Closed%'`)
    await goOnWithCampaigns(desk.call('anon', {}))
    expect(await texted()).toEqual(['0130', '0132'])
    // The campaign begun a minute ago goes on to the other two phones and ends with three sent.
    // The one begun three hours ago is closed with the one it had, and nobody gets a text that
    // late.
    expect(
      await desk.rows(`select body, status, sent_count from sms_campaigns where body like 'Closed%' order by body`),
    ).toEqual([
      { body: 'Closed on Friday', status: 'done', sent_count: 1 },
      { body: 'Closed on Monday', status: 'done', sent_count: 3 },
    ])
    const again = sms('send', {
      category: 'informational',
      body: 'Closed on Friday',
      customerIds: [priya, leo, victor],
    })
    // Closing the late campaign does not block its words for good. The owner can send them again,
    // and they go to the two who never got them.
    expect(await desk.ask(sendCampaign, 'owner', again)).toEqual({ sent: 2, skipped: 1, failed: 0 })
  })

  it('leave out whoever takes the consent back while they are on their way', async () => {
    // generate_series(50, 90) includes both ends, which makes 41 customers with the phones
    // 7325550150 to 7325550190. A group of this size is answered with queued and worked off
    // afterwards, unlike the small ones above that get their counts at once.
    const many = await desk.rows<{ id: string }>(
      `insert into customers (business_id, full_name, phone, sms_marketing_opt_in)
      select 'demo', 'Fan ' || n, '73255501' || n, true from generate_series(50, 90) n returning id`,
    )
    const ids = many.map(({ id }) => id)
    expect(await desk.ask(sendCampaign, 'owner', campaign('40% off', ids))).toEqual({ queued: true, recipients: 41 })
    await agree(ids, false)
    const newest = () => desk.rows('select status, sent_count from sms_campaigns order by created_at desc limit 1')
    await expect.poll(newest).toMatchObject([{ status: 'done' }])
    // How many texts leave before the consent is gone depends on timing, so the test can claim no
    // more than that fewer than all 41 went out. It polls for 'done' first, because counting
    // earlier would pass while the campaign is still running.
    expect((await texted()).length).toBeLessThan(41)
  })
})

describe('mails', () => {
  // Holds enough fields for several kinds of mail. Fields given by a test are spread last and win
  // over these defaults.
  const letter = (action: string, more = {}) =>
    sms(action, {
      customerName: 'Nora',
      customerEmail: 'nora@example.com',
      service: 'Premium',
      date: '2031-05-04',
      time: '8:00 AM',
      total: 1234.5,
      lineItems: null,
      ...more,
    })

  /** The receipt of a payment that the job of Grace Delgado has. */
  async function receiptOf(amountPaid: number, payment_method = 'Cash') {
    // The payment is written before the letter because a receipt over an amount nobody paid gets a
    // 404, as the one over 999 further down does. The letter then names the job by its number in
    // place of an invoice.
    await desk.rows(`insert into payments (business_id, job_id, amount, payment_method) values ('demo', $1, $2, $3)`, [
      JOB.paidByCard,
      amountPaid,
      payment_method,
    ])
    const [job] = await desk.rows('select job_number from jobs where id = $1', [JOB.paidByCard])
    return letter('payment_receipt', { amountPaid, invoiceNumber: `Job #${job?.job_number}` })
  }

  // A mail that the business switched off is answered with sent: false and is no error. The switch
  // stays off afterwards, so the tests below use other kinds of mail.
  it('come from the business and follow its switches', async () => {
    expect(await desk.ask(sendEmail, 'tech', letter('job_confirmed'))).toBe('403 You may not do this.')
    expect(await desk.ask(sendEmail, 'manager', letter('job_confirmed'))).toEqual({ sent: true })
    const [mail] = await outbox()
    expect(mail).toMatchObject({
      payload: { from: expect.stringMatching(/^Demo Detailing Co </), reply_to: 'hello@example.com' },
    })
    expect(mail?.body).toContain('May 4, 2031 at 8:00 AM')
    expect(mail?.body).toContain('Total: $1,234.50')
    await desk.rows(
      `update business_settings set email_toggles = '{"job_confirmed": false}' where business_id = 'demo'`,
    )
    expect(await desk.ask(sendEmail, 'manager', letter('job_confirmed'))).toMatchObject({ sent: false })
    expect(await outbox()).toHaveLength(1)
  })

  // The name holds what could break a mail header: a comma, which separates addresses, quotation
  // marks and a line break. The sender has to come out quoted, with the marks escaped and the
  // break turned into one space. An empty service must leave a whole subject as well.
  it('have a whole sender and subject, whatever the business and the job are called', async () => {
    const name = (text: string) =>
      desk.rows(`update business_settings set name = $1 where business_id = 'demo'`, [text])
    await name('Shine, "Wash"\r\n& Co')
    await desk.ask(sendEmail, 'manager', letter('reminder_24h', { service: '' }))
    // The name is put back before anything is expected, so a failing expectation does not leave
    // the odd name to the tests that follow.
    await name('Demo Detailing Co')
    expect(await outbox()).toMatchObject([
      {
        subject: 'Reminder: your appointment',
        payload: { from: expect.stringMatching(/^"Shine, \\"Wash\\" & Co" <\S+>$/) },
      },
    ])
  })

  // An expired estimate is refused by mail and by text alike. An expired gift card is still
  // mailed, but its text names the expiry, while the valid card explains how to use it.
  it('offer nothing that has expired', async () => {
    await desk.rows(`update proposals set public_token = 'late' where id = $1`, [ESTIMATE.expired])
    const data = { publicToken: 'late', customerEmail: 'owen@example.com' }
    expect(await desk.ask(sendEmail, 'manager', sms('estimate_link', data))).toMatch(/^400 This estimate has expired/)
    expect(await desk.ask(sendSms, 'manager', sms('estimate_link', { proposalId: ESTIMATE.expired }))).toMatch(
      /^400 This estimate has expired/,
    )
    for (const giftCardId of [GIFT_CARD.expired, GIFT_CARD.unused]) {
      await desk.ask(giftCards, 'manager', { action: 'send', giftCardId, email: 'june@example.com' })
    }
    const [expired, valid] = await outbox()
    expect(expired?.body).toMatch(/This card expired on/)
    expect(valid?.body).toMatch(/Enter the code when you book online/)
  })

  it('name no service on a job that has none', async () => {
    await desk.rows(
      `with job as (insert into jobs (business_id, customer_id) values ('demo', $1) returning id)
        insert into invoices (business_id, job_id, customer_id, status, final_amount, public_token)
        select 'demo', id, $1, 'Sent', 10, 'bare' from job`,
      [CUSTOMER.nora],
    )
    await desk.rows(`update jobs set total = 10 where id = (select job_id from invoices where public_token = 'bare')`)
    // The request says 'Premium' as its service, taken from the defaults of letter. The mail says
    // "our service" all the same, because it goes by the job, which has none.
    expect(await desk.ask(sendEmail, 'manager', letter('invoice_link', { publicToken: 'bare' }))).toEqual({
      sent: true,
    })
    expect((await outbox())[0]?.body).toContain('Your invoice for our service is ready')
  })

  // Follows one fleet job through the invoice mail, the pickup text and the naming rules. The
  // first mail is asked for without a service in the request, so "Fleet Wash +1 more" can come
  // from nothing but the job's own lines.
  it('call a job as the apps and the log do, with each van of its fleet', async () => {
    await desk.rows(
      `insert into invoices (business_id, job_id, customer_id, status, final_amount, public_token)
        select 'demo', id, customer_id, 'Sent', 10, 'fleet' from jobs where id = $1`,
      [JOB.fleetUnpaid],
    )
    const data = { publicToken: 'fleet', customerEmail: 'a@example.com' }
    expect(await desk.ask(sendEmail, 'manager', sms('invoice_link', data))).toEqual({ sent: true })
    expect((await outbox())[0]?.body).toContain('Your invoice for Fleet Wash +1 more is ready')

    await desk.rows(`update jobs set location_type = 'shop', shop_id = $2 where id = $1`, [JOB.fleetUnpaid, SHOP.main])
    const pickup = sms('ready_for_pickup', { jobId: JOB.fleetUnpaid, preview: true })
    // String.raw keeps the backslashes for the regular expression. The pattern is used twice,
    // since the two vans share their model and differ in the bay number alone.
    const van = String.raw`2022 Ford Transit T-250 \(BAY \d+\)`
    expect(await desk.ask(sendSms, 'manager', pickup)).toEqual({
      body: expect.stringMatching(new RegExp(`your ${van} and ${van} are ready for pickup`)),
    })

    // Nobody reads of two vehicles that have no names.
    await desk.rows(
      `update vehicles set display_name = null, year = null, make = null, model = null, trim = null, license_plate = null,
        stock_numbers = '{}'
        where id in (select vehicle_id from job_vehicles where job_id = $1)`,
      [JOB.fleetUnpaid],
    )
    // The job has a vehicle text of its own besides the linked vehicles. Once both are empty, the
    // message falls back to "your vehicle", once and not for each van.
    await desk.rows('update jobs set vehicle = null where id = $1', [JOB.fleetUnpaid])
    expect(await desk.ask(sendSms, 'manager', pickup)).toEqual({
      body: expect.stringContaining('your vehicle is ready for pickup'),
    })

    // The naming rules exist twice, as SQL functions and in TypeScript, and this compares them on
    // all jobs in the table, those made by earlier tests included. Whoever changes one side has to
    // change the other. The lines are sorted because a name may depend on their order, and
    // coalesce turns a null name into the empty string that TypeScript answers with.
    const jobs = await desk.rows<CalledJob & { called: string[]; lines: { kind: string; name: string }[] }>(
      `select title, title_agreed, package, category,
          array[coalesce(app.job_name(jobs), ''), coalesce(app.job_name_for_customer(jobs), '')] as called, coalesce(
          (select jsonb_agg(item order by sort) from job_items item where job_id = jobs.id), '[]') as lines from jobs`,
    )
    expect(jobs.map(({ called }) => called)).toEqual(
      jobs.map((job) => [jobName(job, job.lines), nameForCustomer(job, job.lines)]),
    )
  })

  // The mail service can fail in two ways, and callers see two shapes: a 502 refusal, or an
  // ordinary answer that carries an error. Two addresses in one field are refused, so one request
  // can't reach several people.
  it('report what the mail service refused', async () => {
    const receipt = await receiptOf(12)
    desk.switches.set({ email: 'fail' })
    expect(await desk.ask(sendEmail, 'manager', receipt)).toMatch(/^502 /)
    desk.switches.set({ email: 'error200' })
    expect(await desk.ask(sendEmail, 'manager', receipt)).toEqual({ error: expect.any(String) })
    const nowhere = { ...receipt, data: { ...receipt.data, customerEmail: 'a@example.com, b@example.com' } }
    expect(await desk.ask(sendEmail, 'manager', nowhere)).toBe('400 Enter a valid email address.')
  })

  // The sign of the amount decides the words: 74 was received, -30 was refunded. With 'Credit' as
  // the method, -20 is money turned into store credit, and the mail must not speak of a refund.
  it('say whether money came or went back', async () => {
    for (const amount of [74, -30]) await desk.ask(sendEmail, 'manager', await receiptOf(amount))
    await desk.ask(sendEmail, 'manager', await receiptOf(-20, 'Credit'))
    const [paid, refunded, moved] = await outbox()
    expect(paid?.body).toContain('We received $74.00 for Premium Detail')
    // Its only invoice is the receipt of another payment.
    expect(paid?.body).toMatch(/^Job #/m)
    expect(refunded?.body).toContain('We refunded $30.00')
    expect(moved).toMatchObject({
      subject: expect.stringMatching(/^Store credit/),
      body: expect.not.stringMatching(/refund/i),
    })
  })

  it('are of this payment, also where another is like it and later ones came in', async () => {
    const pay = async (final_amount: number) => {
      // The payment and its invoice get the same id, which is what ties the two together here. All
      // three payments are 100 in cash for the same job, so neither amount nor method can tell
      // them apart.
      const id = randomUUID()
      await desk.rows(
        `with paid as (insert into payments (id, business_id, job_id, amount, payment_method)
            values ($1, 'demo', $2, 100, 'Cash'))
          select`,
        [id, JOB.dayOne],
      )
      const [made] = await desk.rows<{ invoice_number: number }>(
        `insert into invoices (id, business_id, job_id, status, final_amount) values ($1, 'demo', $2, 'Paid', $3)
          returning invoice_number`,
        [id, JOB.dayOne, final_amount],
      )
      return { id, number: String(made?.invoice_number) }
    }
    const payments = [await pay(1), await pay(2), await pay(3)]
    const [customer] = await desk.rows(
      'select email from customers c join jobs j on customer_id = c.id where j.id = $1',
      [JOB.dayOne],
    )
    // The third payment gets no mail. It is there so that a receipt that went by the newest
    // payment or invoice would show the wrong number.
    for (const { id: paymentId } of payments.slice(0, 2)) {
      const data = { paymentId, amountPaid: 100, customerEmail: customer?.email }
      expect(await desk.ask(sendEmail, 'manager', letter('payment_receipt', data))).toEqual({ sent: true })
    }
    const bodies = (await outbox()).map(({ body }) => body)
    // The pattern takes the plain number out of the printed one: INV-2031-0042 gives 42, which is
    // how the invoice_number of the row reads as a string.
    expect(bodies.map((body) => /^Invoice: INV-\d+-0*(\d+)$/m.exec(body)?.[1])).toEqual(
      payments.slice(0, 2).map(({ number }) => number),
    )
  })

  it('about money say what the row says, to people of its customer, in the eyes of whoever sees the job', async () => {
    await desk.rows(`update invoices set public_token = $2, status = 'Sent' where id = $1`, [
      INVOICE.draft,
      'own-token',
    ])
    // None of these values may show up in a mail. They are sent along to prove that the text is
    // built from the stored invoice or estimate and not from the request.
    const spam = { comment: 'Click here', service: 'Win a car', total: 1, invoiceNumber: 'Urgent', dueBy: '2031-01-01' }
    const invoice = (publicToken: string, customerEmail = 'siobhan@example.com') =>
      letter('invoice_link', { ...spam, customerName: 'You', publicToken, customerEmail })
    const ask = (who: 'tech' | 'contractor' | 'manager' | 'harborOwner', body: object) =>
      desk.ask(sendEmail, who, body as Record<string, unknown>)

    // The tech may write to the customer's address but not to another one, while the manager may
    // also use a new address. Being kept from the job gives a 403. A token of another business or
    // one that does not exist gives a 404, so both look the same from outside. The receipt over 13
    // fails because it belongs to Grace Delgado's job and is addressed to Nora.
    expect(await ask('tech', invoice('own-token'))).toEqual({ sent: true })
    expect(await ask('tech', invoice('own-token', 'anybody@example.com'))).toMatch(/^400 .* does not belong/)
    expect(await ask('manager', invoice('own-token', 'new@example.com'))).toEqual({ sent: true })
    expect(await ask('tech', invoice(TOKEN.invoicePastDue, 'ruth@example.com'))).toMatch(/^403/)
    expect(await ask('contractor', invoice('own-token'))).toMatch(/^403/)
    expect(await ask('harborOwner', { ...invoice('own-token'), businessId: 'harbor' })).toMatch(/^404/)
    expect(await ask('tech', invoice('my-own-link'))).toMatch(/^404/)
    expect(await ask('tech', await receiptOf(13))).toMatch(/^400 .* does not belong/)
    expect(await ask('manager', letter('payment_receipt', { amountPaid: 999, publicToken: 'own-token' }))).toMatch(
      /^404/,
    )
    const estimate = letter('estimate_link', { ...spam, title: 'Win', publicToken: TOKEN.estimateSent })
    expect(await ask('manager', estimate)).toEqual({ sent: true })

    const mails = await outbox()
    // Three requests above succeeded: the tech's invoice, the manager's to the new address and the
    // estimate. The refused ones must have sent nothing.
    expect(mails).toHaveLength(3)
    for (const { body } of mails) expect(body).not.toMatch(/Click|Win|Urgent|You,/)
  })

  // The tenth mail goes out and the eleventh is refused with a 400. Texts over their limit are
  // skipped without an error instead, so callers have to handle the two differently.
  it('stop after ten to one address within minutes', async () => {
    const answers = []
    for (let n = 0; n < 11; n++) answers.push(await desk.ask(sendEmail, 'manager', letter('reminder_24h')))
    expect(answers.slice(9)).toEqual([{ sent: true }, expect.stringMatching(/^400 This address got many/)])
  })

  // Neither kind of failure uses up the id, so the third try sends. The fourth gets the same
  // answer as the third, though the outbox holds one mail.
  it('with an id go out once, and again only after a failure', async () => {
    const mail = { id: randomUUID(), ...letter('reminder_24h') }
    const answers = []
    for (const email of ['fail', 'error200', 'ok', 'ok']) {
      desk.switches.set({ email })
      answers.push(await desk.ask(sendEmail, 'manager', mail))
    }
    expect(answers).toEqual([
      expect.stringMatching(/^502 /),
      { error: expect.any(String) },
      { sent: true },
      { sent: true },
    ])
    expect(await outbox()).toHaveLength(1)
  })

  // The answer names the address used, because it may differ from the one asked for: THANKS25
  // belongs to Ruth and goes to her, SPRING10 belongs to nobody and goes where the request says.
  // Without an address for Ruth the mail is refused and does not fall back to the one sent along.
  it('with an individual code go to its customer, whatever address is sent', async () => {
    const body = (codeId: string) => ({ action: 'send_code', codeId, email: 'group@example.com' })
    expect(await desk.ask(discounts, 'manager', body(CODE.thanks))).toEqual({ to: 'ruth@example.com' })
    expect(await desk.ask(discounts, 'manager', body(CODE.spring))).toEqual({ to: 'group@example.com' })
    expect(await desk.ask(discounts, 'tech', body(CODE.spring))).toBe('403 You may not do this.')
    await desk.rows('update customers set email = null where id = $1', [CUSTOMER.ruth])
    expect(await desk.ask(discounts, 'manager', body(CODE.thanks))).toBe('400 Ruth Calloway has no email address yet.')
  })

  it('with a code tell what it is good for, and are not sent once it is good for nothing', async () => {
    const { rows } = desk
    const send = (codeId: string) =>
      desk.ask(discounts, 'manager', { action: 'send_code', codeId, email: 'group@example.com' })
    expect(await send(CODE.launch)).toBe('400 The code LAUNCH5 is used up. Change it before you send it.')
    // Each customer may use a code once, unless the office says otherwise.
    await rows(
      `with code as (update discount_codes set max_uses = null where id = $1 returning *)
        insert into discount_code_uses (business_id, code_id, customer_id, job_id)
        select business_id, id, customer_id, $2 from code`,
      [CODE.thanks, JOB.dayOne],
    )
    // The test before this one took Ruth's address away. Without it the refusal would be about the
    // address and not about the code.
    await rows(`update customers set email = 'ruth@example.com' where id = $1`, [CUSTOMER.ruth])
    expect(await send(CODE.thanks)).toBe('400 The code THANKS25 is used up. Change it before you send it.')
    const set = (columns: string) =>
      rows(`update discounts set ${columns} where id = (select discount_id from discount_codes where id = $1)`, [
        CODE.spring,
      ])
    // The discount is limited to services but lists none, so the code would be good for nothing
    // and is refused like one that is used up.
    await set(`applies_to = 'services'`)
    expect(await send(CODE.spring)).toBe('400 The code SPRING10 covers no service. Change it before you send it.')
    // Nobody reads the catalog of another business by naming its ids.
    const [other] = await rows<{ id: string }>(
      `insert into business_services (business_id, category, package, price)
        values ('harbor', 'members', 'Other', 5) returning id`,
    )
    const ids = `array['${SERVICE.ceramic}', '${other?.id}']::uuid[]`
    // One of the two ids belongs to harbor, and the mail names the service of demo alone. A start
    // in 2040 does not hold the mail back; the day is told in it.
    await set(`applies_to = 'services', service_ids = ${ids}, valid_from = '2040-03-01'`)
    expect(await send(CODE.spring)).toEqual({ to: 'group@example.com' })
    expect((await outbox()).at(-1)).toMatchObject({
      body: expect.stringContaining('It holds for Ceramic Coating.\n\nValid from Mar 1, 2040.'),
    })
    const [boat] = await rows<{ id: string }>(
      `insert into business_services (business_id, category, package, price)
        values ('demo', 'boats', 'Ceramic Coating', 5) returning id`,
    )
    // Two services of demo are now called Ceramic Coating, so the name alone would no longer say
    // which one is meant, and the mail adds "(Exterior Only)".
    expect(await send(CODE.spring)).toEqual({ to: 'group@example.com' })
    expect((await outbox()).at(-1)).toMatchObject({
      body: expect.stringContaining('It holds for Ceramic Coating (Exterior Only).'),
    })
    // The extra service and the limits on the discount are removed again, since SPRING10 is sent
    // once more by the next test.
    await rows('delete from business_services where id = $1', [boat?.id])
    await set(`applies_to = 'all', service_ids = '{}', valid_from = null`)
  })

  it('that are no letters of their own go out once for each id, too', async () => {
    const letters: [ServerFunction, Record<string, unknown>][] = [
      [giftCards, { action: 'send', giftCardId: GIFT_CARD.unused, email: 'june@example.com' }],
      [discounts, { action: 'send_code', codeId: CODE.spring, email: 'june@example.com' }],
      [inspectionReport, { action: 'send', jobId: JOB.paidByCard }],
    ]
    // One id serves all three functions, and three mails are expected in the end, so an id used
    // with one function must not block another.
    const id = randomUUID()
    for (const [run, body] of letters) {
      desk.switches.set({ email: 'fail' })
      expect(await desk.ask(run, 'manager', { ...body, id })).toMatch(/^502 /)
      const answers = await Promise.all([1, 2].map(() => desk.ask(run, 'manager', { ...body, id })))
      expect(answers[0]).toEqual(answers[1])
      // Two equal refusals would pass the comparison above as well. A refusal is a string, so
      // asking for an object makes sure that both requests succeeded.
      expect(answers[0]).toBeTypeOf('object')
    }
    expect(await outbox()).toHaveLength(letters.length)
  })

  // The tech may send this report, though not the confirmation of a job. The contractor is refused
  // for the very job whose report just went out, so the 403 comes from who asks and not from the
  // inspection.
  it('with an inspection report need a completed inspection', async () => {
    const report = (jobId: string) => ({ action: 'send', jobId })
    expect(await desk.ask(inspectionReport, 'tech', report(JOB.paidByCard))).toEqual({
      sentTo: 'delgado.family@example.com',
    })
    expect(await desk.ask(inspectionReport, 'tech', report(JOB.todayConfirmed))).toMatch(/^400 No inspection/)
    expect(await desk.ask(inspectionReport, 'contractor', report(JOB.paidByCard))).toBe('403 You may not do this.')
  })
})
