/*
 * Fills the tables for businesses, login accounts, employees and pay, one awaited insert after
 * another. `businesses()` and `EMPLOYEES` hold the data; `seedPeople` turns them into rows, with
 * fixed ids from `ids.ts` and moments from the calendar. An account and its employee rows meet
 * through the same email address, which both build with `mail`. Businesses go in first because
 * later rows name their `business_id`, and the pay history update comes last because it reads the
 * employees' `created_at`.
 */
import { DEMO_ID, demoSettings } from '../../src/shared/platform/demo-tenant.ts'
import { AUTOMATIC_TEXTS } from '../../src/shared/rules/messages/automatic.ts'
import { hashPassword } from '../server/passwords.ts'
import { LOGO_LINK, VEHICLE_TYPES } from './catalog.ts'
import { EMPLOYEE, PASSWORD, USER } from './ids.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

const mail = (name: string) => `${name}@example.com`

/**
 * The bookings in `requests.ts` spell their `service_time` the same way, for example '1:00 PM', so
 * a change of format here has to be made there too.
 */
const LABELS = ['8:00 AM', '9:00 AM', '10:00 AM', '11:00 AM', '12:00 PM', '1:00 PM', '2:00 PM', '3:00 PM', '4:00 PM']

/**
 * The rows carry different columns, and `insert` groups them by column set: the demo business,
 * Harbor and the four short rows make three statements. A column missing from a row gets the
 * table's default, whereas `booking_url: null` really stores null.
 */
function businesses(): Row[] {
  // Spread first into the demo row, so that columns written after it replace values of the same
  // name.
  const settings = demoSettings('')
  // The mail name has to match the owner's entry in `EMPLOYEES`: 'fresh' gives 'fresh.owner' in
  // both places.
  const single = (business_id: string, status: string, name: string) => ({
    business_id,
    status,
    name,
    email: mail(`${business_id}.owner`),
  })
  return [
    {
      ...settings,
      website: 'https://demo-detailing.example.com',
      // Without these the pages use the address they were opened at, whatever port that is.
      booking_url: null,
      admin_url: null,
      technician_url: null,
      email: mail('hello'),
      notification_email: mail('owner'),
      phone: '(732) 555-0100',
      address: '12 Harbor Street',
      city: 'Port Ellery',
      state: 'NJ',
      zip: '08799',
      logo_url: LOGO_LINK,
      vehicle_types: VEHICLE_TYPES,
      available_days: ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'],
      available_time_slots: LABELS,
      booking_capacity: 2,
      booking_min_days_ahead: 1,
      booking_settings_confirmed: true,
      setup_complete: true,
      travel_fee_default: 25,
      review_url: 'https://reviews.example.com/demo-detailing',
      locale_prefs: { timezone: 'America/New_York' },
      referral_prefs: {
        enabled: true,
        new_kind: 'percent',
        new_value: 10,
        referrer_kind: 'fixed',
        referrer_value: 25,
      },
      form_prefs: {
        questions: [
          { id: 'water', label: 'Is there a water tap outside?', type: 'yesno', required: true, options: [] },
          { id: 'notes', label: 'Anything we should know?', type: 'long', required: false, options: [] },
        ],
      },
      past_due_prefs: { enabled: true, first_after_days: 1, every_days: 7, max_sends: 3, channel: 'email' },
      fee_prefs: { saved: [{ name: 'Travel fee', mode: 'fixed', value: 25 }] },
      sms_toggles: Object.fromEntries(AUTOMATIC_TEXTS.map(({ key }) => [key, true])),
      square_enabled: true,
      square_environment: 'sandbox',
      square_app_id: 'sandbox-sq0idb-demo',
      square_location_id: 'L-DEMO',
      twilio_enabled: true,
      twilio_phone: '+17325550100',
    },
    {
      business_id: 'harbor',
      status: 'approved',
      name: 'Harbor Auto Spa',
      email: mail('harbor.owner'),
      phone: '(619) 555-0180',
      address: '88 Wharf Road',
      city: 'Bellmar',
      state: 'CA',
      zip: '92199',
      primary_color: '#14532d',
      secondary_color: '#0ea5e9',
      accent_color: '#67e8f9',
      background_color: '#052e16',
      locale_prefs: { timezone: 'America/Los_Angeles', time: '24h' },
      tax_prefs: { enabled: true, rate: 8.25, show_zero: false },
    },
    single('fresh', 'approved', 'Fresh Start Detailing'),
    single('waiting', 'pending', 'Early Bird Car Care'),
    single('paused', 'suspended', 'Paused Mobile Wash'),
    single('closed', 'rejected', 'Closed Car Care'),
  ]
}

/**
 * `user` is the mail name of the account, not a key of `USER`. Bea Sandoval has two rows with the
 * user 'both', so one login works at two businesses with different roles. The position counts as
 * well: phone number and `created_at` are derived from it, so a new entry belongs at the end, or
 * the later ones shift.
 */
const EMPLOYEES: [key: keyof typeof EMPLOYEE, user: string, business: string, role: string, name: string][] = [
  ['owner', 'owner', DEMO_ID, 'Owner', 'Olivia Hart'],
  ['manager', 'manager', DEMO_ID, 'Manager', 'Marcus Bell'],
  ['tech', 'tech', DEMO_ID, 'Technician', 'Tessa Ruiz'],
  ['tech2', 'tech2', DEMO_ID, 'Technician', 'Theo Grant'],
  ['contractor', 'contractor', DEMO_ID, 'Contractor', 'Cody Lane'],
  ['former', 'former', DEMO_ID, 'Technician', 'Fiona Marsh'],
  ['both', 'both', DEMO_ID, 'Manager', 'Bea Sandoval'],
  ['bothAtHarbor', 'both', 'harbor', 'Technician', 'Bea Sandoval'],
  ['harborOwner', 'harbor.owner', 'harbor', 'Owner', 'Hugo Mercer'],
  ['freshOwner', 'fresh.owner', 'fresh', 'Owner', 'Freya Stone'],
  ['pausedOwner', 'paused.owner', 'paused', 'Owner', 'Paul Winters'],
  ['closedOwner', 'closed.owner', 'closed', 'Owner', 'Clara Finch'],
  ['waitingOwner', 'waiting.owner', 'waiting', 'Owner', 'Wade Archer'],
]

/** Businesses, accounts and who works where: what every kind of seed has. */
export async function seedPeople(db: Database, calendar: Calendar): Promise<void> {
  await insert(db, 'business_settings', businesses())
  await insert(db, 'app.business_secrets', [
    {
      business_id: DEMO_ID,
      square_access_token: 'local-square-account',
      square_location_name: 'Port Ellery',
      twilio_account_sid: 'AC-local',
      twilio_auth_token: 'local-texting-account',
    },
  ])

  // Everybody knows it, and every test signs somebody in.
  const password_hash = await hashPassword(PASSWORD, 16)
  // A key ending in a capital 'Owner' becomes the dotted mail name, harborOwner to 'harbor.owner',
  // while a plain 'owner' stays as it is. The result must equal the `user` in `EMPLOYEES`. The
  // accounts share one hash, so the hashing runs once.
  const accounts = Object.entries(USER).map(([key, id]) => ({
    id,
    email: mail(key.replace(/Owner$/, '.owner')),
    password_hash,
  }))
  await insert(db, 'auth.users', accounts)

  await insert(
    db,
    'employees',
    EMPLOYEES.map(([key, user, business_id, role, name], index) => {
      // Expects exactly two words; a third would be dropped without an error.
      const [first_name, last_name] = name.split(' ')
      return {
        id: EMPLOYEE[key],
        business_id,
        first_name,
        last_name,
        email: mail(user),
        phone: `(732) 555-01${10 + index}`,
        role,
        is_active: key !== 'former',
        created_at: calendar.at(-200 + index, 9),
      }
    }),
  )
  // A rate that is left out takes the column's default, because `insert` sends rows with different
  // columns in separate statements.
  await insert(db, 'employee_pay', [
    { employee_id: EMPLOYEE.manager, business_id: DEMO_ID, hourly_rate: 28 },
    { employee_id: EMPLOYEE.tech, business_id: DEMO_ID, hourly_rate: 22, commission_pct: 10 },
    { employee_id: EMPLOYEE.tech2, business_id: DEMO_ID, hourly_rate: 20 },
    { employee_id: EMPLOYEE.contractor, business_id: DEMO_ID, commission_pct: 35 },
  ])
  // Backdates the pay to the moment each person was created, so that it also covers the jobs of
  // past weeks. For 'tech', third in the list, that is 198 days ago at 9:00.
  await db.query('update app.pay_history set since = person.created_at from employees person where id = employee_id')
}
