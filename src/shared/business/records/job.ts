import type { Row } from '../../platform/database.ts'
import { packageLabel } from '../../rules/catalog/catalog-names.ts'
import { normalizeStatus } from '../../rules/jobs/job-status.ts'
import { jobName, jobNumberText, nameForCustomer, vehiclesOfJob, vehiclesText } from '../../rules/jobs/job-words.ts'
import { assignedIds } from '../../rules/jobs/people.ts'
import { addedOnSite } from '../../rules/money/job-balance.ts'
import { isTakenBack } from '../../rules/money/receipt-choice.ts'
import { dateOfDay } from '../../rules/time/days.ts'
import { num, round2 } from '../../rules/values/cents.ts'
import { byCreation } from '../../rules/values/text.ts'
import { deviceToday } from '../today.ts'
import { CUSTOMER_COLUMNS, type CustomerRecord, type CustomerRow } from './customer.ts'
import { INVOICE_FIELDS, type InvoiceEntry, type InvoiceRow, invoiceEntryFromRow } from './invoice.ts'
import { PAYMENT_FIELDS, type PaymentEntry, type PaymentRow, paymentEntryFromRow } from './payment.ts'

/** Only the columns that screens use: a page may hold thousands of jobs. */
const JOB_FIELDS = [
  'id',
  'version',
  'created_at',
  'job_number',
  'customer_id',
  'contact_id',
  'notify_contact_ids',
  'title',
  'title_agreed',
  'category',
  'package',
  'service_id',
  'status',
  'source',
  'notes',
  'service_date',
  'service_time',
  'start_time',
  'end_time',
  'planned_minutes',
  'location_type',
  'shop_id',
  'service_address',
  'lat',
  'lng',
  'geocoded_address',
  'dropoff_date',
  'dropoff_time',
  'dropped_off_at',
  'to_confirm',
  'picked_up_at',
  'assigned_to',
  'assigned_employee_ids',
  'subtotal',
  'addons_total',
  'discount_total',
  'tax_total',
  'total',
  'deposit',
  'balance_due',
  'price_override',
  'price_override_reason',
  'vehicle',
] as const
const LINE_FIELDS = [
  'id',
  'vehicle_id',
  'vehicle',
  'kind',
  'service_id',
  'addon_id',
  'name',
  'qty',
  'unit_price',
  'list_price',
  'regular_price',
  'duration_minutes',
  'taxable',
  'priced_by',
  'sort',
] as const

/** Without the signature: it is large, and read only when an inspection is opened. */
const INSPECTION_FIELDS = [
  'id',
  'job_id',
  'phase',
  'marks',
  'checklist',
  'photos',
  'customer_present',
  'signed_name',
  'completed_at',
  'completed_by',
] as const

/** A job is never read without its lines and its money: it would ask for what was paid already. */
export const JOB_COLUMNS = [
  JOB_FIELDS.join(),
  'job_vehicles(vehicle_id,vehicle_type,sort)',
  'job_addons(id,created_at,name,price)',
  `job_items(${LINE_FIELDS.join()})`,
  'job_discounts(*)',
  'job_charges(*)',
  `payments(${PAYMENT_FIELDS.join()})`,
  `invoices(${INVOICE_FIELDS.join()})`,
].join()
/** For jobs whose customers may not be on the page yet. */
export const JOB_AND_CUSTOMER_COLUMNS = `${JOB_COLUMNS},customers(${CUSTOMER_COLUMNS})`
/** With everything that working on the job takes. */
export const WHOLE_JOB_COLUMNS = `${JOB_AND_CUSTOMER_COLUMNS},job_inspections(${INSPECTION_FIELDS.join()})`

export type JobRow = Pick<Row<'jobs'>, (typeof JOB_FIELDS)[number]> & {
  job_vehicles: Pick<Row<'job_vehicles'>, 'vehicle_id' | 'vehicle_type' | 'sort'>[]
  job_addons: Pick<Row<'job_addons'>, 'id' | 'created_at' | 'name' | 'price'>[]
  job_items: JobLineRow[]
  job_discounts: Row<'job_discounts'>[]
  job_charges: Row<'job_charges'>[]
  payments: PaymentRow[]
  invoices: InvoiceRow[]
  customers?: CustomerRow | null
  job_inspections?: JobInspection[]
}
export type JobInspection = Pick<Row<'job_inspections'>, (typeof INSPECTION_FIELDS)[number]>
type JobLineRow = Pick<Row<'job_items'>, (typeof LINE_FIELDS)[number]>

export type JobLine = Omit<JobLineRow, 'sort'>

export interface JobCustomer {
  name: string
  email: string
  phone: string
  stage: string | null
  createdAt: Date | null
}

export interface JobAuditEntry {
  message: string
  user: string
  date: Date
}

export interface JobRecord {
  id: string
  /** Goes up with every change. */
  version: number
  jobNumber: string
  paymentNumber: string

  customerId: string | null
  customerType: string
  customer: JobCustomer
  contactId: string | null
  notifyContactIds: string[]

  /** What it is called wherever the team reads of it. */
  name: string
  /** And wherever its customer does. */
  nameForCustomer: string
  /** The main thing that was ordered. */
  service: string
  category: string | null
  title: string
  serviceId: string | null
  items: JobLine[]
  /** Jobs from before lines existed. */
  addons: { name: string; price: number }[]
  /** The names of all its vehicles, or a dash. */
  vehicle: string
  vehicleNames: string[]
  /** The name that is stored with the job. */
  storedVehicle: string | null
  vehicleType: string
  vehicleIds: string[]
  firstIsGone: boolean
  vehicleRows: Row<'vehicles'>[]

  /** Where this job is done, when that is not the customer's own address. */
  serviceAddress: string | null
  /** The one that holds. */
  address: string
  lat: number | null
  lng: number | null
  geocodedAddress: string | null
  locationType: 'shop' | 'field'
  shopId: string | null

  date: Date
  /** Quotes may have no day yet; their `date` is then today. */
  undated: boolean
  time: string
  allDay: boolean
  plannedMinutes: number | null
  /** The plan until the job is in progress, then what was recorded. */
  startTime: string | null
  endTime: string | null
  dropoffDate: string | null
  dropoffTime: string | null
  droppedOffAt: string | null
  /** The confirmation that the customer still has to get, once the job has a time that is to come. */
  toConfirm: string | null
  pickedUpAt: string | null

  status: string
  source: string | null
  notes: string
  assignedEmployeeIds: string[]

  subtotal: number
  addonsTotal: number
  discountTotal: number
  taxTotal: number
  /** With what the work on site added, which is no part of the price in the database. */
  total: number
  priceOverride: { overridePrice: number; reason: string; originalTotal: number } | null
  discounts: Row<'job_discounts'>[]
  charges: Row<'job_charges'>[]
  payments: PaymentEntry[]
  /** Newest first. Which of them is meant, src/shared/rules/invoices/invoices-of-job.ts answers. */
  invoiceHistory: InvoiceEntry[]
  /** At most one for each phase. Missing until they were read, which lists of all jobs do without. */
  inspections?: JobInspection[]
  /** What was done to the job on this page; kept over reloads. */
  auditLog?: JobAuditEntry[]
}

/** Everything that the job's own rows tell, which come in no order. Its customer and vehicles are filled in by `fillFromCustomer`. */
export function mapJobRow(row: JobRow, firstSlot: string): JobRecord {
  const lines = [...row.job_items].sort(bySort)
  const vehicles = [...row.job_vehicles].sort(bySort)
  // A vehicle that an estimate only named is known by the job's text alone.
  const isOnlyNamed = !vehicles.length && !lines.some(({ vehicle }) => vehicle)
  const date = dateOfDay(row.service_date)
  const jobNumber = jobNumberText(row.job_number)
  const invoiceHistory = row.invoices.map(invoiceEntryFromRow)
  invoiceHistory.sort((a, b) => b.issueDate.getTime() - a.issueDate.getTime())

  return {
    id: row.id,
    version: row.version,
    jobNumber,
    paymentNumber: `PAY-${jobNumber}`,

    customerId: row.customer_id,
    customerType: 'person',
    customer: NO_CUSTOMER,
    contactId: row.contact_id,
    notifyContactIds: row.notify_contact_ids ?? [],

    name: jobName(row, lines),
    nameForCustomer: nameForCustomer(row, lines),
    service: packageLabel(row.package || row.category || ''),
    category: row.category,
    title: row.title || '',
    serviceId: row.service_id,
    items: lines.map((line) => lineFromRow(isOnlyNamed ? { ...line, vehicle: row.vehicle } : line)),
    addons: [...row.job_addons].sort(byCreation).map(({ name, price }) => ({ name, price: num(price) })),
    // The text outlives a vehicle that was deleted.
    vehicle: row.vehicle || '—',
    vehicleNames: row.vehicle ? [row.vehicle] : [],
    storedVehicle: row.vehicle,
    vehicleType: vehicles[0]?.vehicle_type || '',
    vehicleIds: vehicles.map(({ vehicle_id }) => vehicle_id),
    firstIsGone: num(vehicles[0]?.sort) > 0,
    vehicleRows: [],

    serviceAddress: row.service_address,
    address: row.service_address || '',
    lat: row.lat,
    lng: row.lng,
    geocodedAddress: row.geocoded_address,
    locationType: row.location_type === 'shop' ? 'shop' : 'field',
    shopId: row.shop_id,

    date: date ?? deviceToday(),
    undated: date === null,
    time: row.service_time || firstSlot,
    allDay: date !== null && !row.service_time,
    plannedMinutes: num(row.planned_minutes) > 0 ? num(row.planned_minutes) : null,
    startTime: row.start_time,
    endTime: row.end_time,
    dropoffDate: row.dropoff_date,
    dropoffTime: row.dropoff_time,
    droppedOffAt: row.dropped_off_at,
    toConfirm: row.to_confirm,
    pickedUpAt: row.picked_up_at,

    status: normalizeStatus(row.status),
    source: row.source,
    notes: row.notes || '',
    assignedEmployeeIds: assignedIds(row),

    ...jobMoney(row),
    payments: [
      // Managers read tips also where they may not see payments.
      ...(row.payments.some(({ payment_type }) => payment_type !== 'Tip') ? [] : unseenPayments(row)),
      ...row.payments
        .filter((payment) => !isTakenBack(payment))
        .sort(byCreation)
        .map(paymentEntryFromRow),
    ],
    invoiceHistory,
    ...(row.job_inspections && { inspections: row.job_inspections }),
  }
}

const bySort = (a: { sort: number | null }, b: { sort: number | null }) => num(a.sort) - num(b.sort)

/** People who may not see payments get none of them. What came in is known from the job: they don't ask for it again. */
function unseenPayments(row: JobRow): PaymentEntry[] {
  const { id, created_at, deposit, balance_due } = row
  const paid = Math.max(0, round2(totalOf(row) - num(balance_due)))
  const atBooking = Math.min(paid, num(deposit))
  const entry = (payment_type: string, amount: number) =>
    paymentEntryFromRow({
      id: `${id}-${payment_type}`,
      created_at,
      payment_type,
      amount,
      payment_method: '',
      payment_date: null,
      reference_number: null,
      notes: null,
      redemption_id: null,
      invoice_id: null,
    })
  return [entry('Deposit', atBooking), entry('Balance', round2(paid - atBooking))].filter(({ amount }) => amount > 0)
}

const NO_CUSTOMER: JobCustomer = { name: '', email: '', phone: '', stage: null, createdAt: null }

/** What a job shows of its customer follows the customer's record, whichever of the two was read last. */
export function fillFromCustomer(job: JobRecord, customer: CustomerRecord | undefined): void {
  if (!customer) return
  const vehicles = job.vehicleIds.flatMap((id) => customer.vehicles.find((vehicle) => vehicle.id === id) ?? [])
  const [first] = vehicles
  job.customerType = customer.customer_type || 'person'
  job.customer = {
    name: customer.full_name || '',
    email: customer.email || '',
    phone: customer.phone || '',
    stage: customer.stage,
    createdAt: customer.created_at ? new Date(customer.created_at) : null,
  }
  job.vehicleRows = vehicles
  const { storedVehicle, items } = job
  job.vehicleNames = vehiclesOfJob({ ...job, vehicle: storedVehicle, lines: items }, customer.vehicles)
  job.vehicle = vehiclesText(job.vehicleNames) || storedVehicle || '—'
  job.vehicleType ||= first?.vehicle_type || ''
  job.address = job.serviceAddress || customer.address || ''
}

const totalOf = ({ total, job_charges }: Pick<JobRow, 'total' | 'job_charges'>) =>
  round2(num(total) + addedOnSite(job_charges))

function jobMoney(row: JobRow) {
  const subtotal = num(row.subtotal)
  const addonsTotal = num(row.addons_total)
  return {
    subtotal,
    addonsTotal,
    discountTotal: num(row.discount_total),
    taxTotal: num(row.tax_total),
    total: totalOf(row),
    priceOverride:
      row.price_override === null
        ? null
        : {
            overridePrice: num(row.price_override),
            reason: row.price_override_reason || '',
            originalTotal: round2(subtotal + addonsTotal),
          },
    discounts: [...row.job_discounts].sort(byCreation),
    charges: [...row.job_charges].sort(byCreation),
  }
}

function lineFromRow(row: JobLineRow): JobLine {
  const optional = (value: number | null) => (value === null ? null : num(value))
  return {
    id: row.id,
    vehicle_id: row.vehicle_id,
    vehicle: row.vehicle,
    kind: row.kind,
    service_id: row.service_id,
    addon_id: row.addon_id,
    name: packageLabel(row.name),
    qty: num(row.qty) || 1,
    unit_price: num(row.unit_price),
    list_price: optional(row.list_price),
    regular_price: optional(row.regular_price),
    duration_minutes: optional(row.duration_minutes),
    taxable: row.taxable !== false,
    priced_by: row.priced_by,
  }
}

/** For rules that read the day: the lists' stand-in for a missing one is not told as the job's date. */
export function withTrueDates(jobs: readonly JobRecord[]): (Omit<JobRecord, 'date'> & { date: Date | null })[] {
  return jobs.map((job) => (job.undated ? { ...job, date: null } : job))
}
