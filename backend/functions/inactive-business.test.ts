/*
 * Checks that a business in any status but approved is refused wherever a card would be charged or
 * a message sent, while a refund still goes through. The three runs share one test desk and its
 * database, so what one run changes is still there in the next. Each therefore sets the status and
 * empties the outbox before it asks anything.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { CODE, CUSTOMER, GIFT_CARD, GIFT_PRODUCT, INVOICE_PAYMENT, JOB, TOKEN } from '../seed/ids.ts'
import { customerSide } from '../server/customer-side.ts'
import type { ServerFunction } from './call.ts'
import discounts from './discounts.ts'
import giftCards from './gift-cards.ts'
import { TestDesk } from './lib/test-desk.ts'
import employeeAuth from './manage-employee-auth.ts'
import sendCampaign from './send-campaign.ts'
import sendEmail from './send-email.ts'
import sendSms from './send-sms.ts'
import squarePayment from './square-payment.ts'
import squareRefund from './square-refund.ts'

let desk: TestDesk
beforeAll(async () => {
  desk = await TestDesk.open('demo')
})
afterAll(() => desk.close())

it.each(['suspended', 'pending', 'rejected'])(
  'a business that is %s charges no cards and sends nothing',
  async (status) => {
    await desk.rows(`update business_settings set status = $1 where business_id = 'demo'`, [status])
    // Without this, messages from before the run would fail the check for an empty outbox.
    await desk.rows('delete from app.outbox')
    // The payment request names its job by number, while the seed ids hold the row's id.
    const [job] = await desk.rows<{ job_number: number }>('select job_number from jobs where id = $1', [
      JOB.todayConfirmed,
    ])
    const demo = { businessId: 'demo' }
    const body = 'Hello'
    const mail = { customerEmail: 'ruth@example.com', publicToken: TOKEN.invoicePastDue }
    const asked: [ServerFunction, object][] = [
      [
        squarePayment,
        { ...demo, action: 'charge', sourceId: 'cnon:card-nonce-ok', amount: 500, jobId: `${job?.job_number}` },
      ],
      [sendEmail, { ...demo, action: 'invoice_link', data: mail }],
      [sendSms, { ...demo, action: 'manual_reply', data: { customerId: CUSTOMER.nora, body } }],
      [
        sendCampaign,
        { ...demo, action: 'send', data: { body, category: 'informational', customerIds: [CUSTOMER.priya] } },
      ],
      [discounts, { action: 'send_code', codeId: CODE.spring, email: 'june@example.com' }],
      [giftCards, { action: 'send', giftCardId: GIFT_CARD.unused, email: 'june@example.com' }],
      [employeeAuth, { ...demo, action: 'invite', email: 'tech@example.com' }],
      [customerSide.pay!, { token: TOKEN.invoicePastDue, step: 'pay' }],
      [customerSide['gift-order']!, { productId: GIFT_PRODUCT.egift, amount: 50 }],
      [customerSide.booking!, demo],
    ]
    for (const [run, call] of asked) {
      // The request is added as the message, so a failure shows which of them got through.
      expect(await desk.ask(run, 'owner', { ...call }), JSON.stringify(call)).toMatch(
        /^403 This business is not active/,
      )
    }
    // This one is called directly, since it is judged by its silence: a text asking for help must
    // not put a reply in the outbox.
    await customerSide['sms/inbound']!(desk.call('anon', { ...demo, from: '+17325550142', body: 'HELP' }))
    expect(await desk.rows('select * from app.outbox')).toEqual([])
    // What was paid can still go back.
    const refund = { payment_id: INVOICE_PAYMENT.card, amount_to_refund: 1, reason: 'Spots', mode: 'owed_again' }
    // Each run gives back 1 of the same payment, so the seeded payment must have at least 3 left
    // to refund.
    expect(await desk.ask(squareRefund, 'owner', refund)).toMatchObject({ recorded: true })
  },
)
