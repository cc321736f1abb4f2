/*
 * Plays a busy stretch of the demo business against a running system, from bookings and estimates
 * to money, hours and messages. The helpers at the top wrap the owner's client and throw when the
 * database or a function refuses, so the run ends at the first such call. Records made early carry
 * the later steps: the job washed is booked, converted, inspected, finished and charged, and
 * approved gets a referral and a gift card. The calls are awaited one by one, and their order
 * matters.
 */
import { randomUUID } from 'node:crypto'
import { demoService } from '../backend/seed/catalog.ts'
import { CUSTOMER, EMPLOYEE } from '../backend/seed/ids.ts'
import { SIGNATURE } from '../backend/seed/photo.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import * as TovrenaTZ from '../src/shared/rules/time/tz.ts'
import { request } from '../tests/booking-request.ts'
import { clientOf, ownerClient } from '../tests/owner-client.ts'
import type { RunningSystem } from '../tests/running-system.ts'

const SEDAN = demoService('premium', 'Cars/Sedans')
const CARD = 'cnon:card-nonce-ok'
const FIRST_BOOKED = '2031-05-06'

/**
 * What the people of a business and its customers do within some days, through the calls that the apps make. Each version
 * that landed has to answer them.
 */
export async function workAWeek(system: RunningSystem, week = 0): Promise<void> {
  const owner = await ownerClient(system.url)
  const tech = await clientOf(system.url, 'tech')
  const today = TovrenaTZ.businessDay(TovrenaTZ.DEFAULT)

  const rpc = async (name: string, values: object, who = owner) =>
    (await who.rpc(name, values).throwOnError()).data as unknown
  const insert = async (table: string, row: object) => {
    await owner.from(table).insert(row).throwOnError()
  }
  // An update whose filter matches no row is no error for the client library. Asking for the
  // changed ids shows it: anything but one row throws.
  const update = async (table: string, id: string, columns: object) => {
    const { data } = await owner.from(table).update(columns).eq('id', id).select('id').throwOnError()
    if (data.length !== 1) throw new Error(`${table} ${id} did not change.`)
  }
  // There are two ways to fail: an error status sets error, with the answer's text in its context,
  // while an answer that arrives can carry an error of its own.
  const serve = async (name: string, body: object) => {
    const { data, error } = await owner.functions.invoke(name, { body })
    if (error || data.error) throw new Error(`${name}: ${data?.error ?? (await error.context?.text?.()) ?? error}`)
    return data
  }
  const pay = (job_id: string, amount: number, payment_method = 'Cash') =>
    insert('payments', { id: randomUUID(), job_id, amount, payment_method, payment_type: 'Balance' })
  const numberOf = async (id: string): Promise<number> =>
    (await owner.from('jobs').select('job_number').eq('id', id).single().throwOnError()).data.job_number

  /** Customer, vehicle and job take the request's id. */
  async function book(name: string, service_time: string): Promise<string> {
    // Each week asks for a day of its own, so that runs don't compete for the same times: week 2
    // adds 14 days and gives 2031-05-20.
    const { bookingId: id } = (await system.local(
      'booking',
      request(name, { service_time, service_date: addDays(FIRST_BOOKED, 7 * week) }),
    )) as { bookingId: string }
    return id
  }
  // Turns a request into work, with one id for booking, customer, job and vehicle. The customer
  // comes before the job and the vehicle that point to it, the job before its lines, and the
  // status Converted last, when everything else has gone through.
  async function convert(id: string): Promise<void> {
    const { data: asked } = await owner.from('bookings').select('*').eq('id', id).single().throwOnError()
    const { full_name, phone, email, address, service_date, service_time, total, deposit } = asked
    await insert('customers', { id, full_name, phone, email, address })
    await insert('jobs', {
      id,
      customer_id: id,
      service_date,
      service_time,
      total,
      status: 'Confirmed',
      source: 'booking',
    })
    await update('bookings', id, { job_id: id })
    await insert('vehicles', { id, customer_id: id, display_name: asked.vehicle, vehicle_type: asked.vehicle_type })
    const line = { kind: 'service', service_id: SEDAN.id, name: asked.package, unit_price: total, vehicle_id: id }
    await rpc('job_save_items', { p_job: id, p_items: [line] })
    await rpc('booking_link_job', { p_booking: id, p_job: id })
    if (deposit > 0) await rpc('booking_deposit_record', { p_booking: id, p_job: id })
    await update('bookings', id, { status: 'Converted' })
  }

  // Requests: one becomes today's job, one waits with its deposit, one is converted for later.
  const [washed, later] = [await book('Ada Byrne', '8:00 AM'), await book('Ben Ortiz', '12:00 PM')]
  await book('Cleo Park', '3:00 PM')
  await convert(washed)
  await convert(later)
  // Moves the job from its booked day in 2031 to today and gives it to the technician, who
  // inspects it further down.
  await update('jobs', washed, { service_date: today, assigned_employee_ids: [EMPLOYEE.tech] })

  // Estimates: approved online by a new customer, declined, converted by hand, and a draft.
  async function estimate(customer_name: string): Promise<string> {
    const id = randomUUID()
    const items = [
      { id: randomUUID(), service_id: SEDAN.id, name: 'Premium Detail', qty: 1, price: 240 },
      { id: randomUUID(), name: 'Pick-up', qty: 2, price: 19.99, optional: true },
    ]
    await insert('proposals', { id, customer_name, customer_phone: '(732) 555-0145', title: 'Spring clean', items })
    return id
  }
  // Makes the token here and hands it back, since the customer's answer names the estimate by its
  // token alone.
  const send = async (id: string) => {
    const public_token = randomUUID()
    await update('proposals', id, { public_token, sent_at: new Date().toISOString(), status: 'Sent' })
    return public_token
  }
  // No insert here makes a job for this estimate, yet the referral and the gift card below use its
  // id as a job's. They rely on the acceptance to create it.
  const approved = await estimate('Dina Moreno')
  await system.local('estimate', { token: await send(approved), decision: 'accept', signature: SIGNATURE })
  const declined = await send(await estimate('Eli Novak'))
  await system.local('estimate', { token: declined, decision: 'decline', reason: 'Too late' })
  const byHand = await estimate('Fay Quinn')
  await update('proposals', byHand, { status: 'Accepted' })
  await insert('customers', { id: byHand, full_name: 'Fay Quinn' })
  await insert('jobs', { id: byHand, customer_id: byHand, status: 'Quote', service_date: today, total: 240 })
  await estimate('Gus Reid')

  // A job from the first inspection to the report.
  for (const phase of ['before', 'after']) {
    const done = { completed_at: new Date().toISOString(), completed_by: 'Tess' }
    // In the first round the job starts between the opening of the inspection and its completion.
    // The second round finds it In Progress, and only after that is the job Completed.
    await tech.from('job_inspections').insert({ job_id: washed, phase }).throwOnError()
    if (phase === 'before')
      await update('jobs', washed, { status: 'In Progress', start_time: new Date().toISOString() })
    await tech.from('job_inspections').update(done).match({ job_id: washed, phase }).throwOnError()
  }
  await update('jobs', washed, { status: 'Completed', end_time: new Date().toISOString() })

  // Money: discounts, a code, a referral that its job loses again, a card payment that partly goes back, credit, gift cards.
  await rpc('job_discount_add_manual', {
    p_job: washed,
    p_name: 'Thanks',
    p_kind: 'fixed',
    p_value: 10,
    p_id: randomUUID(),
  })
  await rpc('job_charge_add', { p_job: washed, p_name: 'Mud', p_mode: 'fixed', p_value: 25, p_id: randomUUID() })
  // Has to come before the job is cancelled below, or there would be no referral to lose.
  await rpc('job_referral_set', { p_job: later, p_referrer: CUSTOMER.nora })
  await rpc('job_referral_set', { p_job: approved, p_referrer: CUSTOMER.priya })
  await update('jobs', later, { status: 'Cancelled' })
  const card = { action: 'charge', businessId: 'demo', sourceId: CARD, attemptId: randomUUID(), amount: 5000 }
  await serve('square-payment', { ...card, jobId: String(await numberOf(washed)) })
  // single() throws when there is no row, so a payment must be stored by now. Both refunds go to
  // this one, 5 each, under ids of their own.
  const { data: taken } = await owner.from('invoice_payments').select('id').limit(1).single().throwOnError()
  for (const mode of ['lower_price', 'owed_again'])
    await serve('square-refund', {
      id: randomUUID(),
      payment_id: taken.id,
      amount_to_refund: 5,
      reason: 'Streaks',
      mode,
    })
  await pay(washed, 500)
  await rpc('job_overpayment_to_credit', { p_job: washed, p_id: randomUUID() })
  await rpc('customer_credit_add', { p_customer: CUSTOMER.nora, p_amount: 30, p_reason: 'Late', p_id: randomUUID() })
  const gift = { id: randomUUID(), business_id: 'demo', name: 'eGift card', initial_amount: 100 }
  await insert('gift_cards', gift)
  // The inserted row brings no code, so the stored one is read back for redeeming 40 of the 100.
  const { data: stored } = await owner.from('gift_cards').select('code').eq('id', gift.id).single().throwOnError()
  const redeem = { action: 'redeem_job', businessId: 'demo', code: stored.code, id: randomUUID(), amount: 40 }
  await serve('gift-cards', { ...redeem, jobNumber: await numberOf(approved) })

  // Time: a shift on the phone, one by hand, the lunch, a series without an end of which one day is another.
  await rpc('clock_toggle', {}, tech)
  // One call both starts and ends, so the order counts: clock in, lunch, back from lunch, clock
  // out. Leaving one out would turn round what the next one of its kind does.
  await rpc('lunch_toggle', {}, tech)
  await rpc('lunch_toggle', {}, tech)
  await rpc('clock_toggle', {}, tech)
  const [clock_in, clock_out] = ['T13:00:00Z', 'T21:00:00Z'].map((time) => addDays(today, -1) + time)
  const shift = { id: randomUUID(), business_id: 'demo', employee_id: EMPLOYEE.tech2, clock_in, clock_out }
  await insert('time_entries', shift)
  await rpc('shift_approve', { p_entry: shift.id })
  const meeting = { new_id: randomUUID(), title: 'Meeting', event_type: 'Meeting', event_date: today, end_date: today }
  const repeat_rule = { freq: 'monthly' }
  await rpc('event_save', { p_event: { ...meeting, repeat_rule }, p_scope: 'one' })
  // Takes the three earliest events, so there must be at least three by now. The first stays as it
  // is, the second gets another title and the third is deleted.
  const { data: days } = await owner.from('events').select('*').order('event_date').limit(3).throwOnError()
  const title = 'Long meeting'
  // Older versions take the whole event.
  await rpc('event_save', { p_event: { ...days![1], title, changes: { title } }, p_scope: 'one' })
  await rpc('event_delete', { p_id: days![2]!.id, p_scope: 'one' })

  // Words: notes about a person, a company's contacts, texts and team messages.
  const person = {
    id: randomUUID(),
    first_name: 'Hal',
    last_name: 'Stone',
    email: `hal${week}@example.com`,
    role: 'Contractor',
  }
  // The week is part of the email address, so that each week brings another one: hal0, then hal1.
  await insert('employees', { ...person, business_id: 'demo' })
  const p_contacts = [{ id: randomUUID(), name: 'Ivy', role: 'Accounts', phone: '(732) 555-0146' }]
  await rpc('customer_contacts_save', { p_customer: CUSTOMER.priya, p_contacts })
  await system.local('sms/inbound', { businessId: 'demo', from: '(732) 555-0177', body: 'Running late' })
}
