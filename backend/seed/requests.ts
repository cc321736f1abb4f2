/*
 * Inserts the demo business's online bookings and its estimates, which are stored in the table
 * `proposals`. Small local builders fill in the usual columns, and each row then overrides or adds
 * what makes it different. Dates count from the day of the seeding. Some rows point at jobs
 * planned in `plan.ts` through fixed ids, so service, day and lines have to agree with the plan
 * there. Sums are computed from the catalog entries, so they follow a change of price.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { packageLabel } from '../../src/shared/rules/catalog/catalog-names.ts'
import { includedTotal, items, totalOf } from '../../src/shared/rules/invoices/estimates.ts'
import { type CatalogEntry, CERAMIC, CHILD_SEAT, demoAddon, demoService } from './catalog.ts'
import { BOOKING, CUSTOMER, ESTIMATE, JOB, SHOP, TOKEN, VEHICLE } from './ids.ts'
import { SIGNATURE } from './photo.ts'
import { PLACES } from './places.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

/** What customers asked for online, and the estimates they were sent. */

const SEDAN = 'Cars/Sedans'

async function seedBookings(db: Database, calendar: Calendar): Promise<void> {
  // `more` is spread last and wins, which is how the shop booking replaces 'field'. A row without
  // a `status` gets the table's default. The mail name is the first name in lower case, 'angela'
  // for Angela Pruitt. The vehicle type is fixed to `SEDAN`, so the service passed in should be
  // one meant for sedans.
  const booking = (key: keyof typeof BOOKING, name: string, last4: string, service: CatalogEntry, more: Row): Row => ({
    id: BOOKING[key],
    business_id: DEMO_ID,
    full_name: name,
    phone: `(732) 555-${last4}`,
    email: `${name.split(' ')[0]?.toLowerCase()}@example.com`,
    location_type: 'field',
    vehicle_type: SEDAN,
    category: service.category,
    package: service.name,
    service_id: service.id,
    subtotal: service.price,
    total: service.price,
    receive_reminders: true,
    ...more,
  })
  const wash = demoService('premium', SEDAN)
  const leather = demoAddon('Leather Seat Conditioning')
  // Used for the total and for the deposit of a quarter. Multiplying by 25, rounding and dividing
  // by 100 gives whole cents: 200.50 becomes 5012.5, then 5013, then 50.13.
  const total = wash.price + leather.price
  // The answers repeat the question labels from `form_prefs` in `people.ts` word for word. `past`
  // matters for the first booking: when the seed runs before 7:00, it counts as made a minute ago
  // instead of later today.
  await insert(db, 'bookings', [
    booking('withDeposit', 'Angela Pruitt', '0151', wash, {
      address: PLACES.imani.address,
      vehicle: '2021 Toyota Camry',
      service_date: calendar.day(5),
      service_time: '1:00 PM',
      addons: [{ id: leather.id, name: leather.name, price: leather.price, regular_price: null }],
      addons_total: leather.price,
      total,
      deposit: Math.round(total * 25) / 100,
      square_payment_id: 'sqp_demo_booking',
      discount_code: 'SPRING10',
      answers: [
        { q: 'Is there a water tap outside?', a: 'Yes' },
        { q: 'Anything we should know?', a: 'Coffee stain on the passenger seat' },
      ],
      receive_offers: true,
      created_at: calendar.past(0, 7),
    }),
    booking('shop', 'Curtis Wyman', '0152', CERAMIC, {
      location_type: 'shop',
      shop_id: SHOP.main,
      vehicle: '2024 Mazda 3',
      service_regular_price: CERAMIC.regular,
      service_date: calendar.day(8),
      service_time: '9:00 AM',
      created_at: calendar.past(-1, 20),
    }),
    booking('converted', 'Leo Abernathy', '0130', wash, {
      address: PLACES.leo.address,
      vehicle: '2016 Ford Mustang',
      service_date: calendar.day(1),
      service_time: '9:00 AM',
      status: 'Converted',
      job_id: JOB.dayOne,
      created_at: calendar.past(-4, 15),
    }),
    booking('dismissed', 'Test Person', '0153', wash, {
      vehicle: 'Bicycle',
      service_date: calendar.day(-2),
      service_time: '8:00 AM',
      status: 'Dismissed',
      created_at: calendar.past(-6, 23),
    }),
  ])
}

async function seedEstimates(db: Database, calendar: Calendar): Promise<void> {
  // `regular_price` is added only when the entry has one; otherwise the key is absent from the
  // item. `more` comes last, so it can change quantity, tax or `optional`.
  const line = (id: string, entry: CatalogEntry, more: Row = {}): Row => ({
    id,
    name: packageLabel(entry.name),
    description: null,
    qty: 1,
    price: entry.price,
    optional: false,
    taxable: true,
    ...(entry.regular && { regular_price: entry.regular }),
    ...more,
  })
  // The letters given as ids need to be unique only within one estimate.
  const service = (id: string, entry: CatalogEntry) => line(id, entry, { service_id: entry.id })
  // Optional, so the customer chooses it, and the description leaves it out.
  const extra = (id: string, entry: CatalogEntry) => line(id, entry, { addon_id: entry.id, optional: true })
  // `day` is when the estimate was made, and it stays valid for 14 days after that. Owen's from
  // day -45 ran out on day -31, while Hannah's from day -2 is good until day 12. The description
  // joins the names of the lines that are not optional with a plus sign. No status is set here, so
  // Walt's draft takes the table's default.
  const estimate = (
    key: keyof typeof ESTIMATE,
    customer: keyof typeof CUSTOMER,
    name: string,
    day: number,
    lines: Row[],
    more: Row,
  ): Row => ({
    id: ESTIMATE[key],
    business_id: DEMO_ID,
    proposal_number: null,
    customer_id: CUSTOMER[customer],
    customer_name: name,
    customer_email: `${customer}@example.com`,
    items: lines,
    service_description: lines
      .filter((item) => !item.optional)
      .map((item) => item.name)
      .join(' + '),
    price: includedTotal({ items: lines }),
    valid_until: calendar.day(day + 14),
    created_at: calendar.past(day, 12),
    ...more,
  })
  const full = demoService('premium', 'Large SUVs/Trucks')
  const ozone = demoAddon('Ozone Treatment')
  // Exactly what Nora agreed to, kept apart so that the sum below covers these lines only. The
  // child seats are an extra by id but not optional, so they appear in the description. The letter
  // 'c' must stay with the ozone treatment, because `selected_options` refers to it.
  const approved = [
    service('a', demoService('essential', 'Mid-Size/Compact SUVs')),
    line('b', CHILD_SEAT, { addon_id: CHILD_SEAT.id, qty: 2, taxable: false }),
    extra('c', ozone),
  ]
  // The trim restoration, line 'd', is added to the row later and is not part of this sum, since
  // she did not select it. Both `accepted_total` and the deposit of a quarter come from here.
  const agreed = totalOf(items({ items: approved }))
  // 12.2 is 12:12 PM, twelve minutes after `created_at`. It has to be spread before a row's own
  // `status`, or 'Declined' and 'Accepted' would turn back into 'Sent'.
  const sent = (day: number) => ({ status: 'Sent', sent_at: calendar.past(day, 12.2) })
  await insert(db, 'proposals', [
    estimate('expired', 'owen', 'Owen Fairchild', -45, [service('a', demoService('essential', SEDAN))], {
      ...sent(-45),
      public_token: TOKEN.estimateExpired,
    }),
    estimate('declined', 'imani', 'Imani Brooks', -18, [service('a', full), extra('b', ozone)], {
      ...sent(-18),
      status: 'Declined',
      public_token: TOKEN.estimateDeclined,
      declined_at: calendar.at(-16, 18),
      decline_reason: 'We sold the car.',
    }),
    estimate('approved', 'nora', 'Nora Whitfield', -3, [...approved, extra('d', demoAddon('Black Trim Restoration'))], {
      ...sent(-3),
      status: 'Accepted',
      title: 'Ready for the road trip',
      notes: 'We bring our own water.',
      customer_phone: '(732) 555-0121',
      public_token: TOKEN.estimateApproved,
      vehicle: '2023 Toyota Highlander XLE',
      vehicle_id: VEHICLE.noraSuv,
      accepted_at: calendar.past(-1, 16),
      accepted_total: agreed,
      deposit_amount: Math.round(agreed * 25) / 100,
      signature_png: SIGNATURE,
      selected_options: ['c'],
      converted_to_job_id: JOB.nextWeek,
    }),
    estimate('sent', 'hannah', 'Hannah Lindqvist', -2, [service('a', CERAMIC), extra('b', ozone)], {
      ...sent(-2),
      title: 'Ceramic coating for the new car',
      public_token: TOKEN.estimateSent,
      vehicle: '2024 Toyota Camry',
      vehicle_id: VEHICLE.hannahSedan,
      customer_phone: '(732) 555-0129',
    }),
    estimate('draft', 'walt', 'Walt Jernigan', -1, [service('a', full)], { customer_email: null }),
  ])
}

export async function seedRequests(db: Database, calendar: Calendar): Promise<void> {
  // Awaited in turn, so a failed booking stops the seed before any estimate is written.
  await seedBookings(db, calendar)
  await seedEstimates(db, calendar)
}
