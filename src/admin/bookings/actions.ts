/*
 * Carries out converting and dismissing a booking request, from the questions asked beforehand to
 * the messages afterwards. Both run their work through once, which bars a second run on the same
 * request and has the screen redrawn before and after. Questions come before that step, so a
 * request does not count as under way while the person is still deciding.
 */
import { fmtText } from '../../shared/business/money.ts'
import { canDo } from '../../shared/business/person.ts'
import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { rest } from '../../shared/business/rest.ts'
import { changed, findJob, records } from '../../shared/business/store.ts'
import { failureText, isUnanswered, messageOf } from '../../shared/platform/rows.ts'
import { formatMoney } from '../../shared/rules/values/locale.ts'
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import type { BookingDeposit } from './booking-deposit.ts'
import { dismissBooking, readDeposit } from './booking-status.ts'
import { askForDay, hasPassed } from './new-day.ts'

const conversion = onDemand(
  () => import('./convert-booking.ts'),
  () => showToast('The booking was not converted. Check your connection and try again.', 'error'),
)

/** What the buttons of a request do, and what the person is told about it. */

const underWay = new Set<BookingRequest>()

/**
 * Goes by object identity: a copy of the request would not count as under way.
 */
export const isUnderWay = (request: BookingRequest) => underWay.has(request)

export async function convert(request: BookingRequest): Promise<void> {
  // Three outcomes: undefined when the booked day has not passed and stands, a new day when one
  // was picked, and null when the person gave none, which ends the conversion.
  const newDay = hasPassed(request) ? await askForDay(request) : undefined
  if (newDay === null) return
  await once(request, async () => {
    const code = await conversion()
    // Without the code there is nothing to run; onDemand was given the message for that case.
    if (!code) return
    try {
      const { job, problems } = await code.convertBooking(request, newDay)
      // Problems do not undo the conversion: the job exists, so the success message follows them.
      for (const problem of problems) showToast(problem, 'error')
      showToast(`Job #${job.jobNumber} created from booking.`, 'success')
    } catch (error) {
      console.error('[Booking] not converted:', error)
      showToast(notConverted(request, error), 'error')
    }
  })
}

function notConverted(request: BookingRequest, error: unknown): string {
  // It may be this person who converted it, without hearing of it.
  if (request.status !== 'Pending') return messageOf(error)
  // The job is named only if the error counts as answered and findJob knows it. Otherwise the
  // general failure text is used.
  const job = !isUnanswered(error) && findJob(request.jobId)
  if (!job) return failureText('The booking was not converted.', error)
  return `Job #${job.jobNumber} was created, but the booking is not finished: ${messageOf(error)} Try it again from the request.`
}

export async function dismiss(request: BookingRequest): Promise<void> {
  let back: string
  try {
    // Read before the question, because the question states the amounts. If the deposit cannot be
    // read, nothing is asked or dismissed.
    back = whatGoesBack(await readDeposit(request, null))
  } catch (error) {
    return showToast(failureText('The booking was not dismissed.', error), 'error')
  }
  const sure = await TovrenaEditSheet.confirm({
    title: 'Dismiss request?',
    message: `Dismiss the booking request from ${request.fullName}?${back}`,
    confirmLabel: 'Dismiss',
    danger: true,
  })
  if (!sure) return
  await once(request, async () => {
    try {
      await dismissBooking(request)
      showToast('Booking dismissed.', 'success')
    } catch (error) {
      console.error('[Booking] not dismissed:', error)
      showToast(failureText('The booking was not dismissed.', error), 'error')
    }
  })
}

function whatGoesBack({ card, gift }: BookingDeposit): string {
  // Whoever gives money back has to know how much, also where amounts are hidden.
  const money = canDo('payments', 'update') ? formatMoney : fmtText
  // A card part of 50 and a gift part of 20 are joined by "and"; a part of 0 becomes false and is
  // filtered out. With neither, back is empty and the question ends after the name.
  const parts = [card > 0 && `${money(card)} to the card`, gift > 0 && `${money(gift)} to the gift card`]
  const back = parts.filter(Boolean).join(' and ')
  return back && ` The deposit goes back: ${back}.`
}

/** A colleague may have settled the request while the person was asked: the work finds that out, and tells it. */
async function once(request: BookingRequest, work: () => Promise<void>): Promise<void> {
  // Checked and added with no await in between, so two quick presses cannot both get through.
  if (underWay.has(request)) return
  // Kept from before the work, as a conversion that stops halfway can leave the request Pending
  // with a new jobId. The comparison after the write detects that.
  const { jobId } = request
  underWay.add(request)
  // Called after the request is added, and again once it is removed, so that what is drawn from
  // isUnderWay matches both states.
  changed()
  await records.bookings.write(request.id, work)
  underWay.delete(request)
  // "Finish converting" takes the place of the button that was pressed.
  if (request.jobId !== jobId && request.status === 'Pending') rest()
  changed()
}
