import type { BookingRequest } from '../../shared/business/records/booking.ts'
import type { NewRow, Row } from '../../shared/platform/database.ts'
import type { BookRow } from '../../shared/rules/customers/address-book.ts'
import { lastName } from '../../shared/rules/jobs/job.ts'
import type { Catalog, JobLineItem } from '../../shared/rules/jobs/job-items.ts'
import { JOB_SOURCE } from '../../shared/rules/jobs/job-source.ts'
import { placeColumns } from '../../shared/rules/jobs/place.ts'
import { marketingOptIn } from '../../shared/rules/messages/sms.ts'
import { answersNote } from '../../shared/rules/settings/prefs.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { round2 } from '../../shared/rules/values/cents.ts'
import { fold } from '../../shared/rules/values/text.ts'
import { label, parseTyped } from '../../shared/rules/vehicles/vehicle-info.ts'
import { bookedLines } from './booked-lines.ts'
import type { BookingDeposit } from './booking-deposit.ts'

/**
 * What a booking request becomes. The new rows take the request's own id: whoever converts it, and however often a
 * broken conversion is started again, the database lets in one customer, one vehicle and one job.
 */

export function newCustomer(
  request: BookingRequest,
  defaults: { default_reminders: boolean; default_offers: boolean },
): NewRow<'customers'> & { id: string } {
  return {
    id: request.id,
    full_name: request.fullName,
    last_name: lastName(request.fullName) || null,
    phone: request.phone.trim() || null,
    email: request.email.trim() || null,
    address: request.address,
    receive_reminders: defaults.default_reminders,
    receive_offers: defaults.default_offers,
    ...marketingOptIn(request.receiveOffers, null),
  }
}

export function newJob(
  request: BookingRequest,
  customer: BookRow & { id: string },
  deposit: BookingDeposit,
  assigned: string[] = [],
  isDoneAtShop = false,
): NewRow<'jobs'> {
  const atShop = isDoneAtShop || (request.locationType === 'shop' && request.shopId !== null)
  return {
    id: request.id,
    customer_id: customer.id,
    category: request.category,
    package: request.package,
    service_date: dayOfDate(request.serviceDate),
    service_time: request.serviceTime || null,
    subtotal: request.subtotal,
    addons_total: request.addonsTotal,
    total: request.total,
    deposit: deposit.total,
    balance_due: round2(request.total - deposit.total),
    payment_status: deposit.total > 0 ? 'Deposit Paid' : 'Unpaid',
    status: 'Confirmed',
    notes: answersNote(request.answers),
    source: JOB_SOURCE.booking,
    assigned_to: assigned[0] ?? null,
    assigned_employee_ids: assigned,
    ...placeColumns({ ...request, locationType: atShop ? 'shop' : 'field' }, customer),
  }
}

/** The customer's vehicle that the booking names, if it is known already. */
export function knownVehicle<V extends Row<'vehicles'>>(request: BookingRequest, vehicles: readonly V[]) {
  return vehicles.find((vehicle) => fold(label(vehicle)) === fold(request.vehicle))
}

export function newVehicle(request: BookingRequest, customerId: string, isFirst: boolean): NewRow<'vehicles'> {
  return {
    id: request.id,
    customer_id: customerId,
    display_name: request.vehicle.trim(),
    ...parseTyped(request.vehicle),
    vehicle_type: request.vehicleType || null,
    is_default: isFirst,
  }
}

/** The job's lines at the booked prices, on the booked vehicle. */
export const newLines = (request: BookingRequest, vehicleId: string | null, catalog: Catalog): JobLineItem[] =>
  bookedLines(request, catalog).map((line) => ({ ...line, vehicle_id: vehicleId }))
