/*
 * Turns a job row with its embedded children into the `JobRecord` that the console works with.
 * `mapJobRow` does it in one pass: it sorts the lines, settles the day and the assigned people,
 * and leaves the amounts to `jobMoney` and each line to `lineFromRow`. Payments and invoices are
 * not part of the row, so a fresh record starts with an empty list and a placeholder for them.
 * Database ids become page-local numbers through two `LocalIds` that live as long as the module.
 */
import type { Row } from '../../../shared/platform/database.ts'
import { packageLabel } from '../../../shared/rules/catalog-names.ts'
import { num, round2 } from '../../../shared/rules/cents.ts'
import { dateOfDay } from '../../../shared/rules/days.ts'
import { normalizeStatus } from '../../../shared/rules/job-status.ts'
import { label as vehicleLabel } from '../../../shared/rules/vehicle-info.ts'
import { LocalIds } from '../local-ids.ts'
import { today } from '../today.ts'
import { type InvoiceEntry, noInvoice } from './invoice.ts'
import type { PaymentEntry } from './payment.ts'

/** The columns and children that the console reads of every job. */
export const JOB_COLUMNS =
  '*,customers(*),job_vehicles(*,vehicles(*)),job_addons(*),job_discounts(*),job_items(*),job_charges(*)'
/** For single jobs, whose customer may be new to the console. */
export const JOB_AND_CUSTOMER_COLUMNS = JOB_COLUMNS.replace('customers(*)', 'customers(*,vehicles(*))')

/**
 * The nested keys have to match the embeds in `JOB_COLUMNS`. The select is a plain string and its
 * result is cast to this type, so the compiler doesn't notice when the two part ways.
 */
export type JobRow = Row<'jobs'> & {
  customers: Row<'customers'> | null
  job_vehicles: (Row<'job_vehicles'> & { vehicles: Row<'vehicles'> | null })[]
  job_addons: Row<'job_addons'>[]
  job_discounts: Row<'job_discounts'>[]
  job_items: Row<'job_items'>[]
  job_charges: Row<'job_charges'>[]
}

export type JobLine = Omit<Row<'job_items'>, 'business_id' | 'created_at' | 'job_id' | 'sort'>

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
  /** Known to lists and page elements; stays the same for the life of the page. */
  id: number
  /** The database id; null until the first write came back. */
  supabaseId: string | null
  jobNumber: string
  paymentNumber: string

  customerId: string | null
  customerType: string
  customer: JobCustomer
  contactId: string | null
  notifyContactIds: string[]

  service: string
  category: string | null
  title: string
  serviceId: string | null
  /** "Full Detail +2 more" for a job with several lines. */
  serviceSummary: string | null
  /**
   * In the order of their `sort` column; empty for a job without lines.
   */
  items: JobLine[]
  /** Jobs from before lines existed. */
  addons: { name: string; price: number }[]
  vehicle: string
  vehicleType: string
  vehicleRows: Row<'vehicles'>[]

  address: string
  lat: number | null
  lng: number | null
  geocodedAddress: string | null
  /**
   * Whatever the row holds other than 'shop' counts as 'field'.
   */
  locationType: 'shop' | 'field'
  shopId: string | null

  date: Date
  /** Quotes may have no day yet; their `date` is then today. */
  undated: boolean
  time: string
  /**
   * The job has a day but no time. `time` then holds the first slot as a fallback, so look here
   * before taking `time` at its word. An undated job is not all-day.
   */
  allDay: boolean
  /**
   * Null when nothing above zero is planned.
   */
  plannedMinutes: number | null
  dropoffDate: string | null
  dropoffTime: string | null
  droppedOffAt: string | null
  pickedUpAt: string | null

  status: string
  source: string | null
  notes: string
  assignedUuids: string[]
  /**
   * The same people as `assignedUuids`, in the same order, by their page-local numbers.
   */
  assignedEmployeeIds: number[]

  subtotal: number
  addonsTotal: number
  discountTotal: number
  feesTotal: number
  taxTotal: number
  total: number
  /**
   * Null without an override; an override of 0 is a real one.
   */
  priceOverride: { overridePrice: number; reason: string; originalTotal: number } | null
  discounts: Row<'job_discounts'>[]
  charges: Row<'job_charges'>[]
  /**
   * Empty after `mapJobRow`, since payments are read from a table of their own.
   */
  payments: PaymentEntry[]
  /** The newest invoice, or a placeholder. */
  invoice: InvoiceEntry
  /** Newest first. */
  invoiceHistory: InvoiceEntry[]
  /** What was done to the job on this page; kept over reloads. */
  auditLog?: JobAuditEntry[]
}

const jobIds = new LocalIds()
/**
 * Shared, so that other modules reach the same number for an employee as the jobs do.
 */
export const employeeIds = new LocalIds()

/**
 * `firstSlot` stands in as the time of a job that has none.
 */
export function mapJobRow(row: JobRow, firstSlot: string): JobRecord {
  const customer = row.customers
  // A job vehicle whose vehicle is null is left out, so this list can be shorter than
  // `job_vehicles`.
  const vehicleRows = row.job_vehicles.flatMap(({ vehicles }) => (vehicles ? [vehicles] : []))
  const firstVehicle = vehicleRows[0]
  // Sorts a copy, because `sort` would reorder the row's own array.
  const lines = [...row.job_items].sort((a, b) => num(a.sort) - num(b.sort))
  const date = dateOfDay(row.service_date)
  // Job 7 becomes '007' and its payment number 'PAY-007'; 1234 stays as it is.
  const jobNumber = String(row.job_number).padStart(3, '0')
  // The list wins over the single `assigned_to`. Its length is tested because an empty array is
  // truthy and would hide that one person.
  const assignedUuids = row.assigned_employee_ids?.length
    ? row.assigned_employee_ids
    : row.assigned_to
      ? [row.assigned_to]
      : []

  return {
    id: jobIds.of(row.id),
    supabaseId: row.id,
    jobNumber,
    paymentNumber: `PAY-${jobNumber}`,

    customerId: row.customer_id,
    customerType: customer?.customer_type || 'person',
    customer: {
      name: customer?.full_name || '',
      email: customer?.email || '',
      phone: customer?.phone || '',
      stage: customer?.stage ?? null,
      createdAt: customer?.created_at ? new Date(customer.created_at) : null,
    },
    contactId: row.contact_id,
    notifyContactIds: row.notify_contact_ids ?? [],

    service: packageLabel(row.package || row.category || ''),
    category: row.category,
    title: row.title || '',
    serviceId: row.service_id,
    serviceSummary: summaryOf(lines),
    items: lines.map(lineFromRow),
    addons: row.job_addons.map(({ name, price }) => ({ name, price: num(price) })),
    vehicle: firstVehicle && hasName(firstVehicle) ? vehicleLabel(firstVehicle) : '—',
    vehicleType: row.job_vehicles[0]?.vehicle_type || firstVehicle?.vehicle_type || '',
    vehicleRows,

    address: row.service_address || customer?.address || '',
    lat: row.lat,
    lng: row.lng,
    geocodedAddress: row.geocoded_address,
    locationType: row.location_type === 'shop' ? 'shop' : 'field',
    shopId: row.shop_id,

    date: date ?? today(),
    undated: date === null,
    time: row.service_time || firstSlot,
    allDay: date !== null && !row.service_time,
    plannedMinutes: num(row.planned_minutes) > 0 ? num(row.planned_minutes) : null,
    dropoffDate: row.dropoff_date,
    dropoffTime: row.dropoff_time,
    droppedOffAt: row.dropped_off_at,
    pickedUpAt: row.picked_up_at,

    status: normalizeStatus(row.status),
    source: row.source,
    notes: row.notes || '',
    assignedUuids,
    assignedEmployeeIds: assignedUuids.map((id) => employeeIds.of(id)),

    ...jobMoney(row),
    payments: [],
    invoice: noInvoice(new Date(row.created_at), date ?? today()),
    invoiceHistory: [],
  }
}

/**
 * The total is taken as stored and not added up again. `originalTotal` covers the lines and addons
 * alone: with a subtotal of 100, addons of 25.5 and an override of 110 it is 125.5, whatever the
 * discounts, fees and tax are.
 */
function jobMoney(row: JobRow) {
  const subtotal = num(row.subtotal)
  const addonsTotal = num(row.addons_total)
  return {
    subtotal,
    addonsTotal,
    discountTotal: num(row.discount_total),
    feesTotal: num(row.fees_total),
    taxTotal: num(row.tax_total),
    total: num(row.total),
    priceOverride:
      row.price_override === null
        ? null
        : {
            overridePrice: num(row.price_override),
            reason: row.price_override_reason || '',
            originalTotal: round2(subtotal + addonsTotal),
          },
    discounts: [...row.job_discounts].sort((a, b) => (a.created_at < b.created_at ? -1 : 1)),
    charges: row.job_charges,
  }
}

/**
 * A quantity of 0 counts as 1, and a line is taxable unless the row says false outright.
 */
function lineFromRow(row: Row<'job_items'>): JobLine {
  // Keeps null apart from 0: no list price is something else than a list price of nothing.
  const optional = (value: number | null) => (value === null ? null : num(value))
  return {
    id: row.id,
    vehicle_id: row.vehicle_id,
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
  }
}

/**
 * With an addon first, then the service 'Full Detail' and another addon, the answer is 'Full
 * Detail +2 more'. If no line is a service, the first one gives the name.
 */
function summaryOf(lines: Row<'job_items'>[]): string | null {
  if (lines.length < 2) return null
  const main = lines.find(({ kind }) => kind === 'service') ?? lines[0]
  return `${packageLabel(main?.name ?? '')} +${lines.length - 1} more`
}

/**
 * One of the four is enough; a vehicle without any is shown as a dash.
 */
function hasName(vehicle: Row<'vehicles'>): boolean {
  return Boolean(vehicle.year || vehicle.make || vehicle.model || vehicle.display_name)
}

/** For rules that read the day: the lists' stand-in for a missing one is not told as the job's date. */
export function withTrueDates(jobs: readonly JobRecord[]): (Omit<JobRecord, 'date'> & { date: Date | null })[] {
  // Only undated jobs are copied. The others are the very records that were passed in, so changing
  // one changes the original.
  return jobs.map((job) => (job.undated ? { ...job, date: null } : job))
}
