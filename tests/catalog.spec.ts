/*
 * Drives the Products & Services view in a browser and compares what it shows with rows read
 * straight from the database. A test opens the view with openCatalog, finds its parts by region,
 * label and button name, and saves through one call that some tests block or leave without an
 * answer. The owner client plays two parts: it changes rows behind the back of an open page, and
 * it is the witness of what was stored. Data outlasts a test here: a later one puts right what an
 * earlier one switched off, so prices and names depend on the order in the file.
 */
import { ADDON, CATEGORY, SERVICE } from '../backend/seed/ids.ts'
import { openCatalogForms, openPane } from './console.ts'
import { drawn, expect, gate, listening, type Page, restOf, signIn, test, typeInNext } from './fixtures.ts'

/**
 * Waits for the editor to accept input before it unfolds the forms, so a caller can fill in fields
 * at once. Without a person it signs in as the Owner; tests for a business without a catalog or
 * for a Manager name theirs.
 */
async function openCatalog(page: Page, person = 'owner'): Promise<void> {
  await signIn(page, person)
  await page.getByRole('button', { name: 'Products & Services', exact: true }).click()
  // The editor is on the page but inert while the catalog is being read. Its mere presence would
  // not show that typing is possible.
  await expect(page.locator('.cat-editor:not([inert])')).toBeVisible()
  await openCatalogForms(page)
}

/**
 * Matches the one call that stores the catalog. Reads go to other addresses, so blocking this
 * leaves the page able to load.
 */
const WRITES = '**/rpc/catalog_save'
/**
 * The name must match whole: without exact, a search for one package would also find longer names
 * that contain it. Locators look up the page at each use, so a card kept in a variable still works
 * after a reload or after leaving the view and coming back.
 */
const card = (page: Page, name: string) => page.getByRole('region', { name, exact: true })
/** What is not saved waits for whoever leaves it. */
async function leaveTo(page: Page, name: string): Promise<void> {
  // Takes the first match because more than one button can carry this name.
  await page.getByRole('button', { name, exact: true }).first().click()
  // Needs something unsaved in the view. With nothing to save there is no such question, and this
  // click would wait until it times out; such visits click the menu button directly.
  await page.getByRole('button', { name: 'Leave', exact: true }).click()
}
/**
 * Clicks and does not wait for the outcome, since several tests expect a refusal, a lost
 * connection or a deleted category instead of success. Follow it with saved or with a check of the
 * bar before reading rows.
 */
const save = (page: Page) => page.getByRole('button', { name: 'Save catalog' }).click()
const saved = (page: Page) => expect(page.getByText('Products & Services saved')).toBeVisible()
/**
 * There while something is unsaved, and also the place where a save tells why it failed. Hidden
 * therefore means that nothing is left to store.
 */
const bar = (page: Page) => page.getByRole('group', { name: 'Unsaved changes' })

test('a business without a catalog builds its first service by typing it', async ({ page }) => {
  await openCatalog(page, 'harbor.owner')
  await expect(page.getByText('No categories yet.')).toBeVisible()
  await page.getByRole('button', { name: 'Add category' }).click()
  await typeInNext(page, 'Full Detail')
  await card(page, 'Category Full Detail').getByRole('button', { name: 'Add package' }).click()
  await typeInNext(page, 'Basic')
  // Saved too early on purpose, with a package name but no vehicle type and no price: both
  // complaints come together, each with the name of the package.
  await save(page)
  await expect(bar(page)).toContainText('Basic: every price needs a vehicle type. Basic: prices must be 0 or more.')
  const basic = card(page, 'Basic')
  await basic.getByLabel('Vehicle type').fill('Car')
  // The price field is labelled after its vehicle type, so "Price Car" can be found only once
  // "Car" has been typed.
  await basic.getByLabel('Price Car').fill('120')
  await basic.getByRole('button', { name: 'Add vehicle price' }).click()
  // There are two fields with this label now; the first one belongs to Car.
  await basic.getByLabel('Vehicle type').last().fill('SUV')
  await basic.getByLabel('Price SUV').fill('150')
  await save(page)
  await saved(page)
  await expect(bar(page)).toBeHidden()
  // After a reload the prices can come only from what was stored, not from the form. The card is
  // folded again and shows its prices as text, so its heading is clicked to get the fields back.
  await page.reload()
  await expect(basic).toContainText('SUV $150.00')
  await basic.getByRole('heading', { name: 'Basic' }).click()
  await expect(basic.getByLabel('Price SUV')).toHaveValue('150.00')
})

test('the bar with Save does not lie on the price that is being typed', async ({ page }) => {
  await openCatalog(page)
  const price = page.getByLabel('Price Minivans').first()
  // Brings the field to the lower edge of the window, where the bar could cover it once something
  // is unsaved.
  await price.evaluate((field) => field.scrollIntoView({ block: 'end' }))
  const { x, y } = (await price.boundingBox())!
  // Clicks at a point inside the field and types with the keyboard. A locator's own click would
  // scroll as needed and could hide the overlap that is looked for.
  await page.mouse.click(x + 20, y + 10)
  await page.keyboard.type('1')
  await expect(bar(page)).toBeVisible()
  const edges = async () => [(await price.boundingBox())!, (await bar(page).boundingBox())!]
  // The field must end where the bar begins or above it: a field at 600 that is 40 high passes
  // with a bar at 640 and fails with one at 639. It is polled because the page may still be moving
  // when the bar appears.
  await expect.poll(async () => edges().then(([field, bar]) => field!.y + field!.height <= bar!.y)).toBe(true)
})

test('a save without a connection stores nothing, and the next one keeps what another Owner changed', async ({
  page,
  owner,
}) => {
  await openCatalog(page)
  // Gives the prices of a package from low to high, one for each of its rows. A package that is
  // not stored gives an empty list, which is how the failed save is told from the successful one.
  const rows = async (name: string) => {
    const { data } = await owner
      .from('business_services')
      .select('vehicle_type,price')
      .eq('package', name)
      .order('price')
    return data?.map(({ price }) => price)
  }
  // Changed after the page has opened the catalog. A save that wrote back everything the page once
  // read would undo this 95.
  await owner.from('business_services').update({ price: 95 }).eq('id', SERVICE.fleetWash).throwOnError()
  // In the place that the next new category gets here.
  await owner.from('service_categories').insert({ name: 'Boats', slug: 'boats', sort_order: 5 }).throwOnError()

  await card(page, 'Member Wash').getByLabel('Price', { exact: true }).fill('59')
  await page.getByRole('button', { name: 'Add category' }).click()
  await typeInNext(page, 'Ceramic')
  const ceramic = card(page, 'Category Ceramic')
  await ceramic.getByRole('radio', { name: 'Private' }).click()
  // The link depends on a stored category, so until the save there is a hint in its place.
  await expect(ceramic).toContainText('Save to get its link.')
  await ceramic.getByRole('button', { name: 'Add package' }).click()
  await typeInNext(page, 'Gold')
  const gold = card(page, 'Gold')
  await gold.getByRole('radio', { name: 'Single price' }).click()
  // Choosing a single price is confirmed by this second button before the one price field can be
  // filled in.
  await page.getByRole('button', { name: 'Use a single price' }).click()
  await gold.getByLabel('Price', { exact: true }).fill('300')
  await page.getByRole('button', { name: 'Add add-on' }).click()
  await typeInNext(page, 'Topper')
  // Ties the add-on to a category that has no row yet. The save has to store both and leave the
  // add-on with the id under which the category is found later.
  await card(page, 'Topper').getByRole('checkbox', { name: 'Ceramic' }).check()

  await page.route(WRITES, (route) => route.abort())
  await save(page)
  await expect(bar(page)).toContainText('Could not save everything: No connection.')
  await page.unroute(WRITES)
  // Nothing may be stored in part: the new package has no row, and Member Wash still costs 49
  // although 59 was typed.
  expect([await rows('Gold'), await rows('Member Wash')]).toEqual([[], [49]])
  // Leaving and returning must not lose the drafts of the failed save; the next step types into
  // the Gold card that was never stored.
  await leaveTo(page, 'Calendar')
  await page.getByRole('button', { name: 'Products & Services', exact: true }).click()

  await gold.getByLabel('Price', { exact: true }).fill('310')
  await save(page)
  await saved(page)
  await expect(bar(page)).toBeHidden()
  // Three origins meet in one save: 310 was typed after the failure and replaces 300, 59 was typed
  // before it, and 95 came from elsewhere and was not touched on this page.
  expect([await rows('Gold'), await rows('Member Wash'), await rows('Fleet Wash')]).toEqual([[310], [59], [95]])
  const { data: category } = await owner.from('service_categories').select('id').eq('slug', 'ceramic').single()
  const { data: addon } = await owner.from('business_addons').select('category_ids').eq('name', 'Topper').single()
  expect(addon?.category_ids).toEqual([category?.id])
  // Copying needs the browser's permission, so it is granted before the click.
  await page.context().grantPermissions(['clipboard-write'])
  await ceramic.getByRole('button', { name: 'Copy link' }).click()
  await expect(page.getByText('Private link copied')).toBeVisible()
})

test('what was deleted on another device is named, and the rest is saved', async ({ page, owner }) => {
  await openCatalog(page)
  await card(page, 'Fleet Wash').getByLabel('Price', { exact: true }).fill('99')
  await card(page, 'Member Wash').getByLabel('Price', { exact: true }).fill('61')
  // The page has read this category and holds unsaved prices when it disappears from the database.
  await owner.from('service_categories').delete().eq('id', CATEGORY.fleet).throwOnError()
  // This save ends in a message and not in success, so it is not followed by saved. The second one
  // stores what remains, and the price of 61 shows that it was not lost with the category.
  await save(page)
  await expect(bar(page)).toContainText('Fleet was deleted on another device')
  await expect(card(page, 'Category Fleet')).toBeHidden()
  await save(page)
  await expect(bar(page)).toBeHidden()
  const { data } = await owner.from('business_services').select('price').eq('id', SERVICE.memberWash).single()
  expect(data?.price).toBe(61)
})

test('unsaved prices stay with their vehicle types, whatever these are called meanwhile', async ({ page, owner }) => {
  await openCatalog(page)
  await card(page, 'Essential Detail').getByLabel('Price Small Trucks').fill('321')
  await leaveTo(page, 'Preferences')
  await openPane(page, 'Vehicle types')
  // Counted from zero, so this is the third type, the one called Small Trucks until now. The pane
  // is named because the catalog uses the same label.
  await page.locator('.prefs-pane').getByLabel('Vehicle type', { exact: true }).nth(2).fill('Pickups')
  // Renamed and moved in one go, so that neither the old name nor the old position leads to the
  // right type any more. The unsaved 321 still has to follow it.
  await page.getByRole('button', { name: 'Move Pickups up' }).click()
  await page.getByRole('button', { name: 'Save Vehicle types' }).click()
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await page.getByRole('button', { name: 'Products & Services', exact: true }).click()
  await expect(card(page, 'Essential Detail').getByLabel('Price Pickups')).toHaveValue('321.00')
  await save(page)
  await saved(page)
  // Searches by price and not by package: exactly one row may have 321, and under the new name. A
  // price put under a wrong type, or under two, would show here.
  const { data } = await owner.from('business_services').select('vehicle_type').eq('price', 321)
  expect(data).toEqual([{ vehicle_type: 'Pickups' }])
})

test('who comes back while the catalog is read cannot type into what is about to go', async ({ page }) => {
  // Both watchers are set up before the catalog opens, because they are to notice what happens
  // while it loads. They are awaited afterwards, before the counting starts.
  const hears = listening(page, 'tovrena-records')
  const allIsRead = restOf(page)
  await openCatalog(page)
  // What earlier changes make it read is not what is counted here.
  await hears
  await allIsRead()
  // One pair of gates for each of the two reads: asked opens when the request has been made,
  // answers holds it back until the test lets it go.
  const answers = [gate(), gate()]
  const asked = [gate(), gate()]
  let reads = 0
  await page.route(/\/business_services\?select/, async (route) => {
    // Numbers the reads in the order they are made. A third one would find no gate, and the
    // optional calls let it pass without waiting.
    const read = reads++
    asked[read]?.open()
    await answers[read]?.opened
    await route.continue()
  })
  const visit = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  // Each round leaves the view, returns and waits until that visit's read is under way. Two reads
  // are then open at once, the older one for a visit that is over.
  for (const { opened } of asked) {
    await visit('Calendar')
    await visit('Products & Services')
    await opened
  }
  // Waits for the response from before the gate opens; started later, it could miss it.
  const first = page.waitForResponse(/\/business_services\?select/)
  answers[0]!.open()
  await (await first).finished()
  // A check for hidden passes at once if the editor is still inert. Only after the answer has
  // arrived in full and the page has drawn does it show that the first answer did not unlock the
  // editor.
  await drawn(page)
  const editable = page.locator('.cat-editor:not([inert])')
  await expect(editable).toBeHidden()
  // The second answer belongs to the visit that is open, so from here on typing is possible.
  answers[1]!.open()
  await expect(editable).toBeVisible()
})

test('a photo is kept with its package, and its file goes with it', async ({ page, owner }) => {
  await openCatalog(page)
  const wash = card(page, 'Winter Wash')
  // A piece of the screen serves as a real picture of 300 by 200, with no image file to keep
  // beside the tests.
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 200 } })
  await wash.getByLabel('Add photo').setInputFiles({ name: 'wash.png', mimeType: 'image/png', buffer: picture })
  await expect(wash.getByRole('img', { name: 'Photo of Winter Wash' })).toBeVisible()
  await save(page)
  await saved(page)
  const stored = async () =>
    (await owner.from('business_services').select('image_url').eq('id', SERVICE.retired).single()).data?.image_url
  // Kept before the photo is removed, because afterwards the row no longer holds the address under
  // which the file was.
  const link = await stored()
  // A PNG went in and a JPEG is served, so the picture was converted on its way to the store.
  expect((await fetch(link)).headers.get('content-type')).toBe('image/jpeg')
  await wash.getByRole('button', { name: 'Remove', exact: true }).click()
  await save(page)
  // Two things end separately: the row loses its link, and the file stops being served. Both are
  // polled, as this save is not waited for in any other way.
  await expect.poll(stored).toBeNull()
  await expect.poll(async () => (await fetch(link)).ok).toBe(false)
})

test('a Manager reads the catalog with commissions and changes nothing', async ({ page }) => {
  await openCatalog(page, 'manager')
  const coating = card(page, 'Ceramic Coating')
  // Also shows that the catalog is drawn. The count of zero buttons further down would pass on an
  // empty page as well.
  await expect(coating.getByLabel('Commission %')).toHaveValue('15')
  await expect(coating.getByLabel('Commission %')).toBeDisabled()
  await expect(coating.getByRole('switch', { name: 'Taxable' })).toBeDisabled()
  // Limited to this view, so that buttons with such words in the rest of the console do not count.
  await expect(page.locator('#view-products').getByRole('button', { name: /Add|Delete|More|Copy|Clear/ })).toHaveCount(
    0,
  )
})

test('the Owner sets up what online booking sells; a Manager sees it', async ({ page, owner, otherDevice }) => {
  await openCatalog(page)
  await page.getByRole('button', { name: 'Add gift card' }).click()
  const form = page.getByRole('dialog', { name: 'New gift card for sale' })
  await form.getByLabel('Name').fill('Any wash')
  // Refused: 0.5 is below one dollar, and no comma stands between it and 40. The later "$20, 40"
  // passes, so the dollar sign may be there or not, and both amounts are shown with it.
  await form.getByLabel('Amounts to choose from').fill('$20, 40 0.5')
  await form.getByRole('switch', { name: 'Let customers type any amount' }).click()
  await form.getByRole('button', { name: 'Save gift card' }).click()
  await expect(form.getByText('Amounts must be between $1 and $10,000, separated by commas.')).toBeVisible()
  await form.getByLabel('Amounts to choose from').fill('$20, 40')
  await form.getByRole('button', { name: 'Save gift card' }).click()
  // The limits of 25 and 500 were not typed here; they come with the switch.
  await expect(page.getByText('Gift Cards · $20, $40 · any amount $25–$500')).toBeVisible()
  // Nobody adds this category in the test, yet the gift card needs it. There must be exactly one,
  // with this slug.
  const { data } = await owner.from('service_categories').select('slug').eq('name', 'Gift Cards')
  expect(data).toEqual([{ slug: 'gift-cards' }])
  await expect(card(page, 'Category Gift Cards')).toBeVisible()

  const other = await otherDevice()
  await openCatalog(other, 'manager')
  // Waits for the card itself first; otherwise the absence of its buttons would prove nothing.
  await expect(other.getByText('Any wash')).toBeVisible()
  await expect(other.getByRole('button', { name: /^(Add gift card|Edit|Delete)$/ })).toHaveCount(0)
})

test('a sale follows its dates, and its switch once they are cleared', async ({ page }) => {
  await openCatalog(page)
  const sale = card(page, 'Ceramic Coating').getByRole('group', { name: 'Sale of Ceramic Coating' })
  await expect(sale.getByText(/^Scheduled · on sale until/)).toBeVisible()
  await sale.getByRole('button', { name: 'Clear dates' }).click()
  // Focus has to move to the switch when the dates are cleared. The next key press goes to
  // whatever has the focus, so this is a condition for it as well as a check.
  await expect(sale.getByRole('switch', { name: 'On sale' })).toBeFocused()
  await page.keyboard.press('Space')
  // The regular price lies above 700 and not above 900, so the first value is refused and the
  // second one can be saved.
  await sale.getByLabel('Sale price').fill('900')
  await expect(sale).toContainText('Sale price must be below the regular price.')
  await sale.getByLabel('Sale price').fill('700')
  await save(page)
  await saved(page)
  await expect(sale.getByRole('switch', { name: 'On sale' })).toBeChecked()
})

test('an add-on of a group from elsewhere shows that group', async ({ page, owner }) => {
  // Set before the catalog opens, so the page reads a group that its own list does not contain. It
  // must show the value as it is instead of an empty or different choice.
  await owner.from('business_addons').update({ category: 'marine' }).eq('id', ADDON.untaxed).throwOnError()
  await openCatalog(page)
  const group = card(page, 'Child Seat Cleaning').getByLabel('Group')
  await expect(group).toHaveText('marine (not in the list)')
})

test('two Owners change one package at the same time, and both changes stay', async ({ page, owner, otherDevice }) => {
  // The first page must be listening before the other one saves, or it could miss the change it is
  // expected to show.
  const hears = listening(page, 'tovrena-records')
  await openCatalog(page)
  await hears
  const mine = card(page, 'Essential Detail')
  // Stays unsaved while the other Owner changes the same package, so the draft has to live through
  // both of their saves.
  await mine.getByLabel('Description').fill('Hand wash')

  const other = await otherDevice()
  await openCatalog(other)
  const theirs = card(other, 'Essential Detail')
  await theirs.getByRole('button', { name: 'Remove the Minivans price' }).click()
  await save(other)
  await saved(other)
  // Shows that the removal has reached this page. The price that comes next is a new one, which
  // this page may not know of yet when it saves.
  await expect(mine.getByLabel('Price Minivans')).toBeHidden()
  await theirs.getByRole('button', { name: 'Add vehicle price' }).click()
  await theirs.getByLabel('Price Minivans').fill('222')
  await save(other)
  // Without waiting for what the other page hears.
  await expect(bar(other)).toBeHidden()

  // The switch and the description belong to the package, but they are stored in the row of each
  // vehicle type, including the row that the other Owner has just added.
  await mine.getByRole('switch', { name: 'Bookable online' }).click()
  await save(page)
  await saved(page)
  await expect(mine.getByLabel('Price Minivans')).toHaveValue('222.00')
  await expect(theirs.getByRole('switch', { name: 'Bookable online' })).not.toBeChecked()
  await expect(theirs.getByLabel('Description')).toHaveValue('Hand wash')
  const { data } = await owner
    .from('business_services')
    .select('is_active,description')
    .eq('package', 'Essential Detail')
  // The loop below would pass without a single row, and one row would not show that the change
  // reached the others.
  expect(data!.length).toBeGreaterThan(1)
  for (const row of data!) expect(row).toEqual({ is_active: false, description: 'Hand wash' })
})

test('after a lost answer, Discard shows what is stored, and it can be corrected', async ({ page, owner, local }) => {
  await openCatalog(page)
  // Lets the save go through to the back end but not its answer, so the page cannot know whether
  // it was stored. Route and switches are taken away before Discard, because Discard has to read
  // what is there.
  const loseAnswer = async () => {
    await page.route(WRITES, async (route) => {
      // What is read before the save still arrives.
      await local('switches', { 'rpc:catalog_save': 'lost!', 'rest:business_services': 'lost!' })
      await route.continue()
    })
    await save(page)
    await expect(bar(page)).toContainText('No answer. It may have been saved.')
    await page.unroute(WRITES)
    await local('switches', undefined, 'DELETE')
    await bar(page).getByRole('button', { name: 'Discard' }).click()
  }
  const price = card(page, 'Member Wash').getByLabel('Price', { exact: true })
  await price.fill('5')
  await loseAnswer()
  // The save had been carried out, so Discard leads to the stored 5 and not to the price from
  // before the typing.
  await expect(price).toHaveValue('5.00')

  await card(page, 'Category Members').getByRole('button', { name: 'Add package' }).click()
  await typeInNext(page, 'Hand Wax')
  const added = card(page, 'Hand Wax')
  await added.getByRole('radio', { name: 'Single price' }).click()
  await page.getByRole('button', { name: 'Use a single price' }).click()
  await added.getByLabel('Price', { exact: true }).fill('80')
  await loseAnswer()
  // The same for a package that was new: Discard must keep it, since it has been stored by now.
  await expect(added.getByLabel('Price', { exact: true })).toHaveValue('80.00')
  await price.fill('55')
  await save(page)
  await saved(page)
  await expect(bar(page)).toBeHidden()
  const { data } = await owner
    .from('business_services')
    .select('package,price')
    .in('package', ['Member Wash', 'Hand Wax'])
  // The query asks for no order, so the rows are sorted as text. A Hand Wax stored twice would
  // show as a third entry.
  expect(data!.map((row) => `${row.package} ${row.price}`).sort()).toEqual(['Hand Wax 80', 'Member Wash 55'])
})

test('a photo that is still on its way waits for whoever leaves the view', async ({ page }) => {
  await openCatalog(page)
  const photo = gate()
  // Holds the upload back until the user has left the view and returned.
  await page.route('**/storage/v1/object/**', async (route) => {
    await photo.opened
    await route.continue()
  })
  const wash = card(page, 'Winter Wash')
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 300, height: 200 } })
  await wash.getByLabel('Add photo').setInputFiles({ name: 'wash.png', mimeType: 'image/png', buffer })
  // Clicked without leaveTo: an upload on its way raises no question here.
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  await page.getByRole('button', { name: 'Products & Services', exact: true }).click()
  await expect(page.locator('.cat-editor:not([inert])')).toBeVisible()
  // The photo arrives when the view has been opened anew, and must still find its package and
  // count as unsaved.
  photo.open()
  await expect(wash.getByRole('img', { name: 'Photo of Winter Wash' })).toBeVisible()
  await expect(bar(page)).toBeVisible()
})

test('vehicle types that two Owners rename keep their places and prices', async ({ page, owner, otherDevice }) => {
  // An earlier journey takes it off the booking page.
  await owner.from('business_services').update({ is_active: true }).eq('package', 'Essential Detail').throwOnError()
  const hears = listening(page, 'tovrena-records')
  await signIn(page, 'owner')
  await hears
  const names = (at: Page) => at.locator('.prefs-pane').getByLabel('Vehicle type', { exact: true })
  await openPane(page, 'Vehicle types')
  // Remains a draft on the first page while the other Owner renames the second type and saves.
  await names(page).nth(0).fill('Sedans')

  const other = await otherDevice()
  await openCatalog(other)
  await card(other, 'Member Wash').getByLabel('Price', { exact: true }).fill('57')
  // Copies a stored row under the old name, without its id, into a package that neither page had
  // when it opened. The later renaming has to reach this row too.
  const { data: before } = await owner.from('business_services').select('*').eq('vehicle_type', 'Cars/Sedans').limit(1)
  const { id: _, ...price } = before![0]
  await owner
    .from('business_services')
    .insert({ ...price, package: 'Added meanwhile' })
    .throwOnError()
  await leaveTo(other, 'Preferences')
  await openPane(other, 'Vehicle types')
  await names(other).nth(1).fill('SUVs')
  await other.getByRole('button', { name: 'Save Vehicle types' }).click()
  await expect(other.getByText('Saved ✓')).toBeVisible()
  // The saved name comes in beside the draft; the first field is not saved until the next step.
  await expect(names(page).nth(1)).toHaveValue('SUVs')

  await page.getByRole('button', { name: 'Save Vehicle types' }).click()
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await expect(names(other).nth(0)).toHaveValue('Sedans')
  const { data } = await owner.from('business_settings').select('vehicle_types').eq('business_id', 'demo').single()
  // Each Owner saved one name, and both are there in their old places. Had the second save sent
  // the list as it was first read, "SUVs" would be gone.
  expect(data?.vehicle_types.slice(0, 2)).toEqual(['Sedans', 'SUVs'])
  const { data: added } = await owner.from('business_services').select('vehicle_type').eq('package', 'Added meanwhile')
  expect(added).toEqual([{ vehicle_type: 'Sedans' }])
  // Customers' vehicles are still called as before.
  for (const owners of [page, other]) {
    // Asks inside the page for a price by the name that was just replaced. It is polled, since the
    // pages may take the change in at different times.
    const formerPrice = () =>
      owners.evaluate(() => window.APP_CONFIG.getServicePrice('full', 'Essential Detail', 'Cars/Sedans'))
    await expect.poll(formerPrice).toBe(208.99)
  }
  // What was being edited there is still to be saved.
  await other.getByRole('button', { name: 'Products & Services', exact: true }).click()
  await expect(card(other, 'Member Wash').getByLabel('Price', { exact: true })).toHaveValue('57.00')
  await expect(bar(other)).toBeVisible()
})

test('a long category is drawn bit by bit; what is searched for or just added is there', async ({ page, owner }) => {
  // With the two packages the category has already, these make the 32 that the page counts. Their
  // order runs from 5000 to 7900, which puts Polish 29 last among them.
  const rows = Array.from({ length: 30 }, (_, n) => ({
    category: 'full',
    category_id: CATEGORY.full,
    package: `Polish ${n}`,
    vehicle_type: 'Trucks',
    price: 100,
    sort_order: 5000 + 100 * n,
  }))
  await owner.from('business_services').insert(rows).throwOnError()
  await openCatalog(page)
  const category = card(page, 'Category Full Detail')
  await expect(category.getByText(' of 32 packages')).toBeVisible()
  // The count includes this package although its card is not drawn yet.
  await expect(card(page, 'Polish 29')).toHaveCount(0)

  await category.getByRole('button', { name: 'Add package' }).click()
  await typeInNext(page, 'Quick Wash')
  // A package just added has its card and the focus at once, though others still wait to be drawn.
  await expect(card(page, 'Quick Wash').getByLabel('Package name')).toBeFocused()
  // The search finds a package that had not been drawn, in spite of the small letter. It hides the
  // new one, which does not match.
  await page.getByLabel('Search products and services').fill('polish 29')
  await card(page, 'Polish 29').getByRole('heading', { name: 'Polish 29' }).click()
  await expect(card(page, 'Polish 29').getByLabel('Price Trucks')).toHaveValue('100.00')
  await expect(card(page, 'Quick Wash')).toHaveCount(0)
})
