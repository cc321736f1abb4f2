/*
 * Lists what an owner does to customers, their vehicles and calendar events, as entries that the
 * lost-answer test runs one after another on one page. For an entry, `open` walks to the button
 * whose press writes, `stored` reads the database afterwards, and `expected` and `log` say what
 * one press leaves. The order of the entries matters: the red van is added, given a plate and
 * deleted by three of them in turn, and an event is likewise created, renamed and deleted. The way
 * goes into the customer, job, title or value that an entry uses, so the two runs can be told
 * apart.
 */
import { expect, type Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { CONTACT, CUSTOMER, JOB } from '../../backend/seed/ids.ts'
import { openJob } from '../console.ts'
import type { Way, WrittenKind } from './kind.ts'

/** Each way has a customer of its own. */
const CUSTOMERS = {
  again: { id: CUSTOMER.victor, name: 'Victor Salas' },
  anew: { id: CUSTOMER.walt, name: 'Walt Jernigan' },
}

/**
 * Starts from the navigation each time, so it works whatever the entry before left on the page.
 * Without a section the profile stays on the part it opens with.
 */
async function openProfile(page: Page, name: string, section?: string) {
  await page.getByRole('button', { name: 'Customers', exact: true }).first().click()
  await page.getByRole('table', { name: 'Customers' }).getByRole('button', { name }).click()
  if (section) {
    await page.locator('#pf-section-btn').click()
    await page.getByRole('menuitem', { name: section, exact: true }).click()
  }
  return page.getByRole('dialog', { name })
}

/**
 * Builds a `stored` that gives the bare value of one column, so `expected` can be a plain value
 * such as 'contacted'. The column name is only known at run time, hence the cast. `single` makes
 * it an error if the customer is not found.
 */
const column =
  (name: string): WrittenKind['stored'] =>
  async (owner, way) => {
    const { data } = await owner.from('customers').select(name).eq('id', CUSTOMERS[way].id).single().throwOnError()
    return (data as unknown as Record<string, unknown>)[name]
  }

/** The plates of the vans that were added. */
const vans = async (owner: SupabaseClient, way: Way) => {
  // Gives one entry for each red van of the customer, so the length counts the vans too: [null] is
  // one van without a plate, [null, null] would be a van added twice, and [] is none.
  const added = owner.from('vehicles').select('license_plate').eq('display_name', 'The red van')
  return (await added.eq('customer_id', CUSTOMERS[way].id)).data?.map(({ license_plate }) => license_plate)
}

/**
 * An event can be drawn more than once, so the first match is taken. `period` names a button that
 * moves the calendar before the event is looked for.
 */
async function openEvent(page: Page, name: RegExp, period?: string) {
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  if (period) await page.getByRole('button', { name: period }).click()
  await page.getByRole('button', { name }).first().click()
  return page.getByRole('dialog', { name: 'Edit event' })
}

async function createNew(page: Page, what: string): Promise<void> {
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: what }).click()
}

/**
 * An entry without `log` or `messages` is not left unchecked: the test then expects that no line
 * was logged and nothing was sent.
 */
export const CONSOLE_CUSTOMERS: WrittenKind[] = [
  {
    name: 'a new company with somebody there',
    open: async (page, way) => {
      await createNew(page, 'Customer')
      const form = page.getByRole('dialog', { name: 'New customer' })
      await form.getByRole('radio', { name: 'Business' }).click()
      await form.getByLabel('Business Name').fill(`Dune ${way}`)
      await form.getByLabel('Email 1', { exact: true }).fill(`${way}@dune.example.com`)
      await form.getByRole('button', { name: 'Add contact' }).click()
      await form.getByRole('region', { name: 'Contacts' }).getByLabel('Name').fill('Ida Moreau')
      return form.getByRole('button', { name: 'Save customer' })
    },
    // The address holds the way, so only this run's company is found. A company saved twice would
    // give two rows, and a contact saved twice two names within one row.
    stored: async (owner, way) => {
      const found = owner.from('customers').select('customer_contacts(name)').eq('email', `${way}@dune.example.com`)
      return (await found.throwOnError()).data
    },
    expected: [{ customer_contacts: [{ name: 'Ida Moreau' }] }],
    log: [/^Customer Dune \w+ created$/],
  },
  {
    name: 'details of a company and its people',
    // Both ways edit the same company. The way itself is the value typed, so a field left over
    // from elsewhere cannot pass for the one just saved.
    open: async (page, way) => {
      const profile = await openProfile(page, 'Bayline Rentals')
      await profile.getByRole('button', { name: 'Edit customer', exact: true }).click()
      const form = page.getByRole('dialog', { name: 'Edit customer' })
      await form.getByLabel('EIN').fill(way)
      await form.getByRole('group', { name: 'Carla Munoz' }).getByLabel('Role').fill(way)
      return form.getByRole('button', { name: 'Save customer' })
    },
    // The role is looked up by the contact's id, because the company may have several people and
    // their order in the answer is not fixed.
    stored: async (owner) => {
      const { data } = await owner.from('customers').select('ein,customer_contacts(id,role)').eq('id', CUSTOMER.bayline)
      const [{ ein, customer_contacts: people }] = data as [
        { ein: string; customer_contacts: { id: string; role: string }[] },
      ]
      return [ein, people.find(({ id }) => id === CONTACT.carla)?.role]
    },
    expected: (way: Way) => [way, way],
    log: ['Customer Bayline Rentals updated'],
  },
  {
    name: 'the stage of a customer',
    open: async (page, way) => {
      const profile = await openProfile(page, CUSTOMERS[way].name)
      return profile.getByRole('group', { name: 'Customer stage' }).getByRole('button', { name: 'Contacted' })
    },
    stored: column('stage'),
    expected: 'contacted',
  },
  {
    name: 'automated reminders',
    // A switch turns back when it is pressed twice, so the press may only reach it while it is on.
    open: async (page, way) => {
      const profile = await openProfile(page, CUSTOMERS[way].name)
      const reminders = profile.getByRole('switch', { name: 'Receive automated reminders' })
      // `isVisible` answers at once without waiting, so the switch has to be there before it is
      // asked whether it is on.
      await expect(reminders).toBeVisible()
      // This locator is looked up afresh at each use. Once the reminders are off it matches
      // nothing, and a repeated press is skipped instead of turning them on again.
      const on = reminders.and(page.getByRole('switch', { checked: true }))
      return (await on.isVisible()) ? on : null
    },
    stored: column('receive_reminders'),
    expected: false,
  },
  {
    name: 'notes about a customer',
    open: async (page, way) => {
      const profile = await openProfile(page, CUSTOMERS[way].name, 'Notes')
      // Filling the field does not save yet. The write has to come with the press, because the
      // answer that gets lost is that of the first write after this function has returned.
      await page.getByLabel('Internal notes').fill('Call at noon.')
      // Leaving the field saves them.
      return profile.getByRole('heading').first()
    },
    stored: column('notes'),
    expected: 'Call at noon.',
  },
  {
    name: 'a new address',
    // Does not look whether the address is there already: done anew, the whole form is filled in a
    // second time, and there must still be one boat in the end.
    open: async (page, way) => {
      const profile = await openProfile(page, CUSTOMERS[way].name, 'Addresses')
      await profile.getByRole('button', { name: '+ Add address' }).click()
      await page.getByLabel('Label').fill('Boat')
      await page.getByLabel('Street').fill('5 Dock Road')
      return page.getByRole('button', { name: 'Save address' })
    },
    // The addresses are a list within one column of the customer. Only those labelled Boat are
    // counted, so the ones the customer had before do not matter.
    stored: async (owner, way) =>
      ((await column('addresses')(owner, way)) as { label: string }[]).filter(({ label }) => label === 'Boat').length,
    expected: 1,
  },
  {
    name: 'a new vehicle',
    open: async (page, way) => {
      const profile = await openProfile(page, CUSTOMERS[way].name, 'Vehicles')
      const add = profile.getByRole('button', { name: '+ Add vehicle' })
      // Shows that the section is drawn. Without this wait the check for the van could run too
      // early and miss one that was stored although its answer was lost.
      await expect(add).toBeVisible()
      if (await profile.getByRole('button', { name: /^The red van/ }).isVisible()) return null
      await add.click()
      await page.getByRole('radio', { name: 'Type it' }).click()
      await page.getByLabel('Vehicle', { exact: true }).fill('The red van')
      return page.getByRole('button', { name: 'Save vehicle' })
    },
    stored: vans,
    expected: [null],
    log: ['Vehicle added: The red van'],
  },
  {
    name: 'the plate of a vehicle',
    // Needs the van that the entry before has added. The same plate is typed however often this is
    // opened, so saving it twice leaves ['RED 1'].
    open: async (page, way) => {
      const profile = await openProfile(page, CUSTOMERS[way].name, 'Vehicles')
      await profile.getByRole('button', { name: /^The red van/ }).click()
      await page.getByLabel('License plate 1').fill('RED 1')
      return page.getByRole('button', { name: 'Save vehicle' })
    },
    stored: vans,
    expected: ['RED 1'],
    log: ['Vehicle edited: The red van'],
  },
  {
    name: 'a vehicle that is deleted',
    open: async (page, way) => {
      const profile = await openProfile(page, CUSTOMERS[way].name, 'Vehicles')
      const van = profile.getByRole('button', { name: /^The red van/ })
      // Gone already means that the first press did its work, and null tells the test that there
      // is nothing left to press.
      if (!(await van.isVisible())) return null
      await van.click()
      return page.getByRole('button', { name: 'Delete vehicle' })
    },
    confirm: 'Delete vehicle',
    stored: vans,
    expected: [],
  },
  {
    name: 'who sent a customer',
    // The referral belongs to a job and not to a customer, so here the way picks the job. Choosing
    // the person in the list is itself the press that writes.
    open: async (page, way) => {
      await openJob(page, way === 'again' ? JOB.nextWeek : JOB.daySix)
      await page.getByRole('button', { name: 'Apply adjustment' }).click()
      await page.getByRole('menuitem', { name: 'Referral' }).click()
      const picker = page.getByRole('dialog', { name: 'Select a customer' })
      await picker.getByRole('searchbox', { name: 'Search customers' }).fill('owen')
      return picker.getByRole('button', { name: /Owen Fairchild/ })
    },
    stored: async (owner, way) => {
      const job = way === 'again' ? JOB.nextWeek : JOB.daySix
      const { data } = await owner.from('customer_referrals').select('referrer_customer_id').eq('job_id', job)
      return data
    },
    expected: [{ referrer_customer_id: CUSTOMER.owen }],
  },
  {
    name: 'a new event',
    open: async (page, way) => {
      await createNew(page, 'Event')
      const sheet = page.getByRole('dialog', { name: 'New event' })
      await sheet.getByLabel('Title').fill(`Polish ${way}`)
      return sheet.getByRole('button', { name: 'Save event' })
    },
    stored: async (owner, way) => (await owner.from('events').select('title').eq('title', `Polish ${way}`)).data,
    expected: (way: Way) => [{ title: `Polish ${way}` }],
    log: [/^Event "Polish \w+" created$/],
  },
  {
    name: 'the title of an event',
    open: async (page, way) => {
      // Either title is accepted, because the page may show the old or the new one after the lost
      // answer: for `anew`, an event called "Polish anew" or "Wax anew".
      const sheet = await openEvent(page, new RegExp(`^(Polish|Wax) ${way}, `))
      await sheet.getByLabel('Title').fill(`Wax ${way}`)
      return sheet.getByRole('button', { name: 'Save event' })
    },
    // Matches whatever ends in the way, so an event that kept its old title or was stored twice
    // shows up as well. "Round again" from the series entry would match too, which is why that
    // entry has to come later in the list.
    stored: async (owner, way) => (await owner.from('events').select('title').like('title', `% ${way}`)).data,
    expected: (way: Way) => [{ title: `Wax ${way}` }],
    log: [/^Event "Wax \w+" updated$/],
  },
  {
    name: 'an event that is deleted',
    open: async (page, way) => {
      const event = new RegExp(`^Wax ${way}, `)
      // Looks at the page as it stands, before `openEvent` goes to the calendar. The first time it
      // therefore relies on the entry before having left the calendar open with the renamed event
      // in view.
      if (!(await page.getByRole('button', { name: event }).first().isVisible())) return null
      // The page may learn just now that it is deleted.
      const sheet = await openEvent(page, event).catch(() => null)
      return sheet?.getByRole('button', { name: 'Delete event' }) ?? null
    },
    confirm: 'Delete event',
    stored: async (owner, way) => (await owner.from('events').select('title').like('title', `% ${way}`)).data,
    expected: [],
    log: [/^Event "Wax \w+" deleted$/],
  },
  {
    name: 'the title of all events of a series',
    open: async (page, way) => {
      const sheet = await openEvent(page, /^(Team meeting|Round \w+), /, 'Next period')
      await sheet.getByLabel('Title').fill(`Round ${way}`)
      // This save only brings up the question about the series. The button returned further down,
      // in that question, is the one that writes.
      await sheet.getByRole('button', { name: 'Save event' }).click()
      const question = page.getByRole('dialog', { name: 'Save repeating event' })
      await question.getByRole('radio', { name: 'All events' }).click()
      return question.getByRole('button', { name: 'Save event' })
    },
    // Only events that belong to a series have a `series_id`. One of them with another title is
    // enough to make this false.
    stored: async (owner, way) => {
      const { data } = await owner.from('events').select('title').not('series_id', 'is', null)
      return data?.every(({ title }) => title === `Round ${way}`)
    },
    expected: true,
    log: [/^Event "Round \w+" updated$/],
  },
]
