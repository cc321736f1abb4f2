/*
 * Drives the customer dialog and the customer section of a job page in the browser, then reads the
 * rows back through `owner` to check what was really written. Each test but the last signs in,
 * opens the form, acts on it, and waits for a message or a focus change that marks the end of the
 * save before it queries; a query sent sooner could read the row before the write.
 * `local('switches', …)` makes a named back-end request go wrong, so that a second save can be
 * tried from the same open form. The last test looks only at the layout.
 */
import { CONTACT, CUSTOMER, JOB, SHOP } from '../backend/seed/ids.ts'
import { openJob, pickCustomer } from './console.ts'
import { choose, expect, type Page, signIn, test } from './fixtures.ts'
import { overlappingTexts } from './overlaps.ts'

/**
 * Both titles are accepted, so the same helpers serve a new customer and an existing one. The
 * anchors keep out a dialog whose title merely contains these words.
 */
const form = (page: Page) => page.getByRole('dialog', { name: /^(New|Edit) customer$/ })
const save = (page: Page) => form(page).getByRole('button', { name: 'Save customer' }).click()

async function openNew(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Customer' }).click()
}

/**
 * Reaches the form by way of a job: the customer's button inside the job dialog, then the edit
 * button. `exact` matters there, because the job page also has a button called "Edit customer for
 * this job".
 */
async function openEdit(page: Page, job: string, name: string): Promise<void> {
  await openJob(page, job)
  await page.getByRole('dialog').getByRole('button', { name }).click()
  await page.getByRole('button', { name: 'Edit customer', exact: true }).first().click()
}

test('a new customer is stored once, with the picked place', async ({ page, owner, local }) => {
  await signIn(page, 'owner')
  await openNew(page)
  await expect(form(page).getByLabel('First Name')).toBeFocused()
  // The first name stays empty and this address is already taken, so one press of Save has to
  // report both problems together.
  await form(page).getByLabel('Email 1', { exact: true }).fill('nora@example.com')
  await save(page)
  await expect(form(page)).toContainText('First name is required.')
  await expect(form(page)).toContainText('A customer with this email already exists.')

  await form(page).getByLabel('First Name').fill('Ines')
  await form(page).getByLabel('Last Name').fill('Álvarez')
  await form(page).getByLabel('Email 1', { exact: true }).fill('ines@example.com')
  // Typed with the country code, this number must be shown as (732) 555-0177, the form in which it
  // is also stored. The number with +44 below has to stay as it was typed.
  await form(page).getByLabel('Phone 1', { exact: true }).fill('1 732 555 0177')
  await form(page).getByRole('button', { name: 'Add phone' }).click()
  await form(page).getByLabel('Phone 2', { exact: true }).fill('+44 20 7946 0000')
  await expect(form(page).getByLabel('Phone 1', { exact: true })).toHaveValue('(732) 555-0177')
  const address = form(page).getByLabel('Address 1', { exact: true })
  // Suggestions may not appear on the first try, so the whole step is repeated until a click
  // succeeds. The field is emptied each time, or a second round would type "harborharbor". The
  // click gives up after one second, which lets a failed round end quickly.
  await expect(async () => {
    await address.fill('')
    await address.pressSequentially('harbor')
    await page.locator('.pac-item').first().click({ timeout: 1_000 })
  }).toPass()
  await expect(form(page).getByRole('link', { name: 'Open in Google Maps' })).toBeVisible()

  // With this switch on, the form gets no answer to its save and can't tell whether the customer
  // exists. It has to be deleted before the second save, which is expected to get through.
  await local('switches', { 'rest:customers': 'lost!' })
  await save(page)
  await expect(form(page)).toContainText('No answer. It may have been saved.')
  await local('switches', undefined, 'DELETE')
  await save(page)
  await expect(page.getByText('Customer Ines Álvarez created.')).toBeVisible()
  const { data } = await owner.from('customers').select('*').eq('email', 'ines@example.com')
  // An array in toMatchObject must have the same length, so a single row here proves that saving
  // twice made one customer. The objects need only the named fields: the first phone is checked by
  // its label here and by its number in `phone`.
  expect(data).toMatchObject([
    {
      full_name: 'Ines Álvarez',
      phone: '(732) 555-0177',
      phones: [{ label: 'Mobile' }, { label: 'Mobile', number: '+44 20 7946 0000' }],
      addresses: [{ label: 'Home', address: expect.stringContaining('Harbor'), place_id: expect.any(String) }],
    },
  ])
})

test('an edit keeps what others changed meanwhile, and what a technician corrected', async ({ page, owner }) => {
  // Read before anything changes, this row is the baseline for the final comparison: whatever
  // isn't named there must still equal it.
  const { data: nora } = await owner.from('customers').select('*').eq('id', CUSTOMER.nora).single()
  // Only the single `phone` column is changed, not the `phones` list. The form must show the newer
  // number as Phone 1, and the save must carry it into the list: 0199 ends up in both.
  await owner.from('customers').update({ phone: '(732) 555-0199' }).eq('id', CUSTOMER.nora)
  await signIn(page, 'owner')
  await openEdit(page, JOB.todayConfirmed, 'Nora Whitfield')
  await expect(form(page).getByLabel('Phone 1', { exact: true })).toHaveValue('(732) 555-0199')
  await expect(form(page).getByRole('combobox', { name: 'Address 2 label' })).toHaveText('Office')
  await form(page).getByRole('button', { name: 'Remove phone 2' }).click()

  // Another writer changes the notes and the first address while the form is open. The form holds
  // the older values of both, so a save that wrote back everything it had loaded would undo "Two
  // dogs now." and "Gate code 9".
  const [home, office] = nora.addresses
  const addresses = [{ ...home, notes: 'Gate code 9' }, office]
  await owner.from('customers').update({ notes: 'Two dogs now.', addresses }).eq('id', CUSTOMER.nora)
  await form(page).getByLabel('Address 2', { exact: true }).fill('1 New Plaza')
  await save(page)
  await expect(page.getByText('Customer Nora Whitfield updated.')).toBeVisible()
  const { data } = await owner.from('customers').select('*').eq('id', CUSTOMER.nora).single()
  // toEqual refuses extra keys with a value, so the office entry may keep only its label and notes
  // beside the new text. Any other detail that belonged to the old address has to be gone.
  expect(data).toEqual({
    ...nora,
    version: expect.any(Number),
    notes: 'Two dogs now.',
    phone: '(732) 555-0199',
    phones: [{ label: 'Mobile', number: '(732) 555-0199' }],
    addresses: [addresses[0], { label: 'Office', notes: office.notes, address: '1 New Plaza' }],
  })
})

test('the people of a company are stored together, or the form says that they are not', async ({
  page,
  owner,
  local,
}) => {
  await signIn(page, 'owner')
  await openEdit(page, JOB.todayCompany, 'Bayline Rentals')
  const contacts = form(page).getByRole('region', { name: 'Contacts' })
  await contacts.getByRole('button', { name: 'Remove Ben Ashworth' }).click()
  await contacts.getByRole('group', { name: 'Joy Tran' }).getByLabel('Main contact').check()
  await contacts.getByRole('button', { name: 'Add contact' }).click()
  // A locator is looked up anew at each use, so this means whichever group is last at that moment.
  // It works as long as the added contact stays at the end, also after a refused save.
  const added = contacts.getByRole('group').last()
  await added.getByLabel('Email', { exact: true }).fill('vic@bayline.example.com')
  // A contact with a mail address but no name is refused, and the message must stand in that
  // contact's own group.
  await save(page)
  await expect(added).toContainText('Name each contact (or remove it).')
  await added.getByLabel('Name').fill('Vic Chen')

  // The customer and the contacts are saved by separate requests, so one can succeed without the
  // other. Nothing deletes this switch before the second save, which is expected to succeed; the
  // test relies on it wearing off by itself, unlike the one in the first test.
  await local('switches', { 'rpc:customer_contacts_save': '500' })
  await save(page)
  await expect(form(page)).toContainText('the contacts are not')
  await save(page)
  await expect(page.getByText('Customer Bayline Rentals updated.')).toBeVisible()
  const { data } = await owner.from('customer_contacts').select('id,name,is_main').eq('customer_id', CUSTOMER.bayline)
  // arrayContaining ignores order and lets additional rows pass. The length is what shows that Ben
  // Ashworth is gone and that the repeated save didn't store Vic Chen twice.
  expect(data).toHaveLength(3)
  expect(data).toEqual(
    expect.arrayContaining([
      { id: CONTACT.carla, name: 'Carla Munoz', is_main: false },
      { id: CONTACT.dispatch, name: 'Joy Tran', is_main: true },
      { id: expect.any(String), name: 'Vic Chen', is_main: false },
    ]),
  )
})

test('the job page changes whom a job is for and where it happens', async ({ page, owner }) => {
  const id = '00000010-0000-4000-8000-000000000999'
  // The job starts without a customer, which is why the button below says "Choose customer"; in
  // the next test, where there is one, it says "Change customer".
  await owner.from('jobs').insert({ id, status: 'Confirmed', package: 'premium', service_address: 'The old pier' })
  await signIn(page, 'owner')
  await openJob(page, id)
  const customer = page.getByRole('region', { name: 'Customer', exact: true })
  const edit = () => customer.getByRole('button', { name: 'Edit customer for this job' }).click()
  await edit()
  await customer.getByRole('button', { name: 'Choose customer' }).click()
  await pickCustomer(page, 'bayl', /Bayline Rentals/)
  await choose(customer.getByLabel('Contact'), 'Carla Munoz · Fleet manager')
  await customer.getByRole('radio', { name: 'Shop' }).click()
  await customer.getByRole('button', { name: 'Save' }).click()
  await expect(customer).toContainText('Choose a shop.')
  // The radio button is labelled "Shop" as well, so the label can match two controls; the list is
  // the later one.
  const shop = customer.getByLabel('Shop', { exact: true }).last()
  await choose(shop, 'Main Street Shop')
  await expect(shop).toHaveText('Main Street Shop')
  await customer.getByRole('button', { name: 'Save' }).click()
  // Focus returns to this button once the section has left its editing state, so it serves as the
  // sign that the save is over and the row can be read.
  await expect(customer.getByRole('button', { name: 'Edit customer for this job' })).toBeFocused()
  await expect(customer).toContainText('Carla Munoz')
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('Customer changed to Bayline Rentals')
  const { data } = await owner.from('jobs').select('*').eq('id', id).single()
  // Moving the job to a shop must also clear "The old pier", or the job would name two places.
  expect(data).toMatchObject({
    customer_id: CUSTOMER.bayline,
    contact_id: CONTACT.carla,
    shop_id: SHOP.main,
    service_address: null,
  })
})

test('a job that goes to another customer goes to their place', async ({ page, owner }) => {
  const id = '00000010-0000-4000-8000-000000000998'
  const { data: nora } = await owner.from('customers').select('address').eq('id', CUSTOMER.nora).single().throwOnError()
  // The job carries Nora's own address, and its one line is tied to her vehicle. Both could
  // wrongly stay behind when the customer changes.
  const job = { id, status: 'Confirmed', customer_id: CUSTOMER.nora, service_address: nora.address }
  await owner.from('jobs').insert(job).throwOnError()
  const { data: vehicles } = await owner.from('vehicles').select('id').eq('customer_id', CUSTOMER.nora).throwOnError()
  const line = { kind: 'service', name: 'Hand wash', unit_price: 40, vehicle_id: vehicles[0]!.id }
  await owner.rpc('job_save_items', { p_job: id, p_items: [line] }).throwOnError()
  await signIn(page, 'owner')
  await openJob(page, id)
  const customer = page.getByRole('region', { name: 'Customer', exact: true })
  await customer.getByRole('button', { name: 'Edit customer for this job' }).click()
  await customer.getByRole('button', { name: 'Change customer' }).click()
  await pickCustomer(page, 'owen', /Owen Fairchild/)
  await expect(customer).toContainText('The services move along')
  // Keeps the address that the form offers for the new customer, to compare it with what the
  // section shows after the save.
  const address = await customer.getByLabel('Service address').inputValue()
  await customer.getByRole('button', { name: 'Save' }).click()
  await expect(customer.getByRole('button', { name: 'Edit customer for this job' })).toBeFocused()
  await expect(customer).toContainText(address)
  await expect(page.getByRole('region', { name: 'Line items' })).toContainText('Hand wash')
  const { data } = await owner.from('jobs').select('customer_id,service_address,subtotal').eq('id', id).single()
  // The section shows an address although the job stores none: null means that the job follows its
  // customer's place. The subtotal of 40 shows that the one line at 40 moved along.
  expect(data).toEqual({ customer_id: CUSTOMER.owen, service_address: null, subtotal: 40 })
})

test('at twice the text size nothing overlaps in the form', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, 'owner')
  await openEdit(page, JOB.todayCompany, 'Bayline Rentals')
  await page.evaluate(() => {
    // Sizes given in rem follow the root element, so 200% doubles them: with a default of 16 px,
    // 1rem becomes 32 px. It is set with the form already open, which then has to lay itself out
    // again within 390 px.
    document.documentElement.style.fontSize = '200%'
  })
  for (const section of ['Company details', 'Contacts', 'Addresses', 'Emails']) {
    await form(page).getByRole('region', { name: section }).scrollIntoViewIfNeeded()
    // The section name is passed as the message, so a failure tells where the texts overlap.
    expect(await overlappingTexts(page), section).toEqual([])
  }
})
