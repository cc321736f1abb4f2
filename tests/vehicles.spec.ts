/*
 * Drives the vehicle form in a real page: the tests sign in as the owner, open the form through
 * modules found on `window`, and work it by its roles and labels. The opening promise stays in the
 * page as `saved`, so a test can use the dialog first and read the resulting labels after it
 * closes. `openVehicle` therefore has to come before `saved`, and a new opening replaces the
 * earlier promise. Where the screen alone proves too little, the tests read the rows through
 * `owner`, count requests, or hold answers back with routes, a gate and a fake clock.
 */
import { CUSTOMER, VEHICLE } from '../backend/seed/ids.ts'
import { FakePhone } from './fake-phone.ts'
import { expect, gate, type Page, signIn, test } from './fixtures.ts'

/**
 * The ninth character is a check digit. Here the weighted sum is 398, and 398 modulo 11 leaves 2,
 * the digit that stands there. Ending in 7 instead adds 6 × 2, and 410 leaves 3, so that a single
 * changed digit makes the VIN wrong.
 */
const VIN = '5TDKZRFH2PS900101'
const OTHER_VIN = '1FTBW2CM9NKA90102'

/**
 * Matches the end of the dialog's name, so that the scanner's own dialog, "Scan VIN", is never
 * taken for the form.
 */
const sheet = (page: Page) => page.getByRole('dialog', { name: /vehicle$/ })
/**
 * `exact` keeps "Scan VIN" apart from "Scan VIN instead", and "+ Add another" from "+ Add another
 * vehicle". It has no effect on a regular expression, which is why those bring their own `^`.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const save = (page: Page) => button(page, 'Save vehicle').click()

interface ConsolePage {
  TovrenaVehicleForm: typeof import('../src/shared/vehicles/screen.ts')
  TovrenaVehicleInfo: typeof import('../src/shared/rules/vehicles/vehicle-info.ts')
  /**
   * Settles only when the form closes. Reading it from a test waits for that, so a form that stays
   * open shows up as a timeout there.
   */
  saved: Promise<string[]>
}

/** Opens the vehicle screen as any other screen does. */
async function openVehicle(page: Page, options: { customerId: string; vehicleId?: string }): Promise<void> {
  await page.waitForFunction(() => 'TovrenaVehicleForm' in window)
  // The function runs in the page, where this module's variables are out of reach, so the options
  // travel as its argument.
  await page.evaluate((given) => {
    const console = window as unknown as ConsolePage
    const labels = async () =>
      (await console.TovrenaVehicleForm.openVehicle(given)).map(console.TovrenaVehicleInfo.label)
    // Stored, not returned: `evaluate` waits for a returned promise, and this one can't settle
    // before the test has worked the form.
    console.saved = labels()
  }, options)
  await expect(sheet(page)).toBeVisible()
}

/** The labels of what the screen hands back once it has closed. */
const saved = (page: Page) => page.evaluate(() => (window as unknown as ConsolePage).saved)

test('a customer gets a car from the library, then one typed by name', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openVehicle(page, { customerId: CUSTOMER.terry })
  await expect(sheet(page)).toContainText('Terry Voss')
  await expect(button(page, 'Save vehicle')).toBeDisabled()

  await button(page, /^Find vehicle/).click()
  await page.getByLabel('Search vehicles').fill('20')
  await expect(button(page, '1999')).toBeHidden()
  // By keyboard, because the pressed year gives way to the next step, and the focus has to move on
  // to "Make".
  await button(page, '2022').press('Enter')
  await expect(button(page, 'Make')).toBeFocused()
  await button(page, 'Honda').click()
  // The year's chip leads back to the years.
  await button(page, '2022').click()
  // This is the year in the list, no longer the chip. Picking it asks for the make anew, so Honda
  // gives way to Toyota.
  await button(page, '2022').click()
  await button(page, 'Toyota').click()
  await button(page, 'Camry').click()
  await expect(button(page, 'Cars/Sedans · suggested')).toHaveAttribute('aria-pressed', 'true')
  await page.getByLabel('License plate 1').fill('tvr 100')
  await button(page, '+ Add another').click()
  await expect(page.getByLabel('License plate 2')).toBeFocused()
  await button(page, 'Blue').click()
  // Saves the Camry and keeps the form open for the next vehicle, so one opening hands back two
  // labels.
  await button(page, '+ Add another vehicle').click()

  await expect(page.getByText('Saved 2022 Toyota Camry. Add the next one.')).toBeVisible()
  await page.getByRole('radio', { name: 'Type it' }).click()
  await page.getByLabel('Vehicle', { exact: true }).fill('1967 Shelby GT500 restomod')
  await save(page)
  expect(await saved(page)).toEqual(['2022 Toyota Camry', '1967 Shelby GT500 restomod'])

  const { data } = await owner.from('vehicles').select().eq('customer_id', CUSTOMER.terry).order('created_at')
  // The array has to match in length too: exactly these two rows, in the order they were saved.
  // The plate typed as "tvr 100" is stored in capitals, the year 1967 is taken out of the typed
  // name, and a plate left empty becomes null.
  expect(data).toMatchObject([
    {
      is_default: true,
      year: '2022',
      make: 'Toyota',
      license_plate: 'TVR 100',
      color: 'Blue',
      vehicle_type: 'Cars/Sedans',
    },
    { is_default: false, display_name: '1967 Shelby GT500 restomod', year: '1967', license_plate: null },
  ])
})

test('one line of text finds a vehicle, and only the newest search counts', async ({ page }) => {
  await signIn(page, 'owner')
  await openVehicle(page, { customerId: CUSTOMER.terry })
  await button(page, /^Find vehicle/).click()
  const search = page.getByLabel('Search vehicles')
  await search.fill('tesla')
  await expect(page.getByRole('dialog').getByText('No matches. Begin with the year.')).toBeVisible()
  // One text serves two steps: "2022" settles the year and "te" narrows the makes. Picking Tesla
  // empties the field, so that "3" then searches the models.
  await search.fill('2022 te')
  await button(page, 'Tesla').click()
  await expect(search).toHaveValue('')
  await expect(button(page, 'Model Y')).toBeVisible()
  await search.fill('3')
  await expect(button(page, 'Model Y')).toBeHidden()
  await button(page, 'Model 3').click()
  await expect(sheet(page)).toContainText('2022 Tesla Model 3')
})

test('a VIN tells the vehicle and who has it already; another digit takes that back', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openVehicle(page, { customerId: CUSTOMER.terry })
  const vin = page.getByLabel(/^VIN/)
  await vin.fill('5tdkz-rfh2 ps900101')
  await expect(vin).toHaveValue(VIN)
  await expect(button(page, /^2023 Toyota Highlander XLE/)).toContainText(`From VIN · ${VIN}`)
  await expect(page.getByText("This VIN is already on Nora Whitfield's 2023 Toyota Highlander XLE.")).toBeVisible()

  await vin.press('Home')
  await vin.press('Delete')
  // The space is dropped and the 5 goes in front again. If cleaning the value sent the caret to
  // the end, the 5 would land there and the position below would be 17, not 1.
  await vin.pressSequentially(' 5')
  await expect(vin).toHaveValue(VIN)
  expect(await vin.evaluate((input: HTMLInputElement) => input.selectionStart)).toBe(1)

  await vin.press('End')
  // With 16 characters left it is no VIN any more, so both the verification and the note about its
  // other owner have to go.
  await vin.press('Backspace')
  await expect(page.getByText('Verified')).toBeHidden()
  await expect(page.getByText(/^This VIN is already/)).toBeHidden()
  await vin.pressSequentially('7')
  await expect(page.getByText("Check the VIN — it doesn't look right. You can still save.")).toBeVisible()
  await save(page)
  expect(await saved(page)).toEqual(['2023 Toyota Highlander XLE'])
  const { data } = await owner
    .from('vehicles')
    .select('vin_decoded')
    .eq('vin', `${VIN.slice(0, -1)}7`)
  // The name that came from the first VIN stays, but the mark of a decoded VIN must not be stored
  // with the altered one.
  expect(data).toEqual([{ vin_decoded: null }])
})

test('without the library a vehicle is typed, and a late answer touches nothing', async ({ page, local }) => {
  // Before the page loads, so that its timers already run on the clock that is moved forward
  // below.
  await page.clock.install()
  await signIn(page, 'owner')
  await local('switches', { vpic: 'down!' })
  await openVehicle(page, { customerId: CUSTOMER.terry })
  await page.getByLabel(/^VIN/).fill(OTHER_VIN)
  await button(page, /^Find vehicle/).click()
  await button(page, '2021').click()
  await expect(page.getByRole('alert')).toContainText('Vehicle library unavailable — type it instead')
  await expect(page.getByLabel('Vehicle', { exact: true })).toBeFocused()
  // Typed at the keyboard, not into a chosen field: the text arrives only if the focus really
  // moved there.
  await page.keyboard.type('2021 Ford Transit')
  await save(page)
  expect(await saved(page)).toEqual(['2021 Ford Transit'])

  await local('switches', { vpic: 'slow' })
  await openVehicle(page, { customerId: CUSTOMER.terry })
  await page.getByLabel(/^VIN/).fill(OTHER_VIN)
  await page.getByLabel(/^VIN/).fill(VIN)
  await expect(sheet(page)).toContainText('2023 Toyota Highlander XLE')
  // Past the moment when the page gives up the first search.
  await page.clock.runFor(8_500)
  // Checked a second time, since the overtaken search for the other VIN could have changed the
  // form in the meantime.
  await expect(sheet(page)).toContainText('2023 Toyota Highlander XLE')

  const answer = gate()
  await page.route('**/vpic/**', (route) => answer.opened.then(() => route.continue()))
  await page.getByLabel(/^VIN/).fill(OTHER_VIN)
  await page.getByRole('radio', { name: 'Type it' }).click()
  await page.getByLabel('Vehicle', { exact: true }).fill('The blue van')
  answer.open()
  // Shows that the held answer has arrived. Without this wait the next check could pass before the
  // answer had a chance to overwrite the typed name.
  await expect(page.getByText('Verified')).toBeVisible()
  await expect(page.getByLabel('Vehicle', { exact: true })).toHaveValue('The blue van')
})

test('an edit writes only what changed; the default mark moves; deleting asks', async ({ page, owner }) => {
  await signIn(page, 'owner')
  const rowsOf = async () =>
    (await owner.from('vehicles').select().eq('customer_id', CUSTOMER.nora).order('created_at')).data!
  const before = await rowsOf()
  const classic = before.find(({ id }) => id === VEHICLE.noraClassic)

  const writes: unknown[] = []
  page.on('request', (request) => {
    // Collects the body of each update, so that an empty list proves a save without changes sent
    // none.
    if (request.method() === 'PATCH' && request.url().includes('/vehicles')) writes.push(request.postDataJSON())
  })
  await openVehicle(page, { customerId: CUSTOMER.nora, vehicleId: VEHICLE.noraClassic })
  await save(page)
  expect(await saved(page)).toHaveLength(1)
  expect(writes).toEqual([])

  await openVehicle(page, { customerId: CUSTOMER.nora, vehicleId: VEHICLE.noraClassic })
  await page.getByLabel('Other color').fill('Nardo gray')
  await page.getByRole('switch', { name: 'Default vehicle' }).click()
  await save(page)
  await saved(page)
  expect(writes[0]).toEqual({ color: 'Nardo gray', is_default: true })
  // Filtering all of the customer's rows also proves that the former default lost its mark, and
  // that nothing else in this row changed.
  expect((await rowsOf()).filter(({ is_default }) => is_default)).toEqual([
    { ...classic, color: 'Nardo gray', is_default: true },
  ])

  const question = page.getByRole('alertdialog')
  await openVehicle(page, { customerId: CUSTOMER.nora, vehicleId: VEHICLE.noraSuv })
  await button(page, 'Delete vehicle').click()
  await expect(question).toHaveAccessibleDescription(/^It is taken off these open jobs: #\d+\s\(\w+\s\d+\)/)
  // Two buttons bear this name while the question is open. The question's own comes last in the
  // page; the next line presses the form's.
  await button(page, 'Cancel').last().click()
  await button(page, 'Cancel').click()

  await openVehicle(page, { customerId: CUSTOMER.nora, vehicleId: VEHICLE.noraBoat })
  await button(page, 'Delete vehicle').click()
  await question.getByRole('button', { name: 'Delete vehicle' }).click()
  expect(await saved(page)).toEqual([])
  // One fewer, the boat: the cancelled deletion above left its vehicle in place.
  expect(await rowsOf()).toHaveLength(before.length - 1)

  // Deleted by a colleague, it does not come back as a row that has nothing but its color.
  await openVehicle(page, { customerId: CUSTOMER.nora, vehicleId: VEHICLE.noraClassic })
  await page.getByLabel('Other color').fill('Cream')
  await owner.from('vehicles').delete().eq('id', VEHICLE.noraClassic)
  await save(page)
  await expect(page.getByText(/^Couldn't save the vehicle:/)).toBeVisible()
  // The boat and the classic are gone. Had the save inserted the missing row again, only one would
  // be.
  expect(await rowsOf()).toHaveLength(before.length - 2)
})

test('a refused save keeps the form, and leaving during a save still hands the vehicle over', async ({ page }) => {
  await signIn(page, 'owner')
  await openVehicle(page, { customerId: CUSTOMER.dale })
  await page.getByRole('radio', { name: 'Marine' }).click()
  await page.getByLabel('Name').fill('Sea Ray 320')
  await page.getByLabel('HIN').fill('abc12345d404')

  // Refuses a single request; the later save gets through to the route below.
  await page.route(
    '**/rest/v1/vehicles*',
    (route) => route.fulfill({ status: 500, json: { message: 'Out of order' } }),
    { times: 1 },
  )
  await save(page)
  await expect(page.getByText("Couldn't save the vehicle: Out of order")).toBeVisible()
  await expect(page.getByLabel('Name')).toHaveValue('Sea Ray 320')

  await page.route('**/rest/v1/vehicles*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 600))
    await route.continue()
  })
  // The save is held for 600 ms, so "Close" comes while it is still under way. The form disappears
  // at once, yet its promise has to wait for the saved vehicle.
  await button(page, '+ Add another vehicle').click()
  await button(page, 'Close').click()
  await expect(sheet(page)).toBeHidden()
  expect(await saved(page)).toEqual(['Sea Ray 320'])
})

test.describe('scanning', () => {
  test('in a browser the camera looks until it sees a VIN', async ({ page }) => {
    await page.addInitScript(() => {
      // One entry for each look: nothing, a link, then the VIN behind an extra I, a letter that no
      // VIN contains. The scanner has to go on past the first two and drop the I.
      const found = [[], [{ rawValue: 'https://example.com' }], [{ rawValue: 'I5TDKZRFH2PS900101' }]]
      Object.assign(window, {
        // A plain function, since an arrow function can't be called with `new`; the object it
        // returns becomes the result.
        BarcodeDetector: function BarcodeDetector() {
          // Once the list is used up, each look finds nothing, which keeps the second scan open
          // until it is cancelled.
          return { detect: async () => found.shift() ?? [] }
        },
      })
      const tracks: MediaStreamTrack[] = []
      Object.assign(window, { tracks })
      navigator.mediaDevices.getUserMedia = async () => {
        const canvas = document.createElement('canvas')
        canvas.getContext('2d')!.fillRect(0, 0, 10, 10)
        const stream = canvas.captureStream(10)
        tracks.push(...stream.getTracks())
        return stream
      }
    })
    await signIn(page, 'owner')
    await openVehicle(page, { customerId: CUSTOMER.terry })
    await button(page, /^Find vehicle/).click()
    await button(page, 'Scan VIN instead').click()
    await expect(sheet(page)).toContainText('2023 Toyota Highlander XLE')
    await expect(page.getByRole('dialog', { name: 'Scan VIN' })).toBeHidden()

    await button(page, 'Scan VIN').click()
    await page.getByRole('dialog', { name: 'Scan VIN' }).getByRole('button', { name: 'Cancel' }).click()
    await expect(button(page, 'Scan VIN')).toBeFocused()
    // Alert regions may stand empty in the page; only one with text would mean that cancelling was
    // reported as an error.
    await expect(page.getByRole('alert').filter({ hasText: /./ })).toHaveCount(0)
    const states = await page.evaluate(() =>
      (window as unknown as { tracks: MediaStreamTrack[] }).tracks.map(({ readyState }) => readyState),
    )
    // One track from each scan: the camera is released after a find as well as after a cancel.
    expect(states).toEqual(['ended', 'ended'])
  })

  test('a phone uses its own scanner, which Android may have to fetch', async ({ page }) => {
    const phone = await FakePhone.around(page)
    Object.assign(phone.answers, {
      'BarcodeScanner.isSupported': { supported: true },
      'BarcodeScanner.isGoogleBarcodeScannerModuleAvailable': { available: false },
      'BarcodeScanner.scan': { barcodes: [{ rawValue: 'https://example.com' }] },
    })
    await signIn(page, 'owner')
    await openVehicle(page, { customerId: CUSTOMER.terry })
    await button(page, 'Scan VIN').click()
    await expect.poll(() => phone.asked('BarcodeScanner', 'installGoogleBarcodeScannerModule')).toHaveLength(1)
    // The scan has to wait for the module; it follows only after the event emitted next.
    expect(phone.asked('BarcodeScanner', 'scan')).toEqual([])
    await phone.emit('BarcodeScanner', 'googleBarcodeScannerModuleInstallProgress', { state: 4 })
    await expect(page.getByText("That code isn't a VIN. Try the barcode on the door jamb.")).toBeVisible()
    expect(phone.asked('BarcodeScanner', 'requestPermissions')).toEqual([])

    phone.answers['BarcodeScanner.isGoogleBarcodeScannerModuleAvailable'] = { available: true }
    // The first code is no VIN and the second has only a `displayValue`, so all codes and both
    // fields have to be looked at.
    phone.answers['BarcodeScanner.scan'] = { barcodes: [{ rawValue: 'A1' }, { displayValue: VIN }] }
    await button(page, 'Scan VIN').click()
    await expect(sheet(page)).toContainText('2023 Toyota Highlander XLE')
    await expect(page.getByText("That code isn't a VIN.")).toBeHidden()
  })

  test('an iPhone says where the camera is allowed', async ({ page }) => {
    const phone = await FakePhone.around(page, { platform: 'ios' })
    phone.answers['BarcodeScanner.isSupported'] = { supported: true }
    // Here permission is asked for before scanning, unlike on the phone above, and a refusal leads
    // to the hint instead of a scan.
    phone.answers['BarcodeScanner.requestPermissions'] = { camera: 'denied' }
    await signIn(page, 'owner')
    await openVehicle(page, { customerId: CUSTOMER.terry })
    await button(page, 'Scan VIN').click()
    await expect(page.getByText('Allow the camera for Tovrena in Settings to scan. Or type the VIN.')).toBeVisible()
  })
})
