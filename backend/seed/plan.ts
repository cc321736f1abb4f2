/*
 * Describes the demo's jobs as plain data, with dates counted in days from today, and writes
 * nothing to the database itself. Most plans are fixed lists, built with `service` and `addon`,
 * which fetch catalog entries while the module loads. `routineJobs` generates the everyday work
 * around them, and it needs the calendar because the number of jobs depends on the weekday.
 * `demoJobs` joins everything into one list; `TEST_JOBS` is exported separately for the small seed
 * and is also part of the full one.
 */
import { JOB_SOURCE } from '../../src/shared/rules/jobs/job-source.ts'
import { weekdayOf } from '../../src/shared/rules/time/days.ts'
import { type CatalogEntry, CERAMIC, CHILD_SEAT, demoAddon, demoService, FLEET_WASH } from './catalog.ts'
import { CONTACT, type CUSTOMER, EMPLOYEE, JOB, SHOP, seedId, type VEHICLE } from './ids.ts'
import type { PlaceName } from './places.ts'
import type { Calendar, Row } from './rows.ts'

/** Which jobs the demo business has; `jobs.ts` turns these plans into rows. */

export interface Line {
  vehicle?: keyof typeof VEHICLE
  /**
   * The catalog entry itself, not its name; its price holds unless `price` below is set.
   */
  entry: CatalogEntry
  /**
   * Set for extras such as pet hair removal; left out for the main service of a vehicle.
   */
  addon?: boolean
  qty?: number
  /** What was agreed instead of the catalog's price. */
  price?: number
}

/**
 * Customers, vehicles and people are named by their keys in `ids.ts`, so a misspelt one fails the
 * type check. Only `id` and the columns in `more` hold finished values.
 */
export interface Plan {
  /**
   * Must differ between all plans of a seed. The fixed plans take it from `JOB`, the routine ones
   * compute it with `seedId`.
   */
  id: string
  customer: keyof typeof CUSTOMER
  /** Days from today; without one the job has no date yet. */
  day?: number
  /** On the business's clock, 13.5 = 1:30 PM; without one the job lasts all day. */
  hour?: number
  /**
   * The plans here keep status and day in step: 'Completed' lies before today, 'Confirmed' is
   * today or later, and a 'Quote' has no day. One job from yesterday is still 'In Progress'.
   */
  status: 'Quote' | 'Confirmed' | 'In Progress' | 'Completed' | 'Cancelled'
  /**
   * Left out when nobody is assigned, as with the quotes and today's job at 17:00.
   */
  people?: (keyof typeof EMPLOYEE)[]
  /**
   * May be empty: the old quote has no lines and brings its title, package and amounts in `more`
   * instead.
   */
  lines: Line[]
  /** Where, when not at the customer's own address. */
  place?: PlaceName
  /** Further columns of the job. */
  more?: Row
  /** How a routine job was paid; the others' payments are told one by one in `money.ts`. */
  paidBy?: string
}

/**
 * The type selects the catalog entry and is passed by hand, so it has to suit the vehicle and be
 * the same wherever that vehicle appears: 'noraSuv' goes with `SUV` each time.
 */
const service = (vehicle: keyof typeof VEHICLE, name: string, type: string): Line => ({
  vehicle,
  entry: demoService(name, type),
})
/**
 * Looked up by name alone, because no vehicle type is needed for an extra.
 */
const addon = (vehicle: keyof typeof VEHICLE, name: string): Line => ({ vehicle, entry: demoAddon(name), addon: true })

/**
 * These have to be spelled as the catalog spells its vehicle types, since `demoService` receives
 * them as they are.
 */
const SEDAN = 'Cars/Sedans'
const SUV = 'Mid-Size/Compact SUVs'
const LARGE = 'Large SUVs/Trucks'

/** The jobs of the small seed that most tests start from. */
export const TEST_JOBS: Plan[] = [
  {
    id: JOB.todayConfirmed,
    customer: 'nora',
    day: 0,
    hour: 8,
    status: 'Confirmed',
    people: ['tech'],
    lines: [
      service('noraSuv', 'premium', SUV),
      addon('noraSuv', 'Pet Hair Removal'),
      service('noraClassic', 'essential', SEDAN),
    ],
    more: { notes: 'Please start with the blue SUV.' },
  },
  {
    id: JOB.todayInProgress,
    customer: 'siobhan',
    day: 0,
    hour: 10,
    status: 'In Progress',
    people: ['tech', 'tech2'],
    lines: [service('siobhanHatch', 'premium', SEDAN), addon('siobhanHatch', 'Leather Seat Conditioning')],
  },
  { id: JOB.quote, customer: 'priya', status: 'Quote', lines: [service('priyaSedan', 'essential', SEDAN)] },
]

/**
 * Two of these plans have a counterpart in `requests.ts` and must change together with it.
 * `JOB.dayOne` is Leo's converted booking, tomorrow at 9:00 with the premium service.
 * `JOB.nextWeek` carries the lines Nora accepted: the service, two child seats and the ozone
 * treatment, but not the trim restoration she was also offered. A price can differ from the
 * catalog in two ways: `price` on one line, 350 for Victor's truck, or `price_override` for the
 * whole job, 249 for Ruth.
 */
const NOTABLE_JOBS: Plan[] = [
  ...TEST_JOBS,
  {
    id: JOB.imported,
    customer: 'ruth',
    day: -40,
    hour: 9,
    status: 'Completed',
    people: ['former'],
    lines: [service('ruthSedan', 'essential', SEDAN)],
    more: { source: JOB_SOURCE.imported, location_type: 'shop', shop_id: SHOP.garage },
    paidBy: 'Check',
  },
  {
    id: JOB.pastDue,
    customer: 'ruth',
    day: -12,
    hour: 9,
    status: 'Completed',
    people: ['tech2'],
    lines: [service('ruthSedan', 'premium', SEDAN)],
  },
  {
    id: JOB.justPastDue,
    customer: 'priya',
    day: -9,
    hour: 15,
    status: 'Completed',
    people: ['contractor'],
    lines: [service('priyaSedan', 'exterior', SEDAN)],
  },
  {
    id: JOB.fleetUnpaid,
    customer: 'bayline',
    day: -6,
    hour: 13,
    status: 'Completed',
    people: ['contractor'],
    lines: [
      { vehicle: 'fleet2', entry: FLEET_WASH },
      { vehicle: 'fleet3', entry: FLEET_WASH },
    ],
    more: { title: 'Monthly fleet wash', sold_by_ids: [EMPLOYEE.manager] },
  },
  {
    id: JOB.paidByCard,
    customer: 'grace',
    day: -3,
    hour: 9,
    status: 'Completed',
    people: ['tech', 'tech2'],
    lines: [service('graceVan', 'premium', 'Minivans'), addon('graceVan', 'Ozone Treatment')],
    more: { tip_mode: 'equal' },
  },
  {
    id: JOB.leftRunning,
    customer: 'leo',
    day: -1,
    hour: 14,
    status: 'In Progress',
    people: ['contractor'],
    lines: [service('leoCoupe', 'essential', SEDAN)],
  },
  {
    id: JOB.cancelled,
    customer: 'dale',
    day: -1,
    hour: 9,
    status: 'Cancelled',
    people: ['tech'],
    lines: [service('daleSuv', 'essential', LARGE)],
  },
  {
    id: JOB.todayShop,
    customer: 'victor',
    day: 0,
    hour: 13,
    status: 'Confirmed',
    people: ['manager'],
    lines: [{ vehicle: 'victorTruck', entry: CERAMIC }],
    more: { location_type: 'shop', shop_id: SHOP.main },
  },
  {
    id: JOB.todayCompany,
    customer: 'bayline',
    day: 0,
    hour: 15,
    status: 'Confirmed',
    people: ['tech'],
    lines: [{ vehicle: 'fleet1', entry: FLEET_WASH }],
    more: { contact_id: CONTACT.dispatch, notify_contact_ids: [CONTACT.accounts] },
  },
  {
    id: JOB.todayAllDay,
    customer: 'owen',
    day: 0,
    status: 'Confirmed',
    people: ['tech2'],
    lines: [service('owenSuv', 'essential', SUV)],
    more: { notes: 'Any time today works; the keys are in the lock box.' },
  },
  {
    id: JOB.todayUnassigned,
    customer: 'imani',
    day: 0,
    hour: 17,
    status: 'Confirmed',
    lines: [service('imaniSuv', 'essential', SUV)],
  },
  {
    id: JOB.dayOne,
    customer: 'leo',
    day: 1,
    hour: 9,
    status: 'Confirmed',
    people: ['tech'],
    lines: [service('leoCoupe', 'premium', SEDAN)],
    more: { source: JOB_SOURCE.booking },
  },
  {
    id: JOB.overridden,
    customer: 'ruth',
    day: 2,
    hour: 11,
    status: 'Confirmed',
    people: ['tech2'],
    lines: [service('ruthSedan', 'premium', SEDAN)],
    more: { price_override: 249, price_override_reason: 'Price match' },
  },
  {
    id: JOB.travelAndTax,
    customer: 'dale',
    day: 3,
    hour: 13,
    status: 'Confirmed',
    people: ['tech', 'contractor'],
    lines: [service('daleSuv', 'premium', LARGE), addon('daleSuv', 'Sap/Tar Removal')],
  },
  {
    id: JOB.giftDeposit,
    customer: 'marcus',
    day: 4,
    hour: 8,
    status: 'Confirmed',
    people: ['tech2'],
    lines: [service('marcusTruck', 'essential', 'Small Trucks')],
    more: { source: JOB_SOURCE.booking },
  },
  {
    id: JOB.daySix,
    customer: 'victor',
    day: 6,
    hour: 10,
    status: 'Confirmed',
    people: ['contractor'],
    lines: [{ ...service('victorTruck', 'premium', LARGE), price: 350 }],
    more: { title: 'Truck before the trade show' },
  },
  {
    id: JOB.nextWeek,
    customer: 'nora',
    day: 9,
    hour: 9,
    status: 'Confirmed',
    people: ['tech'],
    // As its customer approved it online.
    lines: [
      service('noraSuv', 'essential', SUV),
      { vehicle: 'noraSuv', entry: CHILD_SEAT, addon: true, qty: 2 },
      addon('noraSuv', 'Ozone Treatment'),
    ],
    place: 'noraOffice',
    more: { title: 'Ready for the road trip', title_agreed: true, created_by: null },
  },
  {
    id: JOB.oldQuote,
    customer: 'hannah',
    status: 'Quote',
    lines: [],
    more: {
      title: 'Interior before the move',
      category: 'interior',
      package: 'interior',
      subtotal: 239.99,
      addons_total: 50,
    },
  },
]

/** Done and settled, each in a way of its own; `settled-jobs.ts` tells how. */
const SETTLED_JOBS: Plan[] = [
  {
    id: JOB.twoInvoices,
    customer: 'dale',
    day: -36,
    hour: 15,
    status: 'Completed',
    people: ['contractor'],
    lines: [service('daleSuv', 'premium', LARGE)],
  },
  {
    id: JOB.cardAndGift,
    customer: 'victor',
    day: -30,
    hour: 15,
    status: 'Completed',
    people: ['contractor'],
    lines: [service('victorTruck', 'premium', LARGE)],
  },
  {
    id: JOB.overpaid,
    customer: 'walt',
    day: -22,
    hour: 15,
    status: 'Completed',
    people: ['contractor'],
    lines: [service('waltTruck', 'interior', LARGE)],
  },
  {
    id: JOB.partlyRefunded,
    customer: 'imani',
    day: -18,
    hour: 15,
    status: 'Completed',
    people: ['contractor'],
    lines: [service('imaniSuv', 'essential', SUV), { vehicle: 'imaniSuv', entry: CHILD_SEAT, addon: true, qty: 2 }],
  },
]

/**
 * Taken in turn by `routineJobs`, starting again after the eleventh. The `Line` objects are shared
 * by every job made from them, so code that reads the plans must not modify them.
 */
const ROUTINE: [customer: keyof typeof CUSTOMER, line: Line][] = [
  ['priya', service('priyaSedan', 'essential', SEDAN)],
  ['victor', service('victorTruck', 'essential', LARGE)],
  ['owen', service('owenSuv', 'premium', SUV)],
  ['nora', service('noraSuv', 'essential', SUV)],
  ['marcus', service('marcusTruck', 'premium', 'Small Trucks')],
  ['siobhan', service('siobhanHatch', 'essential', SEDAN)],
  ['imani', service('imaniSuv', 'essential', SUV)],
  ['leo', service('leoCoupe', 'exterior', SEDAN)],
  ['walt', service('waltTruck', 'interior', LARGE)],
  ['grace', service('graceVan', 'essential', 'Minivans')],
  ['dale', service('daleSuv', 'exterior', LARGE)],
]
/**
 * 'Cash' is listed twice, so it comes up twice as often as each of the others.
 */
const METHODS = ['Zelle', 'Cash', 'Check', 'Cash', 'Other']
/**
 * The order is a priority, since days with fewer jobs take slots from the front. The contractor
 * therefore works only on days with three jobs, at 9:30, which leaves the 15:00 start of the
 * settled jobs free.
 */
const SLOTS: [hour: number, person: keyof typeof EMPLOYEE][] = [
  [8, 'tech'],
  [13, 'tech2'],
  [9.5, 'contractor'],
]
/** Jobs of a usual day, Sunday to Saturday. */
const BUSY = [0, 1, 2, 2, 3, 3, 2]

/** The everyday work around the notable jobs. The next eight days are left as they are, for tests to count on. */
function routineJobs(calendar: Calendar): Plan[] {
  // Its length doubles as the running number that decides id, customer and payment method.
  const jobs: Plan[] = []
  for (let day = -35; day <= 24; day++) {
    // Leaves out yesterday up to nine days ahead, so those days hold the notable jobs alone.
    if (day > -2 && day < 10) continue
    // A Thursday gives 3 and keeps all slots; a Sunday gives 0, and the empty list adds no job.
    const slots = SLOTS.slice(0, BUSY[weekdayOf(calendar.day(day))])
    // Days ahead get at most one job, the 8:00 slot of 'tech'; past days use all slots of their
    // weekday.
    for (const [hour, person] of day > 0 ? slots.slice(0, 1) : slots) {
      // The remainder keeps the index between 0 and 10, which is what the cast relies on.
      const [customer, line] = ROUTINE[jobs.length % ROUTINE.length] as (typeof ROUTINE)[number]
      // The length is read before the push, so all fields see the same number. With 12 jobs in the
      // list, the next gets number 113, Victor's line and, if it lies in the past, 'Check'. Number
      // and customer always go together, but the day depends on the weekday of the seeding.
      jobs.push({
        id: seedId(10, 101 + jobs.length),
        customer,
        day,
        hour,
        status: day < 0 ? 'Completed' : 'Confirmed',
        people: [person],
        lines: [line],
        paidBy: day < 0 ? METHODS[jobs.length % METHODS.length] : undefined,
      })
    }
  }
  return jobs
}

export function demoJobs(calendar: Calendar): Plan[] {
  // The list is not sorted by date. It already contains `TEST_JOBS`, so inserting those as well
  // would repeat their ids.
  return [...NOTABLE_JOBS, ...SETTLED_JOBS, ...routineJobs(calendar)]
}
