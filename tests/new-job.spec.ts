/*
 * Makes and changes jobs through the job sheet and its line items, on a desktop, on a phone and on
 * two devices at once. Most tests fill the sheet with the helpers below, put a failure between the
 * page and the server through switches or routes, and then compare the stored rows with what the
 * page said. The thread through them is that a repeated, broken or unanswered save leaves neither
 * a second job nor half of one. Tests that count jobs take the number just before the save they
 * are about.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { CONTACT, CUSTOMER, JOB, VEHICLE } from '../backend/seed/ids.ts'
import { addDays, weekStartOf } from '../src/shared/rules/time/days.ts'
import { openLines, openTeamSchedule, pickCustomer } from './console.ts'
import { today } from './days.ts'
import { choose, expect, type Page, signIn, test, typeInNext } from './fixtures.ts'

/**
 * Sheets can lie on top of each other, such as "Add service" over "New job", so each is picked by
 * its exact name.
 */
const sheetOf = (page: Page, name = 'New job') => page.getByRole('dialog', { name, exact: true })

async function chooseCustomer(page: Page, search: string, name: RegExp): Promise<void> {
  await sheetOf(page).getByRole('button', { name: 'Select a customer' }).click()
  await pickCustomer(page, search, name)
}

async function addService(page: Page, name: string | RegExp, vehicle: RegExp = /./): Promise<void> {
  // Services are added per vehicle, each in a region of its own. The default pattern fits any
  // region with a name, and `first` then takes the topmost button.
  const place = sheetOf(page).getByRole('region', { name: vehicle })
  await place.getByRole('button', { name: 'Add service' }).first().click()
  await sheetOf(page, 'Add service').getByRole('button', { name }).click()
}

async function createJob(page: Page): Promise<void> {
  // The button's name depends on the layout, and the entry may be on the page more than once, so
  // the visible one is clicked.
  await page.getByRole('button', { name: /^(Add|Create new)$/ }).click()
  await page.getByText('Quote / Job').and(page.locator(':visible')).click()
}

/**
 * With `head` the database sends the number alone and no rows.
 */
const countJobs = async (owner: SupabaseClient) =>
  (await owner.from('jobs').select('id', { count: 'exact', head: true })).count!

test('an empty cell of the team schedule becomes a job', async ({ page, owner }) => {
  // The week starts on Monday here, so five days later is its Saturday.
  const saturday = addDays(weekStartOf(today(), 'mon'), 5)
  // A known free cell, whatever the seeded week looks like.
  const { data: cody } = await owner.from('employees').select('id').eq('last_name', 'Lane').single()
  // Moves whatever is planned for that Saturday 200 days away, so the cell is free and the query
  // by date further down finds the new job alone.
  await owner
    .from('jobs')
    .update({ service_date: addDays(today(), 200) })
    .eq('service_date', saturday)
    .select('id')
  await signIn(page, 'owner')
  await openTeamSchedule(page)
  await page.getByRole('button', { name: /^New job for Cody Lane on Saturday/ }).click()

  const sheet = sheetOf(page)
  await expect(sheet.getByLabel('Start date')).toHaveValue(saturday)
  // Saving without a customer must be refused in words and leave the sheet open. The customer is
  // then chosen by keyboard alone.
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(sheet.getByText('Choose a customer.')).toBeVisible()
  await sheet.getByRole('button', { name: 'Select a customer' }).press('Enter')
  await sheetOf(page, 'Select a customer').getByRole('searchbox').fill('siobh')
  await page.keyboard.press('Enter')
  // A sheet with changes asks before it closes, and what was chosen has to survive the answer
  // "Keep editing".
  await sheet.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Keep editing' }).click()
  await addService(page, /^Fleet Wash/)
  await addService(page, /^Child Seat Cleaning/)
  // Fleet Wash at its list price of $89 and the seat cleaning at $35 make $124. With the wash set
  // to $100 the sum is $135.
  await expect(sheet.getByRole('status')).toContainText('$124.00')
  await sheet.getByLabel('Price for Fleet Wash').fill('100')
  await expect(sheet.getByRole('status')).toContainText('$135.00')
  await expect(sheet.getByText('changed (list $89.00)')).toBeVisible()
  await choose(sheet.getByLabel('Start time'), '2:00 PM')
  // The double click must not store two jobs: the list compared below holds exactly one for that
  // day.
  await sheet.getByRole('button', { name: 'Save job' }).dblclick()

  await expect(page.getByText(/^Job #\d+ created$/)).toBeVisible()
  await expect(sheet).toBeHidden()
  await expect(page.getByRole('dialog')).toContainText("Siobhán O'Keefe")
  await expect(page.getByRole('dialog')).toContainText('Fleet Wash')
  const { data: made } = await owner.from('jobs').select('status,assigned_to,subtotal').eq('service_date', saturday)
  // The employee comes from the cell that was clicked. The subtotal is 100 and not 135, as the
  // add-on is not counted in it.
  expect(made).toEqual([{ status: 'Confirmed', assigned_to: cody!.id, subtotal: 100 }])

  await page.reload()
  await page.getByRole('button', { name: 'Calendar', exact: true }).click()
  const card = page.getByRole('article').filter({ hasText: 'Fleet Wash' }).filter({ hasText: 'Siobhán' })
  // On a Sunday that Saturday is folded away with the days before.
  const earlier = page.locator('summary', { hasText: 'Earlier this week' })
  // `isVisible` does not wait, so one of the two has to be there before the next line asks which.
  await expect(card.or(earlier).first()).toBeVisible()
  if (!(await card.isVisible())) await earlier.click()
  await expect(card).toBeVisible()
  await openTeamSchedule(page)
  const row = page.getByRole('row').filter({ has: page.getByRole('rowheader', { name: 'Cody Lane' }) })
  await expect(row.getByRole('button', { name: "2:00 PM — Siobhán O'Keefe" })).toBeVisible()
})

test('on a phone, a new customer with a typed vehicle gets a job; a save that breaks off leaves none', async ({
  page,
  local,
  owner,
}) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'manager')
  await createJob(page)
  const sheet = sheetOf(page)
  await sheet.getByRole('button', { name: 'Select a customer' }).click()
  // The search finds nobody, and the name typed there is carried into the form for the new
  // customer.
  await page.getByRole('searchbox', { name: 'Search customers' }).fill('Nadia Brandt')
  await page.getByRole('button', { name: 'Add customer' }).click()
  await expect(page.getByLabel('First name')).toHaveValue('Nadia')
  // Typed with country code and spaces, the number must still be recognized as one that a customer
  // has, so numbers are compared by more than their spelling.
  await page.getByLabel('Phone').fill('+1 732 555 0121')
  await expect(page.getByText('That phone belongs to Nora Whitfield.')).toBeVisible()
  await page.getByLabel('Phone').fill('7325550177')
  await page.getByLabel('Address').fill('12 Harbor Road, Red Bank, NJ')
  // Another double click: the query at the end has to find one customer of this name, not two.
  await page.getByRole('button', { name: 'Save customer' }).dblclick()
  await expect(sheet.getByLabel('Service address')).toHaveValue('12 Harbor Road, Red Bank, NJ')

  await sheet.getByRole('button', { name: 'Select vehicles' }).click()
  await page.getByRole('radio', { name: 'Type it' }).click()
  await page.getByLabel('Vehicle', { exact: true }).fill('2021 Honda Civic')
  await page.getByRole('button', { name: 'Cars/Sedans' }).click()
  await page.getByRole('button', { name: 'Save and add another vehicle' }).click()
  await expect(page.getByText('Saved 2021 Honda Civic. Add the next one.')).toBeVisible()
  // After saving, the dialog stands ready for another vehicle. Cancelling it drops only the empty
  // one, and the saved car stays chosen.
  await page.getByRole('dialog', { name: 'New vehicle' }).getByRole('button', { name: 'Cancel' }).click()
  await addService(page, /^Essential Detail/, /2021 Honda Civic/)
  await expect(sheet.getByLabel('Price for Essential Detail')).toHaveValue('208.99')

  const before = await countJobs(owner)
  // Here the job's lines cannot be stored. A job without its lines may not stay behind, and the
  // count is read once, right after the message, so any cleaning up must be done before the
  // message shows.
  await local('switches', { 'rpc:job_save_items': '500' })
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(sheet.getByText(/^Couldn't save the services:/)).toBeVisible()
  expect(await countJobs(owner)).toBe(before)

  // Written, but the answer is lost: the next try must not make a second one.
  await local('switches', { 'rest:jobs': 'lost!' })
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(sheet.getByText('No answer. It may have been saved.')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  // The notes change between the two tries. The second save must therefore bring the job up to
  // date and not just notice that it exists, which is why the stored note is checked below.
  await sheet.getByLabel('Notes').fill('Gate 12')
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(page.getByText(/^Job #\d+ created$/)).toBeVisible()
  expect(await countJobs(owner)).toBe(before + 1)
  const columns = 'phone,last_name,vehicles(model),jobs(notes,subtotal)'
  const { data } = await owner.from('customers').select(columns).eq('full_name', 'Nadia Brandt')
  // One customer with one vehicle and one job shows that none of the repeated clicks and saves
  // left a copy. The phone was typed as bare digits and is stored in its written form.
  expect(data).toEqual([
    {
      phone: '(732) 555-0177',
      last_name: 'Brandt',
      vehicles: [{ model: 'Honda Civic' }],
      jobs: [{ notes: 'Gate 12', subtotal: 208.99 }],
    },
  ])
})

test('who gives up after a lost answer leaves no job behind', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await createJob(page)
  await chooseCustomer(page, '0125', /Walt Jernigan/)
  await addService(page, /^Fleet Wash/)
  const before = await countJobs(owner)
  await local('switches', { 'rest:jobs': 'lost!' })
  await sheetOf(page).getByRole('button', { name: 'Save job' }).click()
  await expect(page.getByText('No answer. It may have been saved.')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  // The server did store the job, although the page was told nothing. Without this check, the
  // return to the old count below would prove little.
  expect(await countJobs(owner)).toBe(before + 1)
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Discard' }).click()
  // The job is taken back after the click on "Discard", so the count is polled until it has
  // dropped.
  await expect.poll(() => countJobs(owner)).toBe(before)
})

test('a company has two vans done at its own price; the lines are changed later', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await createJob(page)
  const sheet = sheetOf(page)
  await sheet.getByLabel('Title').fill('Fleet contract')
  await chooseCustomer(page, 'bayl', /Bayline/)
  await choose(sheet.getByLabel('Contact', { exact: true }), 'Joy Tran · Dispatch')
  await sheet.getByRole('switch', { name: 'Apply fleet discount (12.5%)' }).click()
  await sheet.getByRole('button', { name: 'Select vehicles' }).click()
  await page.getByRole('checkbox', { name: /BAY 101/ }).check()
  await page.getByRole('checkbox', { name: /BAY 102/ }).check()
  await page.getByRole('button', { name: 'Done' }).click()

  await addService(page, /^Ceramic Coating/, /BAY 101/)
  await sheet.getByRole('button', { name: 'More', exact: true }).click()
  await expect(sheet.getByRole('group', { name: 'Ceramic Coating' })).toContainText(
    'Regular price $1,798.00, now $1,598.00',
  )
  await addService(page, /^Pet Hair Removal/, /BAY 102/)
  // This add-on brings no price of its own, so one is typed: 1,598 and 40 make 1,638.
  await typeInNext(page, '40')
  await expect(sheet.getByRole('status')).toContainText('$1,638.00')
  await sheet.getByRole('radio', { name: 'On field' }).click()
  await sheet.getByRole('button', { name: 'Add travel fee' }).click()
  await sheet.getByLabel('Travel fee', { exact: true }).fill('30')
  await expect(sheet.getByRole('status')).toContainText('$1,668.00')
  // Only the extra charge fails this time. Unlike a failure of the lines, it does not undo the
  // job: the job stays and the message tells what has to be added by hand.
  await local('switches', { 'rpc:job_charge_add': '500' })
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(page.getByText(/created — a travel fee or discount didn't save; add it from the job$/)).toBeVisible()
  const columns = `id,title,contact_id,subtotal,addons_total,discount_total,price_override,job_vehicles(vehicle_id,sort),job_charges(name)`
  const stored = async () => (await owner.from('jobs').select(columns).eq('title', 'Fleet contract').single()).data!
  const job = await stored()
  // The discount is 12.5% of 1,638, the service and the add-on together, which makes 204.75. The
  // travel fee of 30 has no part in it.
  expect(job).toMatchObject({ contact_id: CONTACT.dispatch, subtotal: 1598, addons_total: 40, discount_total: 204.75 })
  // The database promises no order for nested rows, so they are sorted by their stored position
  // before they are compared.
  expect(job.job_vehicles.sort((a, b) => a.sort - b.sort)).toMatchObject([
    { vehicle_id: VEHICLE.fleet1 },
    { vehicle_id: VEHICLE.fleet2 },
  ])

  await page.getByRole('button', { name: 'Edit line items' }).click()
  const lines = sheetOf(page, 'Line items')
  await lines.getByRole('button', { name: 'Remove Pet Hair Removal' }).click()
  await lines.getByRole('switch', { name: /^Charge a different total/ }).click()
  // The field starts from the sum of the lines that are left: without the 40 for the add-on that
  // is 1,598.
  await expect(lines.getByLabel('Total price')).toHaveValue('1,598.00')
  await lines.getByLabel('Total price').fill('1500')
  // Lines and price are saved by separate requests. Breaking only the PATCH lets the lines through
  // and stops the price, while reads of the same table go on as usual.
  await page.route(/rest\/v1\/jobs/, (route) =>
    route.request().method() === 'PATCH' ? route.abort() : route.fallback(),
  )
  await lines.getByRole('button', { name: 'Save line items' }).click()
  await expect(lines.getByText('No answer. It may have been saved.')).toBeVisible()
  // The lines are stored, the price is not: the page behind shows what there is now.
  await expect(page.getByRole('dialog', { name: /Fleet contract/ })).not.toContainText('Pet Hair Removal')
  await page.unroute(/rest\/v1\/jobs/)
  await lines.getByRole('button', { name: 'Save line items' }).click()
  await expect(page.getByText('Line items saved')).toBeVisible()
  // The agreed price stands beside the sum of the lines and does not replace it: the subtotal
  // remains 1,598 and the override is 1,500.
  expect(await stored()).toMatchObject({ addons_total: 0, subtotal: 1598, price_override: 1500 })
})

test('two people work on the lines of one job: what each of them did stands', async ({ page, otherDevice, owner }) => {
  const colleague = await otherDevice()
  await Promise.all([signIn(page, 'owner'), signIn(colleague, 'manager')])
  // Both sheets are open before either is saved, so each works from the same old state and the
  // second to save knows nothing of the first one's change.
  await Promise.all([page, colleague].map((each) => openLines(each, JOB.overridden)))
  const [early, late] = [sheetOf(page, 'Line items'), sheetOf(colleague, 'Line items')]
  await early.getByRole('button', { name: 'More', exact: true }).click()
  await late.getByRole('button', { name: 'Add service' }).click()
  await sheetOf(colleague, 'Add service')
    .getByRole('button', { name: /^Fleet Wash/ })
    .click()
  // The job's total was set by hand, so each of them is asked whether it stays.
  const agreedPrice = async () =>
    (await owner.from('jobs').select('price_override').eq('id', JOB.overridden).single()).data?.price_override
  // The colleague saves first and keeps the price set by hand, which stays at 249.
  await late.getByRole('button', { name: 'Save line items' }).click()
  await colleague.getByRole('alertdialog').getByRole('button', { name: 'Keep it' }).click()
  await expect(late).toBeHidden()
  expect(await agreedPrice()).toBe(249)
  // This sheet has never shown the colleague's Fleet Wash, yet saving it must not remove that
  // line. Choosing the new total clears the override to null.
  await early.getByRole('button', { name: 'Save line items' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Use the new one' }).click()
  await expect(early).toBeHidden()
  expect(await agreedPrice()).toBeNull()
  const { data } = await owner.from('job_items').select('name,qty').eq('job_id', JOB.overridden).order('sort')
  // Both changes are there: the quantity raised on one device and the service added on the other.
  expect(data).toEqual([
    { name: 'premium', qty: 2 },
    { name: 'Fleet Wash', qty: 1 },
  ])
})

test('a job from before lines existed gets them with its first edit', async ({ page, local, owner }) => {
  // Only a package and two sums are stored, without any lines. The sheet has to make its lines
  // from them: 200 for the package and 40 for the add-ons.
  const old = { customer_id: CUSTOMER.owen, package: 'Essential Detail', subtotal: 200, addons_total: 40 }
  const { data: job } = await owner.from('jobs').insert(old).select('id').single().throwOnError()
  await signIn(page, 'owner')
  await openLines(page, job.id)
  const lines = sheetOf(page, 'Line items')
  await lines.getByLabel('Price for Add-ons').fill('4')
  // The lines are stored but the answer is lost, and the sheet must close all the same, as after a
  // normal save.
  await local('switches', { 'rpc:job_save_items': 'lost!' })
  await lines.getByRole('button', { name: 'Save line items' }).click()
  await expect(lines).toBeHidden()
  await local('switches', undefined, 'DELETE')
  await openLines(page, job.id)
  await lines.getByLabel('Price for Add-ons').fill('45')
  await lines.getByRole('button', { name: 'Save line items' }).click()
  await expect(lines).toBeHidden()
  const { data } = await owner.from('job_items').select('name,unit_price').eq('job_id', job.id).order('sort')
  // The second edit has to change the lines that the first one made, from 4 to 45. Adding them
  // again would give four rows.
  expect(data).toEqual([
    { name: 'Essential Detail', unit_price: 200 },
    { name: 'Add-ons', unit_price: 45 },
  ])
})

test('a Manager without prices saves only what the catalog prices, and sees no amounts', async ({ page }) => {
  // The real answer is fetched and only its role settings are replaced, so everything else the
  // page needs stays true. The route is in place before the sign-in, or the page might load the
  // real settings.
  await page.route('**/rpc/get_business_prefs', async (route) => {
    const response = await route.fetch()
    const prefs = { ...(await response.json()), role_prefs: { Manager: { misc: { pricing: false } } } }
    await route.fulfill({ response, json: prefs })
  })
  await signIn(page, 'manager')
  await createJob(page)
  const sheet = sheetOf(page)
  await chooseCustomer(page, 'priya', /Priya Raman/)
  await addService(page, /^Pet Hair Removal/)
  await sheet.getByRole('button', { name: 'Save job' }).click()
  // Somebody who may not see prices cannot fill in a missing one either, so the save is refused
  // until the line is removed.
  await expect(sheet.getByText('Pet Hair Removal has no price for this vehicle.')).toBeVisible()
  await sheet.getByRole('button', { name: 'Remove Pet Hair Removal' }).click()
  await addService(page, /^Premium Detail/)
  // No dollar sign may appear anywhere in the sheet, sums included, even with a priced service
  // chosen.
  await expect(sheet).not.toContainText('$')
  await sheet.getByRole('button', { name: 'Save job' }).click()
  await expect(page.getByText(/^Job #\d+ created$/)).toBeVisible()
})

test('a business without services learns where they are made', async ({ page }) => {
  // Services and add-ons both come back as empty lists, so the picker has nothing to offer and
  // must say where they are made.
  await page.route(/rest\/v1\/business_(services|addons)/, (route) => route.fulfill({ json: [] }))
  await signIn(page, 'owner')
  await createJob(page)
  await chooseCustomer(page, 'terry', /Terry Voss/)
  await sheetOf(page).getByRole('button', { name: 'Add a service without a vehicle' }).click()
  await expect(sheetOf(page, 'Add service')).toContainText('under Products & Services')
})
