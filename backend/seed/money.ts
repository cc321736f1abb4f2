/*
 * Gives the jobs their discounts, charges, invoices and payments. Whatever changes a price goes in
 * first and the database reprices; only then are the totals read, once, and handed on as a lookup.
 * Invoices and payments take their amounts from that lookup, so the same job shows the same sum in
 * each table. Card payments are written both to the invoice and to the job, tied together by a
 * shared reference text.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import {
  CODE,
  CUSTOMER,
  DISCOUNT,
  EMPLOYEE,
  INVOICE,
  INVOICE_PAYMENT,
  JOB,
  PAYMENT,
  REDEMPTION,
  REFERRAL,
  TOKEN,
} from './ids.ts'
import type { Plan } from './plan.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'
import { seedSettledJobs } from './settled-jobs.ts'

/**
 * Adds the business to each row; a `business_id` already in the row would win.
 */
const own = (rows: Row[]) => rows.map((row) => ({ business_id: DEMO_ID, ...row }))

/**
 * Discounts go in first, since customers, domains and codes refer to them by id, and the recorded
 * use refers to a code.
 */
async function seedDiscounts(db: Database, calendar: Calendar): Promise<void> {
  // The dates move with the calendar: `lastSeason` ended 30 days ago and `nextSeason` starts in
  // 30, so neither period includes today however late the seed is run.
  await insert(
    db,
    'discounts',
    own([
      { id: DISCOUNT.companyDomain, name: 'Fairchild employees', kind: 'percent', value: 5 },
      { id: DISCOUNT.regulars, name: 'Regulars', note: 'For our first customers', kind: 'percent', value: 10 },
      { id: DISCOUNT.lastSeason, name: 'Last season', kind: 'percent', value: 20, valid_until: calendar.day(-30) },
      { id: DISCOUNT.nextSeason, name: 'Next season', kind: 'percent', value: 15, valid_from: calendar.day(30) },
      { id: DISCOUNT.neighbours, name: 'Neighbours', kind: 'fixed', value: 20, is_active: false },
      { id: DISCOUNT.spring, name: 'Spring', kind: 'percent', value: 10, is_code_only: true },
      { id: DISCOUNT.thanks, name: 'Thank you', kind: 'fixed', value: 25, is_code_only: true },
      { id: DISCOUNT.launch, name: 'Launch week', kind: 'fixed', value: 5, is_code_only: true },
    ]),
  )
  await insert(
    db,
    'discount_customers',
    own([
      { discount_id: DISCOUNT.regulars, customer_id: CUSTOMER.nora },
      { discount_id: DISCOUNT.regulars, customer_id: CUSTOMER.victor },
      { discount_id: DISCOUNT.lastSeason, customer_id: CUSTOMER.siobhan },
      { discount_id: DISCOUNT.nextSeason, customer_id: CUSTOMER.siobhan },
      { discount_id: DISCOUNT.neighbours, customer_id: CUSTOMER.hannah },
    ]),
  )
  await insert(db, 'discount_domains', own([{ discount_id: DISCOUNT.companyDomain, domain: 'fairchild.example.com' }]))
  // A code has its own id and holds only the rules of its use; kind and value stay with the
  // discount. The `individual` one names its customer, the `group` ones don't.
  await insert(
    db,
    'discount_codes',
    own([
      { id: CODE.spring, code: 'SPRING10', discount_id: DISCOUNT.spring, scope: 'group' },
      {
        id: CODE.thanks,
        code: 'THANKS25',
        discount_id: DISCOUNT.thanks,
        scope: 'individual',
        customer_id: CUSTOMER.ruth,
        max_uses: 1,
      },
      { id: CODE.launch, code: 'LAUNCH5', discount_id: DISCOUNT.launch, scope: 'group', max_uses: 1 },
    ]),
  )
  // Uses up `LAUNCH5`, whose `max_uses` is 1. The same job carries the matching discount in
  // `seedAdjustments`; the two rows belong together.
  await insert(
    db,
    'discount_code_uses',
    own([{ code_id: CODE.launch, customer_id: CUSTOMER.ruth, job_id: JOB.pastDue, created_at: calendar.at(-14, 12) }]),
  )
}

/** What changes a job's price before anybody pays. The amounts are worked out by the database. */
async function seedAdjustments(db: Database): Promise<void> {
  // Must precede the job discounts, one of which carries this referral's id.
  await insert(
    db,
    'customer_referrals',
    own([
      {
        id: REFERRAL.imani,
        referred_customer_id: CUSTOMER.imani,
        referrer_customer_id: CUSTOMER.priya,
        job_id: JOB.todayUnassigned,
      },
    ]),
  )
  // Each row copies name, kind and value instead of relying on its link alone, and the manual
  // fleet discount has no link at all. `value` holds the rule, such as 10 percent or 5 off, while
  // `amount` starts at 0 until the repricing below.
  await insert(
    db,
    'job_discounts',
    own([
      {
        job_id: JOB.todayConfirmed,
        source: 'auto',
        name: 'Regulars',
        kind: 'percent',
        value: 10,
        amount: 0,
        applies_to: 'all',
        include_addons: true,
        discount_id: DISCOUNT.regulars,
      },
      {
        job_id: JOB.pastDue,
        source: 'code',
        name: 'LAUNCH5',
        kind: 'fixed',
        value: 5,
        amount: 0,
        applies_to: 'all',
        include_addons: true,
        discount_id: DISCOUNT.launch,
        code_id: CODE.launch,
      },
      {
        job_id: JOB.todayUnassigned,
        source: 'auto',
        name: 'Referral',
        referral_id: REFERRAL.imani,
        kind: 'percent',
        value: 10,
        amount: 0,
        applies_to: 'all',
        include_addons: true,
      },
      {
        ...{ job_id: JOB.todayCompany, source: 'manual', name: 'Fleet discount', agreed: true },
        ...{ kind: 'percent', value: 12.5, amount: 0 },
      },
    ]),
  )
  // One job gets both a fixed fee and a tax, another only the tax. In `value`, 25 is a sum of
  // money under mode `fixed` and 6.625 is a rate under `percent`.
  await insert(
    db,
    'job_charges',
    own([
      { job_id: JOB.travelAndTax, kind: 'fee', name: 'Travel fee', mode: 'fixed', value: 25, amount: 0 },
      { job_id: JOB.partlyRefunded, kind: 'tax', name: 'Tax', mode: 'percent', value: 6.625, amount: 0 },
      { job_id: JOB.travelAndTax, kind: 'tax', name: 'Tax', mode: 'percent', value: 6.625, amount: 0 },
    ]),
  )
  await insert(db, 'customer_credits', own([{ customer_id: CUSTOMER.owen, amount: 40, reason: 'Late arrival' }]))
  // `seedJobs` priced the jobs before these discounts and charges existed, so they are priced
  // again here. Without this, `totals` would read the old sums and invoices and payments would
  // take them over.
  await db.exec('select app.reprice(id) from jobs')
}

/**
 * A snapshot by job id. `total` arrives as text, hence the `Number`; adding or multiplying it
 * unconverted would risk joining strings.
 */
async function totals(db: Database): Promise<Map<string, number>> {
  const { rows } = await db.query<{ id: string; total: string }>('select id, total from jobs')
  return new Map(rows.map((row) => [row.id, Number(row.total)]))
}

/**
 * A quarter of the total, rounded to whole cents: 189.99 times 25 is 4749.75, rounded 4750, which
 * gives 47.50.
 */
const quarter = (total: number) => Math.round(total * 25) / 100

/**
 * The order is binding: adjustments before totals, and totals before all that is billed or paid.
 * `plans` is needed only for the payments, where `paidBy` tells which jobs were paid in full.
 */
export async function seedMoney(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  await seedDiscounts(db, calendar)
  await seedAdjustments(db)
  const all = await totals(db)
  // An id that is not among the jobs gives 0 instead of an error, so a wrong id shows up as an
  // empty amount.
  const total = (job: string) => all.get(job) ?? 0
  await seedSettledJobs(db, calendar, total)
  await seedInvoices(db, calendar, total)
  await seedPayments(db, calendar, plans, total)
}

async function seedInvoices(db: Database, calendar: Calendar, total: (job: string) => number): Promise<void> {
  // The usual case is an invoice sent at 17:00 of the given day for the full total, with nothing
  // paid. `more` comes last and turns it into a draft, a paid or a refunded one; whoever sets
  // `final_amount` for a deposit leaves `original_amount` at the job's total.
  const invoice = (
    key: keyof typeof INVOICE,
    job: string,
    customer: keyof typeof CUSTOMER,
    day: number,
    more: Row,
  ) => ({
    id: INVOICE[key],
    job_id: job,
    customer_id: CUSTOMER[customer],
    status: 'Sent',
    due_by: null,
    sent_at: calendar.past(day, 17),
    paid_at: null,
    public_token: null,
    link_opened_at: null,
    link_open_count: 0,
    original_service_name: null,
    original_amount: total(job),
    final_amount: total(job),
    amount_paid: 0,
    created_at: calendar.past(day, 17),
    ...more,
  })
  // `seedPayments` works out the same deposit from the same total. Both must use one formula, or
  // the invoice and the job's payments would disagree.
  const deposit = quarter(total(JOB.cancelled))
  // Due dates are set against today: the past-due invoice went out on day -12 and was due on day
  // -5, the other late one on day -2, while the opened one has 24 days left.
  await insert(
    db,
    'invoices',
    own([
      invoice('pastDue', JOB.pastDue, 'ruth', -12, {
        due_by: calendar.day(-5),
        public_token: TOKEN.invoicePastDue,
        original_service_name: 'premium',
      }),
      // Its first reminder is still to go out.
      invoice('justPastDue', JOB.justPastDue, 'priya', -9, {
        due_by: calendar.day(-2),
        public_token: TOKEN.invoiceJustPastDue,
        original_service_name: 'exterior',
      }),
      invoice('opened', JOB.fleetUnpaid, 'bayline', -6, {
        due_by: calendar.day(24),
        public_token: TOKEN.invoiceOpened,
        link_opened_at: calendar.at(-4, 9),
        link_open_count: 2,
        original_service_name: 'Fleet Wash',
      }),
      invoice('refunded', JOB.cancelled, 'dale', -5, {
        status: 'Refunded',
        public_token: TOKEN.invoiceRefunded,
        paid_at: calendar.at(-5, 17.5),
        final_amount: deposit,
        amount_paid: deposit,
        original_service_name: 'essential',
      }),
      invoice('paid', JOB.paidByCard, 'grace', -3, {
        status: 'Paid',
        sent_at: null,
        paid_at: calendar.at(-3, 12.5),
        amount_paid: total(JOB.paidByCard),
        original_service_name: 'premium',
      }),
      // The deposit that the customer paid when she approved the estimate.
      invoice('estimateDeposit', JOB.nextWeek, 'nora', -1, {
        status: 'Paid',
        sent_at: null,
        paid_at: calendar.past(-1, 16),
        final_amount: quarter(total(JOB.nextWeek)),
        amount_paid: quarter(total(JOB.nextWeek)),
        original_service_name: 'essential',
      }),
      invoice('draft', JOB.todayInProgress, 'siobhan', -1, {
        status: 'Draft',
        sent_at: null,
        original_service_name: 'premium',
      }),
    ]),
  )
  // `square_payment_id` is repeated as `reference_number` in `payments`, with the same amount, so
  // each of these has a counterpart there.
  await insert(
    db,
    'invoice_payments',
    own([
      {
        id: INVOICE_PAYMENT.card,
        invoice_id: INVOICE.paid,
        square_payment_id: 'sqp_demo_paid',
        amount: total(JOB.paidByCard),
        created_at: calendar.at(-3, 12.5),
      },
      {
        id: INVOICE_PAYMENT.refunded,
        invoice_id: INVOICE.refunded,
        square_payment_id: 'sqp_demo_deposit',
        amount: deposit,
        created_at: calendar.at(-5, 17.5),
      },
      {
        id: INVOICE_PAYMENT.estimateDeposit,
        invoice_id: INVOICE.estimateDeposit,
        square_payment_id: 'sqp_demo_estimate',
        amount: quarter(total(JOB.nextWeek)),
        created_at: calendar.past(-1, 16),
      },
    ]),
  )
  // The amount is positive here, as the table itself says it is a refund. The counterpart in
  // `payments` has the same reference and a minus sign.
  await insert(
    db,
    'invoice_refunds',
    own([
      {
        payment_id: INVOICE_PAYMENT.refunded,
        amount: deposit,
        status: 'completed',
        reason: 'Customer is out of town',
        refund_id: 'sqr_demo_deposit',
        created_at: calendar.past(-1, 8),
      },
    ]),
  )
  // Sent on day -4, the day after this invoice fell due. The date is added after `own`, so any
  // further reminder in the list would get the same one.
  await insert(
    db,
    'invoice_reminders',
    own([{ invoice_id: INVOICE.pastDue, n: 1, channel: 'email', status: 'sent' }]).map((row) => ({
      ...row,
      created_at: calendar.at(-4, 10),
    })),
  )
  // 9.1 is 9:06, six minutes after the link was opened for the second time.
  await insert(
    db,
    'invoice_comments',
    own([
      {
        invoice_id: INVOICE.opened,
        author: 'customer',
        author_name: 'Ben Ashworth',
        body: 'Please add our purchase order BAY-2291. Payment goes out with the next run.',
        created_at: calendar.at(-4, 9.1),
      },
    ]),
  )
  // `metadata` stays undefined for events that have nothing to add.
  const event = (job_id: string, invoice_id: string, event_type: string, occurred_at: string, metadata?: Row) => ({
    job_id,
    invoice_id,
    event_type,
    occurred_at,
    metadata,
  })
  const card = { amount: deposit, card_brand: 'VISA', card_last4: '1111' }
  // The two openings of the fleet invoice agree with its `link_open_count` of 2, and the later one
  // with its `link_opened_at`. The deposit runs through opening, start and completion at 17:24,
  // 17:27 and 17:30, the last equal to the invoice's `paid_at`.
  await insert(
    db,
    'payment_events',
    own([
      event(JOB.fleetUnpaid, INVOICE.opened, 'link_opened', calendar.at(-5, 15)),
      event(JOB.fleetUnpaid, INVOICE.opened, 'link_opened', calendar.at(-4, 9)),
      event(JOB.cancelled, INVOICE.refunded, 'link_opened', calendar.at(-5, 17.4)),
      event(JOB.cancelled, INVOICE.refunded, 'payment_started', calendar.at(-5, 17.45), { amount: deposit }),
      event(JOB.cancelled, INVOICE.refunded, 'payment_completed', calendar.at(-5, 17.5), card),
    ]),
  )
}

async function seedPayments(
  db: Database,
  calendar: Calendar,
  plans: readonly Plan[],
  total: (job: string) => number,
): Promise<void> {
  const deposit = quarter(total(JOB.cancelled))
  // The day sets both the payment date and the time of entry, 17:00 on that day. The amount is
  // signed: money handed back is negative.
  const payment = (job_id: string, day: number, amount: number, method: string, type: string, more: Row = {}) => ({
    job_id,
    amount,
    payment_method: method,
    payment_type: type,
    payment_date: calendar.day(day),
    created_at: calendar.past(day, 17),
    ...more,
  })
  // Jobs paid in full come from the plans; the special cases follow by hand. A tip is a payment of
  // its own, so the card payment still equals the job's total.
  await insert(
    db,
    'payments',
    own([
      ...plans
        .filter((plan) => plan.paidBy)
        .map((plan, index) => {
          // `index` counts the paid plans left by the filter, whatever their method. If the third
          // of them was paid by check its number is 1003, even if the two before were not checks.
          const reference_number = plan.paidBy === 'Check' ? String(1001 + index) : null
          return payment(plan.id, plan.day ?? 0, total(plan.id), plan.paidBy ?? '', 'Full Payment', {
            reference_number,
          })
        }),
      payment(JOB.paidByCard, -3, total(JOB.paidByCard), 'Square', 'Full Payment', {
        id: PAYMENT.card,
        reference_number: 'sqp_demo_paid',
      }),
      payment(JOB.paidByCard, -3, 40, 'Cash', 'Tip'),
      payment(JOB.cancelled, -5, deposit, 'Square', 'Deposit', {
        id: PAYMENT.cancelledDeposit,
        reference_number: 'sqp_demo_deposit',
      }),
      payment(JOB.cancelled, -1, -deposit, 'Square', 'Refund', {
        id: PAYMENT.cancelledRefund,
        reference_number: 'sqr_demo_deposit',
      }),
      payment(JOB.nextWeek, -1, quarter(total(JOB.nextWeek)), 'Square', 'Deposit', {
        reference_number: 'sqp_demo_estimate',
      }),
      payment(JOB.giftDeposit, -2, quarter(total(JOB.giftDeposit)), 'Gift card', 'Deposit', {
        redemption_id: REDEMPTION.deposit,
      }),
    ]),
  )
  // Sums the payments just inserted, so it has to follow them. Only the type `Deposit` counts: the
  // refund on the cancelled job has its own type, and the column keeps the deposit as it was paid.
  // The outer brackets are the parameter list, the inner ones the single array for `any`.
  await db.query(
    `update jobs set deposit = (select coalesce(sum(amount), 0) from payments p
    where p.job_id = jobs.id and payment_type = 'Deposit') where id = any ($1)`,
    [[JOB.giftDeposit, JOB.cancelled, JOB.nextWeek]],
  )
  // Two different shares: `commission_pct` for one employee on one job, `sale_commission_pct` for
  // another on a second job. Each row leaves the other column out.
  await insert(
    db,
    'job_pay',
    own([
      { job_id: JOB.paidByCard, employee_id: EMPLOYEE.tech, commission_pct: 12 },
      { job_id: JOB.fleetUnpaid, employee_id: EMPLOYEE.manager, sale_commission_pct: 5 },
    ]),
  )
}
