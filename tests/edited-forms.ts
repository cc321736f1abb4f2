/*
 * Lists forms that change a stored record, each described so that one journey can be run over all
 * of them. An entry may first `prepare` the database, then `open` leads a signed-in page to the
 * form, `fill` puts texts into two fields, and `stored` reads the same two from the database. The
 * helpers above the list build these functions from labels, tables, columns and paths. The pair
 * keeps the order `one`, `other` throughout, and `values` must be worded as `stored` returns them,
 * since the two are compared as texts.
 */
import type { Locator, Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import {
  CONTACT,
  CUSTOMER,
  EMPLOYEE,
  ESTIMATE,
  EVENT,
  GIFT_CARD,
  GIFT_PRODUCT,
  JOB,
  SHIFT,
  VEHICLE,
} from '../backend/seed/ids.ts'
import { PLACES } from '../backend/seed/places.ts'
import { addDays } from '../src/shared/rules/time/days.ts'
import { openJob, openLines, openPane } from './console.ts'
import { today, ZONE } from './days.ts'
import { choose } from './fixtures.ts'
import { jobCard, jobPage } from './team.ts'

/** A form that changes a stored record, as the journeys over all of them use it. */
export interface EditedForm {
  /**
   * Goes into the titles of the tests, and Playwright refuses two tests of one file with the same
   * title, so it has to be unique in the list.
   */
  name: string
  /** The Owner, when left out. */
  as?: string
  /** Makes what the form needs, as the Owner. */
  prepare?: (owner: SupabaseClient) => Promise<void>
  /** Opens the form on a page whose person is signed in. */
  open: (page: Page) => Promise<Locator>
  /** Fields by which `open` finds the record: by the day, or by how a text begins. */
  foundBy?: RegExp
  /**
   * The full name of the button. It is looked up exactly, so 'Save' doesn't find 'Save shop'.
   */
  save: string
  /** What it says once everything is stored, where it stays open. */
  saved?: string
  /** Where the form writes. */
  writes: RegExp
  /** Columns of several fields, or the entries of a list, are written together. */
  writesTogether?: true
  /** Two fields of one record; each way fills in a value. */
  fill: { one: (form: Locator, text: string) => Promise<void>; other: (form: Locator, text: string) => Promise<void> }
  /** What `one` holds when the form opens. */
  before: string
  /** A new value for each field. */
  values: { one: string; other: string }
  /** What the database has of both. */
  stored: (owner: SupabaseClient) => Promise<[one: string, other: string]>
}

/** Two columns of one row, as texts. */
const columnsOf =
  (table: string, row: Record<string, string>, one: string, other: string): EditedForm['stored'] =>
  async (owner) => {
    // `row` has to fit exactly one record: `single` makes an error of none or several, and
    // `throwOnError` lets it fail the test instead of handing back null.
    const { data } = await owner.from(table).select(`${one},${other}`).match(row).single().throwOnError()
    // The columns are put together at run time, so the client can't work out the type of the row.
    const found = data as unknown as Record<string, unknown>
    // Null becomes an empty text and a number its digits, as 175.5 becomes '175.5'. A column
    // without a value can thus be compared with an empty field.
    return [String(found[one] ?? ''), String(found[other] ?? '')]
  }

/**
 * For fields with a list of choices: the text is the choice, and `choose` gets the field that
 * bears the label.
 */
const chosen = (label: string) => async (form: Locator, text: string) => {
  await choose(form.getByLabel(label), text)
}
/**
 * The label may be a part of the whole one, in any case, but has to fit a single field, or
 * Playwright refuses to fill it. What the field held before is replaced.
 */
const labelled = (label: string) => async (form: Locator, text: string) => form.getByLabel(label).fill(text)

/**
 * Here the text is the state wanted, 'true' or 'false', and not something to type.
 */
const switched = (name: string) => async (form: Locator, text: string) => {
  const button = form.getByRole('switch', { name })
  // A click would flip a switch that is already right, so it is left alone then. Putting back the
  // value of `before` works the same way.
  if ((await button.getAttribute('aria-checked')) !== text) await button.click()
}

/** A pane of Preferences, of which two fields share a column. */
const inPane = (title: string, column: string, ...paths: [one: string[], other: string[]]) => ({
  // The whole pane serves as the form. It stays open after saving, which is why `saved` has to
  // name the text that tells of success.
  open: async (page: Page) => {
    await openPane(page, title)
    return page.locator('.prefs-pane')
  },
  saved: 'Saved ✓',
  writes: /rest\/v1\/business_settings|rpc\/set_past_due_prefs/,
  // Reads the whole column and follows a path of keys into it. For `calendar_prefs` with the path
  // hours, start, it goes from the row to the column, on to `hours`, and ends at '07:00'.
  stored: async (owner: SupabaseClient): Promise<[string, string]> => {
    const { data } = await owner
      .from('business_settings')
      .select(column)
      .eq('business_id', 'demo')
      .single()
      .throwOnError()
    // Where a key is missing on the way, the rest of the path gives undefined, which ends up as an
    // empty text.
    const valueAt = (path: string[]) => path.reduce<unknown>((value, key) => (value as Row | null)?.[key], data)
    return [String(valueAt([column, ...paths[0]]) ?? ''), String(valueAt([column, ...paths[1]]) ?? '')]
  },
})
type Row = Record<string, unknown>

/**
 * Drawn once when the module is loaded, so that `prepare`, which makes the job, and `stored`,
 * which reads it, mean the same row.
 */
const OLD_JOB = crypto.randomUUID()

/**
 * Columns that aren't named keep their value, but a named one is replaced whole: storing
 * `role_prefs` with Technician alone drops what it held for other roles.
 */
const storing = (settings: object) => async (owner: SupabaseClient) => {
  await owner.from('business_settings').update(settings).eq('business_id', 'demo').throwOnError()
}

/** Lets Technicians change jobs and customers, which they may not by default. */
async function letTechniciansEdit(owner: SupabaseClient): Promise<void> {
  const rights = { jobs: ['view', 'update'], customers: ['view', 'update'], misc: ['pricing', 'assigned_only'] }
  const allowed = (names: string[]) => Object.fromEntries(names.map((name) => [name, true]))
  // Turns the lists into nested flags: jobs with view and update becomes `{ jobs: { view: true,
  // update: true } }`. The constant is spelled like the role because its name becomes the key in
  // `role_prefs`.
  const Technician = Object.fromEntries(Object.entries(rights).map(([about, names]) => [about, allowed(names)]))
  await storing({ role_prefs: { Technician } })(owner)
}

/** A sheet of the Team app for the job of a customer. */
const onPhone = (customer: string, entry: string, title = entry) => ({
  as: 'tech',
  prepare: letTechniciansEdit,
  // Goes from the customer's card to the job page, opens its edit menu and picks the entry.
  // `title` is needed only where the dialog is headed differently, as 'Edit Date/Time' opens 'Edit
  // Date & Time'.
  open: async (page: Page) => {
    await jobCard(page, customer).click()
    await jobPage(page).getByText('Edit Job').click()
    await jobPage(page).getByRole('button', { name: entry }).click()
    return page.getByRole('dialog', { name: title, exact: true })
  },
  save: 'Save',
})

/**
 * Asks for the role as well, so a button or group whose name contains the same words isn't taken
 * for the field.
 */
const textbox = (name: string) => async (form: Locator, text: string) => form.getByRole('textbox', { name }).fill(text)

/**
 * The name is looked for in the row headers only, which keeps other buttons that mention the
 * customer out. Without `section` the customer stays open as it first appears.
 */
async function openCustomer(page: Page, name: string | RegExp, section?: string): Promise<void> {
  await page.getByRole('button', { name: 'Customers', exact: true }).first().click()
  await page.getByRole('rowheader').getByRole('button', { name }).click()
  if (!section) return
  await page.locator('#pf-section-btn').click()
  await page.getByRole('menuitem', { name: section, exact: true }).click()
}

async function editCustomer(page: Page, name: string | RegExp): Promise<Locator> {
  await openCustomer(page, name)
  await page.getByRole('button', { name: 'Edit customer' }).click()
  return page.getByRole('dialog', { name: 'Edit customer' })
}

/**
 * Shared by three entries that differ in what they change: the person's own record, the usual pay
 * and the address for signing in. Each has its own `writes`, although the dialog is the same.
 */
async function editTheo(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  await page.getByRole('article', { name: /^Theo/ }).getByRole('button', { name: 'Edit' }).click()
  return page.getByRole('dialog', { name: 'Edit Employee' })
}

/** A form in its place on the job page. */
const onJobPage = (id: string, pencil: string) => ({
  // The editor opens within the page and not as a dialog, so it is found by its class. `pencil` is
  // the name of the button that opens it.
  open: async (page: Page) => {
    await openJob(page, id)
    await page.getByRole('button', { name: pencil }).click()
    return page.locator('.jp-editor')
  },
  save: 'Save',
  writes: /rest\/v1\/jobs/,
})

/**
 * What stands after a spread helper replaces the helper's own: the past due reminders bring
 * another `saved`, and the agreed price on the phone another `prepare`. `before` is worded as the
 * form shows it, because it is typed or chosen again to put a wrong value back. A new entry needs
 * a value in `values.one` that differs from it, or nothing would change.
 */
export const EDITED_FORMS: EditedForm[] = [
  {
    name: 'the hours of the calendar',
    prepare: storing({ calendar_prefs: { hours: { start: '07:00', end: '19:00', step: 30 } } }),
    ...inPane('Calendar', 'calendar_prefs', ['hours', 'start'], ['hours', 'end']),
    save: 'Save Calendar',
    fill: { one: chosen('Day starts'), other: chosen('Day ends') },
    before: '07:00',
    values: { one: '06:00', other: '20:00' },
  },
  {
    name: 'what Managers may do',
    prepare: storing({ role_prefs: { Manager: { jobs: { create: true, update: true } } } }),
    ...inPane('Permissions', 'role_prefs', ['Manager', 'jobs', 'create'], ['Manager', 'jobs', 'update']),
    save: 'Save Permissions',
    fill: { one: switched('Manager: Can create jobs'), other: switched('Manager: Can update jobs') },
    before: 'true',
    values: { one: 'false', other: 'false' },
  },
  {
    name: 'the reminders of past due invoices',
    ...inPane('Past due reminders', 'past_due_prefs', ['every_days'], ['max_sends']),
    saved: 'Saved ✓ Reminders are on.',
    save: 'Save reminders',
    fill: { one: labelled('Repeat every'), other: labelled('Stop after') },
    before: '7',
    values: { one: '9', other: '2' },
  },
  {
    name: 'the automatic texts',
    ...inPane('Text Messages', 'sms_toggles', ['payment_receipt'], ['reminder_24h']),
    save: 'Save',
    fill: { one: switched('Payment receipt'), other: switched('Reminder about 24 hours') },
    before: 'true',
    values: { one: 'false', other: 'false' },
  },
  {
    name: 'a shop',
    // The Edit button is looked for within the shop's own group, and `stored` reads the shop of
    // the same name.
    open: async (page) => {
      await openPane(page, 'Shops')
      await page.getByRole('group', { name: 'Airport Bay' }).getByRole('button', { name: 'Edit' }).click()
      return page.getByRole('dialog', { name: 'Edit shop' })
    },
    save: 'Save shop',
    writes: /rest\/v1\/shops/,
    fill: { one: labelled('Jobs per time slot'), other: labelled('Phone') },
    before: '1',
    values: { one: '7', other: '555 0100' },
    stored: columnsOf('shops', { name: 'Airport Bay' }, 'capacity_per_slot', 'phone'),
  },
  {
    name: 'an event',
    // Tomorrow, where it stands, may be in the next week.
    prepare: async (owner) => {
      // Only the day is handed over as a change, so the notes and the title stay as they were for
      // the two fields below.
      const p_event = { id: EVENT.consultation, changes: { event_date: today() } }
      await owner.rpc('event_save', { p_event, p_scope: 'one' }).throwOnError()
    },
    // The title may appear on several buttons, and Playwright would refuse to click without
    // `first`.
    open: async (page) => {
      await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
      await page
        .getByRole('button', { name: /^Ceramic coating consultation/ })
        .first()
        .click()
      return page.getByRole('dialog', { name: 'Edit event' })
    },
    foundBy: /^(Start|End) date/,
    save: 'Save event',
    writes: /rpc\/event_save/,
    fill: { one: labelled('Notes'), other: labelled('Title') },
    before: '',
    values: { one: 'Bring samples', other: 'Coating talk' },
    stored: columnsOf('events', { id: EVENT.consultation }, 'notes', 'title'),
  },
  {
    name: 'the schedule of a job',
    ...onJobPage(JOB.daySix, 'Edit schedule'),
    writesTogether: true,
    fill: { one: chosen('Start time'), other: labelled('Start date') },
    before: '10:00 AM',
    values: { one: '2:00 PM', other: addDays(today(), 8) },
    stored: columnsOf('jobs', { id: JOB.daySix }, 'service_time', 'service_date'),
  },
  {
    name: 'the place of a job',
    ...onJobPage(JOB.todayCompany, 'Edit customer for this job'),
    // It follows its customer's until it has one of its own.
    prepare: async (owner) => {
      // The form then opens with the customer's address, which is why `before` is that of Bayline,
      // while `stored` gives an empty text. Putting the address back must bring the empty text
      // back too: a copy of the customer's address in the job would not pass.
      await owner.from('jobs').update({ service_address: null }).eq('id', JOB.todayCompany).throwOnError()
    },
    fill: { one: labelled('Service address'), other: chosen('Contact') },
    before: PLACES.bayline.address,
    values: { one: '5 Dock Road', other: CONTACT.accounts },
    stored: columnsOf('jobs', { id: JOB.todayCompany }, 'service_address', 'contact_id'),
  },
  {
    name: 'a customer on the phone',
    ...onPhone('Siobhán', 'Edit Customer'),
    foundBy: /^First Name/,
    writes: /rest\/v1\/customers/,
    fill: { one: labelled('Last Name'), other: labelled('First Name') },
    before: "O'Keefe",
    values: { one: 'Byrne', other: 'Aoife' },
    // The first name is cut out of the full one: 'Aoife Byrne' without ' Byrne' leaves 'Aoife'.
    // The last name comes first in the pair because `one` fills it.
    stored: async (owner) => {
      const [name, last] = await columnsOf('customers', { id: CUSTOMER.siobhan }, 'full_name', 'last_name')(owner)
      return [last, name.replace(` ${last}`, '')]
    },
  },
  {
    name: 'the place of a job on the phone',
    ...onPhone('Nora', 'Edit Customer'),
    foundBy: /^First Name/,
    writes: /rest\/v1\/jobs/,
    fill: { one: labelled('Service Address'), other: labelled('Notes') },
    before: PLACES.nora.address,
    values: { one: '77 Pier Road', other: 'Ring twice' },
    stored: columnsOf('jobs', { id: JOB.todayConfirmed }, 'service_address', 'notes'),
  },
  {
    name: 'the day of a job on the phone',
    ...onPhone('Bayline', 'Edit Date/Time', 'Edit Date & Time'),
    foundBy: /^Date/,
    writes: /rest\/v1\/jobs/,
    fill: { one: chosen('Time'), other: labelled('Date') },
    before: '3:00 PM',
    values: { one: '4:00 PM', other: addDays(today(), 1) },
    stored: columnsOf('jobs', { id: JOB.todayCompany }, 'service_time', 'service_date'),
  },
  {
    name: 'the agreed price of a job on the phone',
    ...onPhone('Owen', 'Edit Price'),
    // Takes the place of the `prepare` that `onPhone` brings, so it has to give the Technicians
    // their rights itself.
    prepare: async (owner) => {
      await letTechniciansEdit(owner)
      // From before lines existed.
      const people = { assigned_to: EMPLOYEE.tech, assigned_employee_ids: [EMPLOYEE.tech] }
      // The price set by hand, 150 instead of 200, is what the form shows as `before`, and the
      // reason is the second field.
      const price = { subtotal: 200, price_override: 150, price_override_reason: 'Loyalty discount' }
      // The job is for today and, through `people`, assigned to the technician who signs in, who
      // may see assigned jobs only.
      const when = { status: 'Confirmed', service_date: today(), service_time: '5:00 PM' }
      const job = { id: OLD_JOB, customer_id: CUSTOMER.owen, category: 'Full Detail', ...people, ...price, ...when }
      // An upsert, so that preparing again puts the same job back to 150 instead of failing on its
      // id.
      await owner.from('jobs').upsert(job).throwOnError()
    },
    writes: /rest\/v1\/jobs/,
    fill: { one: labelled('Override Price'), other: chosen('Reason') },
    before: '150',
    values: { one: '175.5', other: 'Promotional offer' },
    stored: columnsOf('jobs', { id: OLD_JOB }, 'price_override', 'price_override_reason'),
  },
  {
    name: 'a customer',
    // The space after the name keeps longer first names such as Walter out.
    open: (page) => editCustomer(page, /^Walt /),
    save: 'Save customer',
    writes: /rest\/v1\/customers/,
    fill: { one: labelled('First Name'), other: labelled('Last Name') },
    before: 'Walt',
    values: { one: 'Walter', other: 'Jernigan-Bell' },
    // Splitting the full name at its spaces gives the pair only while both names are single words.
    // 'Walt Jernigan-Bell' makes two parts thanks to the hyphen; with a space there it would make
    // three, and the comparison would fail.
    stored: async (owner) => {
      const { data } = await owner.from('customers').select().eq('id', CUSTOMER.walt).single().throwOnError()
      return data.full_name.split(' ')
    },
  },
  {
    name: "a customer's phones",
    open: (page) => editCustomer(page, /^Nora /),
    save: 'Save customer',
    writes: /rest\/v1\/customers/,
    fill: { one: textbox('Phone 1'), other: textbox('Phone 2') },
    before: '(732) 555-0121',
    values: { one: '(732) 555-0100', other: '(732) 555-0199' },
    // Gives the numbers in the order of the list, so Phone 1 has to be stored first. Once both are
    // filled in, exactly two may be there, since the whole list is compared.
    stored: async (owner) => {
      const { data } = await owner.from('customers').select().eq('id', CUSTOMER.nora).single().throwOnError()
      return data.phones.map(({ number }: { number: string }) => number)
    },
  },
  {
    name: 'the people of a company',
    open: (page) => editCustomer(page, 'Bayline Rentals'),
    save: 'Save customer',
    writes: /rpc\/customer_contacts_save/,
    writesTogether: true,
    fill: {
      // The lookup is kept to Carla's group, so that the Role and Phone of other people in the
      // dialog don't match as well.
      one: async (form, text) => form.getByRole('group', { name: 'Carla Munoz' }).getByLabel('Role').fill(text),
      other: async (form, text) => form.getByRole('group', { name: 'Carla Munoz' }).getByLabel('Phone').fill(text),
    },
    before: 'Fleet manager',
    values: { one: 'Owner', other: '555 0100' },
    stored: columnsOf('customer_contacts', { id: CONTACT.carla }, 'role', 'phone'),
  },
  {
    name: 'an address',
    // The label Office leads to the address here, while `stored` goes by its place in the list;
    // the two have to mean the same one.
    open: async (page) => {
      await openCustomer(page, /^Nora /, 'Addresses')
      await page.getByRole('button', { name: /^Office/ }).click()
      return page.getByRole('dialog', { name: 'Edit address' })
    },
    foundBy: /^Label/,
    save: 'Save address',
    writes: /rest\/v1\/customers/,
    writesTogether: true,
    fill: { one: labelled('Street'), other: labelled('Notes') },
    before: '910 Commerce Parkway',
    values: { one: '1 New Plaza', other: 'Bay 4' },
    stored: async (owner) => {
      const { data } = await owner.from('customers').select().eq('id', CUSTOMER.nora).single().throwOnError()
      // Passes over the first address: Office is the second.
      const [, office] = data.addresses
      // Street and town are one text in the database. The street is what stands before the first
      // comma, so a street with a comma of its own would come back shortened.
      return [office.address.split(',')[0], office.notes]
    },
  },
  {
    name: 'a vehicle',
    // Found by year, make and model, none of which the two fields touch.
    open: async (page) => {
      await openCustomer(page, 'Grace Delgado', 'Vehicles')
      await page.getByRole('button', { name: /^2021 Honda Odyssey/ }).click()
      return page.getByRole('dialog', { name: 'Edit vehicle' })
    },
    save: 'Save vehicle',
    writes: /rest\/v1\/vehicles/,
    fill: { one: labelled('Notes'), other: labelled('License plate 1') },
    before: 'Two child seats.',
    values: { one: 'Three child seats.', other: 'GRC 1' },
    stored: columnsOf('vehicles', { id: VEHICLE.graceVan }, 'notes', 'license_plate'),
  },
  {
    name: 'a person of the team',
    open: editTheo,
    save: 'Save',
    writes: /rest\/v1\/employees/,
    fill: { one: labelled('Last Name'), other: labelled('Phone Number') },
    before: 'Grant',
    values: { one: 'Granton', other: '555 0100' },
    stored: columnsOf('employees', { id: EMPLOYEE.tech2 }, 'last_name', 'phone'),
  },
  {
    name: 'the usual pay of a person',
    open: editTheo,
    save: 'Save',
    writes: /rest\/v1\/employee_pay/,
    fill: { one: labelled('Commission %'), other: labelled('Hourly rate') },
    before: '',
    values: { one: '99', other: '25' },
    stored: columnsOf('employee_pay', { employee_id: EMPLOYEE.tech2 }, 'commission_pct', 'hourly_rate'),
  },
  {
    name: 'the address that a person signs in with',
    open: editTheo,
    save: 'Save',
    writes: /manage-employee-auth/,
    fill: { one: labelled('Email'), other: labelled('Phone Number') },
    before: 'tech2@example.com',
    values: { one: 'theo@example.com', other: '555 0122' },
    stored: columnsOf('employees', { id: EMPLOYEE.tech2 }, 'email', 'phone'),
  },
  {
    name: 'a shift',
    // The shift lies in the week before, so the timesheets go back one week and the person's row
    // is opened before the shift itself can be clicked.
    open: async (page) => {
      await page.getByRole('button', { name: 'Employees', exact: true }).click()
      await page.getByRole('tab', { name: 'Timesheets' }).click()
      await page.getByRole('button', { name: 'Previous week' }).click()
      await page.getByRole('button', { name: 'Shifts and jobs: Tessa Ruiz' }).click()
      await page.locator(`#ts-s-${SHIFT.corrected}`).click()
      return page.getByRole('dialog', { name: 'Edit shift' })
    },
    foundBy: /^Date/,
    save: 'Save shift',
    writes: /rest\/v1\/time_entries/,
    fill: { one: labelled('Clock out'), other: labelled('Clock in') },
    before: '17:00',
    values: { one: '18:15', other: '07:00' },
    stored: async (owner) => {
      const { data } = await owner
        .from('time_entries')
        .select('clock_in,clock_out')
        .eq('id', SHIFT.corrected)
        .single()
        .throwOnError()
      // The database has moments, the form has times of day. Written in `ZONE` with two digits
      // each, they read like the form, as '07:00', whatever the zone of the machine that runs the
      // tests.
      const time = { timeZone: ZONE, hour: '2-digit', minute: '2-digit' } as const
      // Clock out comes first because `one` fills it.
      return [data.clock_out, data.clock_in].map((at) => new Date(at).toLocaleTimeString('en-GB', time)) as [
        string,
        string,
      ]
    },
  },
  {
    name: 'an estimate',
    // The article is found by the customer and the dialog by the beginning of its title, so the
    // number of the estimate needn't be known.
    open: async (page) => {
      await page.getByRole('button', { name: 'Proposals', exact: true }).click()
      await page.getByRole('article').filter({ hasText: 'Walt ' }).getByRole('button').click()
      await page.getByRole('button', { name: 'Edit', exact: true }).click()
      return page.getByRole('dialog', { name: /^Edit EST-/ })
    },
    save: 'Save draft',
    writes: /rest\/v1\/proposals/,
    writesTogether: true,
    fill: { one: labelled('Qty'), other: labelled('Description') },
    before: '1',
    values: { one: '3', other: 'Inside and out' },
    stored: async (owner) => {
      const { data } = await owner.from('proposals').select().eq('id', ESTIMATE.draft).single().throwOnError()
      // Both fields belong to the first line of the estimate. Its quantity is a number there and
      // is made a text to compare with '3'.
      const [line] = data.items
      return [String(line.qty), line.description ?? '']
    },
  },
  {
    name: 'the lines of a job and its agreed price',
    open: async (page) => {
      await openLines(page, JOB.overridden)
      const question = page.getByRole('alertdialog', { name: 'Keep the total that was set by hand?' })
      // The question comes up in the middle of saving. Playwright runs the handler whenever the
      // dialog is in the way of an action or a waiting check, so the journeys needn't know of it.
      // It lasts as long as the page, which is why `Device` counts `addLocatorHandler` among the
      // things after which a page isn't used again.
      await page.addLocatorHandler(question, () => question.getByRole('button', { name: 'Keep it' }).click())
      return page.getByRole('dialog', { name: 'Line items' })
    },
    save: 'Save line items',
    writes: /rpc\/job_save_items/,
    fill: { one: labelled('Price for Premium Detail'), other: labelled('Total price') },
    before: '288.99',
    values: { one: '310', other: '260' },
    // The two values come from different tables: the price of the first line from `job_items`, the
    // total set by hand from the job itself. Keeping the total means that 260 stands beside a line
    // of 310.
    stored: async (owner) => {
      const job = owner.from('jobs').select('price_override,job_items(unit_price)').eq('id', JOB.overridden)
      const { data } = await job.single().throwOnError()
      return [String(data.job_items[0]?.unit_price), String(data.price_override)]
    },
  },
  {
    name: 'an automatic discount',
    open: async (page) => {
      await page.getByRole('button', { name: 'Discounts', exact: true }).click()
      await page.getByRole('button', { name: /^Regulars/ }).click()
      return page.getByRole('dialog', { name: 'Edit discount' })
    },
    save: 'Save',
    writes: /rest\/v1\/discounts/,
    fill: {
      // Asked for by role, so that another kind of control with Value in its name isn't matched.
      one: (form, text) => form.getByRole('textbox', { name: 'Value' }).fill(text),
      other: labelled('Internal note'),
    },
    before: '10',
    values: { one: '12', other: 'Since 2019' },
    stored: columnsOf('discounts', { name: 'Regulars' }, 'value', 'note'),
  },
  {
    name: 'a code',
    // Both limits are looked up by the code itself. An empty field stands for a column without a
    // value, so emptying Total uses again has to store null; a 0 would read as '0' and not pass.
    open: async (page) => {
      await page.getByRole('button', { name: 'Discounts', exact: true }).click()
      await page.getByRole('tab', { name: 'Codes' }).click()
      await page.getByRole('button', { name: /^SPRING10/ }).click()
      return page.getByRole('dialog', { name: 'Edit code SPRING10' })
    },
    save: 'Save',
    writes: /rest\/v1\/discount_codes/,
    fill: { one: labelled('Total uses'), other: labelled('Uses per customer') },
    before: '',
    values: { one: '7', other: '3' },
    stored: columnsOf('discount_codes', { code: 'SPRING10' }, 'max_uses', 'max_uses_per_customer'),
  },
  {
    name: 'a gift card',
    open: async (page) => {
      await page.getByRole('button', { name: 'eGift Cards' }).click()
      await page.getByRole('button', { name: 'More actions for Birthday card' }).click()
      await page.getByRole('menuitem', { name: 'Edit' }).click()
      return page.getByRole('dialog', { name: 'Edit eGift Card' })
    },
    save: 'Save',
    writes: /rest\/v1\/gift_cards/,
    fill: {
      one: labelled('Name'),
      // Leaves the text aside: the choice is called Thank You on the form and `thankyou` in the
      // database. Whoever changes the choice has to change `values.other` with it.
      other: (form) => form.getByRole('radio', { name: 'Thank You' }).click(),
    },
    before: 'Birthday card',
    values: { one: 'Birthday present', other: 'thankyou' },
    stored: columnsOf('gift_cards', { id: GIFT_CARD.unused }, 'name', 'theme'),
  },
  {
    name: 'a gift card for sale',
    // Takes the first card for sale, which has to be the one whose id `stored` asks for.
    open: async (page) => {
      await page.getByRole('button', { name: 'Products & Services' }).click()
      await page.locator('#gcp-section').getByRole('button', { name: 'Edit' }).first().click()
      return page.getByRole('dialog', { name: 'Edit gift card for sale' })
    },
    save: 'Save gift card',
    writes: /rest\/v1\/gift_card_products/,
    fill: { one: labelled('Description'), other: labelled('Name') },
    before: 'A clean car for somebody you like.',
    values: { one: 'For a friend', other: 'Shine for a friend' },
    stored: columnsOf('gift_card_products', { id: GIFT_PRODUCT.egift }, 'description', 'name'),
  },
]
