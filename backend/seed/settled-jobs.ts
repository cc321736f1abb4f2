/*
 * Writes how four jobs were paid, as plain rows where it can and through the database's own
 * functions for attaching card payments and refunding. Payments go in first, because attaching a
 * card payment reads its amount back by reference number. Then the rows are moved to their days in
 * the past, and the refund comes last, as it looks up the invoice payment of the partly refunded
 * job. Days count from today, so -30 is thirty days ago, and hours are decimal, so 17.9 is 17:54.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { CUSTOMER, INVOICE, JOB, REDEMPTION, TOKEN } from './ids.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

/** Jobs whose money took a way of its own: two methods, too much, part of it back, and an invoice sent twice. */
export async function seedSettledJobs(db: Database, calendar: Calendar, total: (job: string) => number): Promise<void> {
  const add = (table: string, rows: Row[]) =>
    insert(
      db,
      table,
      rows.map((row) => ({ business_id: DEMO_ID, ...row })),
    )
  // What a caller passes in "more" is spread last and wins over the defaults, which is how a
  // payment gets another type or its reference number.
  const payment = (job_id: string, day: number, amount: number, payment_method: string, more: Row): Row => ({
    job_id,
    amount,
    payment_method,
    payment_type: 'Full Payment',
    payment_date: calendar.day(day),
    created_at: calendar.at(day, 18),
    ...more,
  })
  const card = (reference_number: string, payment_type = 'Full Payment') => ({ reference_number, payment_type })

  const gift = 80
  // The redemption is already there and only learns its job here. The first payment below points
  // back to it, so the two must name the same job and amount.
  await db.query('update gift_card_redemptions set job_id = $1 where id = $2', [JOB.cardAndGift, REDEMPTION.partial])
  // The two parts of the first job add up to its price: at a total of 250 the gift card pays 80 at
  // 17:54 and the card 170 at 18:00. The check is 20 more than its job costs, so 250 would be paid
  // with 270.
  await add('payments', [
    payment(JOB.cardAndGift, -30, gift, 'Gift card', {
      payment_type: 'Custom Payment',
      redemption_id: REDEMPTION.partial,
      created_at: calendar.at(-30, 17.9),
    }),
    payment(JOB.cardAndGift, -30, total(JOB.cardAndGift) - gift, 'Square', card('sqp_demo_rest', 'Balance')),
    payment(JOB.overpaid, -22, total(JOB.overpaid) + 20, 'Check', { reference_number: '2417' }),
    payment(JOB.partlyRefunded, -18, total(JOB.partlyRefunded), 'Square', card('sqp_demo_partly')),
    payment(JOB.twoInvoices, -12, total(JOB.twoInvoices), 'Square', card('sqp_demo_online')),
  ])
  await seedInvoices(add, calendar, total(JOB.twoInvoices))
  // The job with two invoices is not in this list, since seedInvoices writes its invoice payment
  // itself. The amount is a scalar subquery, so a reference number may occur only once among the
  // payments.
  for (const [job, reference] of [
    [JOB.cardAndGift, 'sqp_demo_rest'],
    [JOB.partlyRefunded, 'sqp_demo_partly'],
  ]) {
    await db.query(
      'select app.attach_card_payment($1, $2, (select amount from payments where reference_number = $2))',
      [job, reference],
    )
  }
  // The order matters: the first update gives invoice payments the moment of the payment with the
  // same reference, and the second passes that moment on to their invoices. As now() stands still
  // within a transaction, the last condition matches invoices stamped in the current one and
  // spares those that were given a day of their own.
  await db.exec(`
    update invoice_payments made set created_at = paid.created_at from payments paid
      where paid.reference_number = made.square_payment_id;
    update invoices set created_at = made.created_at, paid_at = made.created_at from invoice_payments made
      where made.invoice_id = invoices.id and invoices.created_at = now();
  `)
  await refundPart(db, calendar.at(-16, 11))
}

async function seedInvoices(
  add: (table: string, rows: Row[]) => Promise<void>,
  calendar: Calendar,
  amount: number,
): Promise<void> {
  // The first number is the day it was made and sent, the second the day it falls due: -36 and -29
  // give a week to pay.
  const invoice = (day: number, due: number, more: Row) => ({
    job_id: JOB.twoInvoices,
    customer_id: CUSTOMER.dale,
    status: 'Sent',
    due_by: calendar.day(due),
    sent_at: calendar.at(day, 18),
    created_at: calendar.at(day, 18),
    original_service_name: 'premium',
    original_amount: amount,
    final_amount: amount,
    ...more,
  })
  // Both invoices are for the same job and the full amount. The first keeps the status Sent, and
  // only the second is paid, sixteen days after it was due.
  await add('invoices', [
    invoice(-36, -29, { id: INVOICE.replaced, public_token: TOKEN.invoiceReplaced }),
    invoice(-34, -28, {
      id: INVOICE.paidOnline,
      public_token: TOKEN.invoicePaidOnline,
      status: 'Paid',
      comment: 'With the right address this time.',
      amount_paid: amount,
      paid_at: calendar.at(-12, 20.2),
      link_opened_at: calendar.at(-12, 20),
      link_open_count: 1,
    }),
  ])
  await add('invoice_payments', [
    {
      invoice_id: INVOICE.paidOnline,
      square_payment_id: 'sqp_demo_online',
      amount,
      created_at: calendar.at(-12, 20.2),
    },
  ])
  const reminder = (n: number, day: number, status: string, detail: string | null = null) => ({
    invoice_id: INVOICE.paidOnline,
    n,
    channel: 'email',
    status,
    detail,
    created_at: calendar.at(day, 10),
  })
  // They go out one, eight and fifteen days after the due day of -28, the last on the day before
  // the payment. Together they show each of the three outcomes.
  await add('invoice_reminders', [
    reminder(1, -27, 'sent'),
    reminder(2, -20, 'skipped', 'email: no email'),
    reminder(3, -13, 'failed', 'email: mailbox full'),
  ])
  const event = (hour: number, event_type: string, metadata: Row = {}) => ({
    job_id: JOB.twoInvoices,
    invoice_id: INVOICE.paidOnline,
    event_type,
    occurred_at: calendar.at(-12, hour),
    metadata,
  })
  // In clock time: opened at 20:00, first try at 20:03 and declined 36 seconds later, second try
  // shortly after 20:11 and paid at 20:12.
  await add('payment_events', [
    event(20, 'link_opened'),
    event(20.05, 'payment_started', { amount }),
    event(20.06, 'payment_failed', { amount, error_message: 'Card was declined.' }),
    event(20.19, 'payment_started', { amount }),
    event(20.2, 'payment_completed', { amount, card_brand: 'VISA', card_last4: '1111' }),
  ])
}

/** The database works out what a refund does to the price; only its moment lies in the past. */
async function refundPart(db: Database, at: string): Promise<void> {
  // The id returned here ties the steps together: it is handed to the recording call and then
  // finds the refund whose moment is changed.
  const { rows } = await db.query<{ refund: string }>(
    `select app.begin_card_refund(id, 45, 'Water spots on the hood') as refund from invoice_payments
      where square_payment_id = 'sqp_demo_partly'`,
  )
  const values = [rows[0]?.refund, 'sqr_demo_partly', 'lower_price', 'manager@example.com']
  await db.query('select app.record_card_refund($1, $2, $3, $4)', values)
  await db.query('update invoice_refunds set created_at = $2 where id = $1', [rows[0]?.refund, at])
  // The payment is found by the reference just handed to record_card_refund. Casting to a date
  // uses the time zone of the database session.
  await db.query(
    `update payments set created_at = $1, payment_date = $1::timestamptz::date where reference_number = 'sqr_demo_partly'`,
    [at],
  )
}
