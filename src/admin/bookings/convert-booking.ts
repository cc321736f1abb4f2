import { jobLine, telling } from '../../shared/business/activity-log.ts'
import { db, giftCardsCall } from '../../shared/business/backend.ts'
import { formatShortDate } from '../../shared/business/formats.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import { insertOnce } from '../../shared/business/new-rows.ts'
import { catalogOfLines } from '../../shared/business/package-names.ts'
import { firstAssigned } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { BookingRequest } from '../../shared/business/records/booking.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { placeOf } from '../../shared/job-builder/state.ts'
import { codeError } from '../../shared/money/discount-form.ts'
import type { Row } from '../../shared/platform/database.ts'
import { isRefusal, isUndone } from '../../shared/platform/refusals.ts'
import { changedRows, exactly, isUnanswered, messageOf, rowsOf } from '../../shared/platform/rows.ts'
import type { BookRow } from '../../shared/rules/customers/address-book.ts'
import { whoBooked } from '../../shared/rules/customers/who-booked.ts'
import { marketingOptIn } from '../../shared/rules/messages/sms.ts'
import { formatMoney, formatTime } from '../../shared/rules/values/locale.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { phoneDigits } from '../../shared/rules/values/phone.ts'
import { bookedLines } from './booked-lines.ts'
import type { BookingDeposit } from './booking-deposit.ts'
import { checkPending, readDeposit } from './booking-status.ts'
import { knownVehicle, newCustomer, newJob, newLines, newVehicle } from './conversion-plan.ts'
import type { NewDay } from './new-day.ts'

/**
 * Turns a request into a job, on another day where its own has passed, or finishes a conversion that broke off: every step can be taken twice. The money steps
 * stop at a failure and leave the request pending, because a deposit left out now would never be asked for again.
 *
 * Answers with the job and what has to be put right on it by hand.
 */
export async function convertBooking(
  request: BookingRequest,
  newDay?: NewDay,
): Promise<{ job: JobRecord; problems: string[] }> {
  await checkPending(request)
  const begun = request.jobId
  const deposit = await readDeposit(request, begun ?? request.id)
  const job = begun ? await loadJob(begun) : await createJob(request, deposit, newDay)
  const jobId = job.id
  const problems: string[] = []
  if (job.locationType === 'shop' && !job.shopId) problems.push('Its service is done at the shop: choose which one.')

  // Lines that are there already may have been edited since.
  if (!job.items.length) {
    try {
      await saveLines(request, job)
    } catch (error) {
      // The next try finds out whether they are there.
      if (isUnanswered(error)) throw error
      console.error('[booking] job lines not saved:', error)
      problems.push("Job created, but its lines couldn't be saved — open the job and save it once")
    }
  }
  // After the lines, which the discounts are taken off, and before the deposit, after which no rule joins.
  const problem = await addDiscounts(request, jobId)
  if (problem) problems.push(problem)
  if (deposit.gift > 0) await giftCardsCall('link_job', { redemptionId: request.giftRedemptionId, jobId })
  if (deposit.total > 0) {
    await db.rpc('booking_deposit_record', { p_booking: request.id, p_job: jobId }).throwOnError()
  }
  await changedRows(
    db.from('bookings').update({ status: 'Converted' }).eq('id', request.id).eq('job_id', jobId).select('id'),
  )
  request.status = 'Converted'
  return { job: await loadJob(jobId).catch(() => job), problems }
}

/** Answers with what the customer doesn't get and why, or with empty text. */
async function addDiscounts(request: BookingRequest, jobId: string): Promise<string> {
  const link = () => db.rpc('booking_link_job', { p_booking: request.id, p_job: jobId })
  const first = await link()
  // Only the answer may have been lost; they are added once, however often it is asked.
  const isLost = first.error && !isRefusal(first.error)
  const { error, data: refused } = isLost ? await link() : first
  if (!error) return refused ? `The booking's discount code was not added: ${codeError(refused)}` : ''
  console.error('[discounts] booking_link_job failed:', error)
  if (!isRefusal(error)) throw error
  return `The booking's discounts were not added: ${messageOf(error)}`
}

async function createJob(request: BookingRequest, deposit: BookingDeposit, newDay?: NewDay): Promise<JobRecord> {
  const customer = await customerOf(request)
  const items = bookedLines(request, catalogOfLines())
  const { kind, shopId } = placeOf({ place: null, shopId: request.shopId ?? '', items })
  // Its first lines in the log are written before it has lines of its own.
  const name = request.package && items[0]!.name
  const agreed = { ...request, ...newDay, package: name, shopId: request.shopId ?? (shopId || null) }
  const row = newJob(agreed, customer, deposit, firstAssigned(), kind === 'shop')
  const isNew = await insertOnce(db.from('jobs').insert({ ...row, ...(newDay && { to_confirm: newId() }) }))
  const job = await loadJob(request.id)
  const isOurs = await claim(request, job)
  if (isNew || !newDay || !isOurs) return job
  // Another day may have been chosen since the first answer got lost.
  const { service_date, service_time } = row
  const moved = db.from('jobs').update({ service_date, service_time, to_confirm: newId() })
  await changedRows(moved.eq('id', job.id).select('id'))
  return loadJob(job.id)
}

/**
 * Writes on the request which job it is becoming, so that nobody dismisses it or starts another one. Answers no where this
 * or another console did that before.
 */
async function claim(request: BookingRequest, job: JobRecord): Promise<boolean> {
  const asked = [formatShortDate(request.serviceDate), formatTime(request.serviceTime)].filter(Boolean).join(' ')
  const original = `${request.fullName}, ${formatMoney(request.total)}, requested ${asked}`
  const claimed = telling(
    db.from('bookings').update({ job_id: job.id }),
    jobLine(job, 'Job created from online booking'),
    jobLine(job, `Original booking preserved — ${original}`),
  )
  const { data, error } = await claimed.eq('id', request.id).eq('status', 'Pending').is('job_id', null).select('id')
  if (data?.length) {
    request.jobId = job.id
    return true
  }
  // Somebody dismisses the request, or has done so; a job that this or another console claimed stays.
  await db.rpc('job_discard_new', { p_job: job.id })
  if (error && isUndone(error)) throw error
  await checkPending(request)
  if (!request.jobId) throw error ?? new Error('You may not change booking requests.')
  return false
}

/** A returning customer keeps their record, and with it their discounts. */
async function customerOf(request: BookingRequest): Promise<BookRow & { id: string }> {
  const known = await findCustomer(request)
  if (!known) {
    const customer = newCustomer(request, currentPrefs.customer)
    await insertOnce(db.from('customers').insert(customer))
    return customer
  }
  // Who agrees does so for the phone they give, and offers go to that of the customer.
  const isTheirs = !request.phone || phoneDigits(request.phone) === phoneDigits(known.phone)
  const consent = isTheirs && marketingOptIn(request.receiveOffers, known)
  if (consent) {
    const { error } = await db.from('customers').update(consent).eq('id', known.id)
    if (error) console.error('[sms] marketing consent not saved:', error)
  }
  return known
}

async function findCustomer({ fullName, phone, ...request }: BookingRequest): Promise<Row<'customers'> | undefined> {
  const email = request.email.trim()
  if (!email) return undefined
  const customers = db.from('customers').select('*').ilike('email', exactly(email))
  const found = rowsOf(await customers.order('created_at'))
  const same = found.filter((customer) => customer.email?.toLowerCase() === email.toLowerCase())
  return whoBooked({ name: fullName, phone }, same)
}

async function saveLines(request: BookingRequest, job: JobRecord): Promise<void> {
  const vehicleId = request.vehicle.trim() && job.customerId ? await vehicleOf(request, job.customerId) : null
  const lines = newLines(request, vehicleId, catalogOfLines())
  await db.rpc('job_save_items', { p_job: job.id, p_items: lines }).throwOnError()
}

async function vehicleOf(request: BookingRequest, customerId: string): Promise<string> {
  const owned = db.from('vehicles').select('*').eq('customer_id', customerId)
  const vehicles = rowsOf(await owned.order('created_at').order('id'))
  const known = knownVehicle(request, vehicles)
  if (known) return known.id
  await insertOnce(db.from('vehicles').insert(newVehicle(request, customerId, !vehicles.length)))
  return request.id
}
