/*
 * Opens the address and vehicle sheets on the `/patterns/` page, without signing in, and checks
 * the data they hand to `onSave`. The options travel into the browser, where a callback is added
 * that leaves the result in `answer` on `window`; `saved` presses Save, waits for the sheet to
 * close and reads it back. The page is loaded anew before each test, so no answer is carried from
 * one test to the next. The last test uses no sheet: it attaches the address completion to an
 * input of its own.
 */
import { expect, type Page, test } from './fixtures.ts'

type Sheets = typeof import('../src/shared/customers/address-sheet.ts') &
  typeof import('../src/shared/customers/vehicle-sheet.ts')
/**
 * `evaluate` can pass only data into the page, not functions. That is why `onSave` is cut from the
 * options here and created inside the browser.
 */
type AddressOptions = Omit<Parameters<Sheets['openAddress']>[0], 'onSave'>
type VehicleOptions = Omit<Parameters<Sheets['openVehicle']>[0], 'onSave'>

interface PatternsPage {
  TovrenaCustomerSheets: Sheets
  answer: unknown
}

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/')
  await expect(page.getByRole('heading', { name: 'Patterns' })).toBeVisible()
})

const openAddress = (page: Page, options: AddressOptions) =>
  page.evaluate((given) => {
    const patterns = window as unknown as PatternsPage
    const onSave = (data: unknown) => {
      patterns.answer = data
    }
    patterns.TovrenaCustomerSheets.openAddress({ ...given, onSave })
  }, options)

const openVehicle = (page: Page, options: VehicleOptions) =>
  page.evaluate((given) => {
    const patterns = window as unknown as PatternsPage
    const onSave = (data: unknown) => {
      patterns.answer = data
    }
    patterns.TovrenaCustomerSheets.openVehicle({ ...given, onSave })
  }, options)

/** Presses Save and answers what the sheet handed over. */
async function saved(page: Page): Promise<unknown> {
  await page.getByRole('button', { name: /^Save/ }).last().click()
  // A sheet that refuses its input stays open, so the test stops here. Without this wait, a second
  // sheet in the same test could be judged by the `answer` that the first one left.
  await expect(page.getByRole('dialog')).toBeHidden()
  return page.evaluate(() => (window as unknown as PatternsPage).answer)
}

test('a new address says what is missing and is called "Other" when nobody names it', async ({ page }) => {
  await openAddress(page, {})
  await expect(page.getByLabel('Label')).toBeFocused()
  // Four digits are refused. The nine digits filled in later pass without a hyphen and are handed
  // over exactly as typed, while the street loses its outer spaces.
  await page.getByLabel('ZIP').fill('7870')
  await page.getByRole('button', { name: 'Save address' }).click()
  await expect(page.getByText('Enter the street address.')).toBeVisible()
  await expect(page.getByText('Enter a 5-digit ZIP (or ZIP+4).')).toBeVisible()
  await page.getByLabel('Street').fill(' 12 Main St ')
  await page.getByLabel('ZIP').fill('787011234')
  expect(await saved(page)).toEqual({
    ...{ label: 'Other', street: '12 Main St', city: '', state: '', zip: '787011234', notes: '' },
    isDefault: false,
    addressChanged: true,
  })
})

test('an address of one line is split when that is certain, and stays the same place', async ({ page }) => {
  // The line splits into "12 Bay Ave", "Salem", "OR" from "or.", and "97301-1234"; the country is
  // dropped. `matchString` holds the whole line, so the split alone must not count as another
  // address.
  const line = '12 Bay Ave, Salem, or. 97301-1234, United States.'
  await openAddress(page, { address: { label: 'Home', street: line, matchString: line, isDefault: true } })
  await expect(page.getByLabel('City')).toHaveValue('Salem')
  // The address is the default already, and the sheet offers no way to switch that off; the result
  // still says `isDefault: true`.
  await expect(page.getByRole('switch', { name: 'Default address' })).toBeDisabled()
  await page.getByLabel('Notes (optional)').fill('Gate 4512')
  expect(await saved(page)).toMatchObject({
    ...{ street: '12 Bay Ave', state: 'OR', zip: '97301-1234', notes: 'Gate 4512' },
    isDefault: true,
    addressChanged: false,
  })

  // This text has no state or ZIP to split by, so it stays in one "Address" field and the city is
  // hidden. Going from 14 to 15 does count as a changed address.
  await openAddress(page, { address: { label: 'Dock', matchString: 'Slip 14, Ellery Marina' } })
  await expect(page.getByLabel('City')).toBeHidden()
  await page.getByLabel('Address', { exact: true }).fill('Slip 15, Ellery Marina')
  expect(await saved(page)).toMatchObject({ street: 'Slip 15, Ellery Marina', city: '', addressChanged: true })
})

test('a plain vehicle keeps a type that is no longer offered', async ({ page }) => {
  // "Boat" is missing from the types on offer, yet it must come back unchanged when only the model
  // is filled in.
  const types = ['Cars/Sedans', 'Minivans']
  await openVehicle(page, { vehicle: { make: 'Lakeline', vehicleType: 'Boat' }, types, withNotes: true })
  await page.getByRole('button', { name: 'Save vehicle' }).click()
  await expect(page.getByText('Enter the model.')).toBeVisible()
  await page.getByLabel('Model').fill('21 Sport')
  expect(await saved(page)).toMatchObject({ make: 'Lakeline', model: '21 Sport', vehicleType: 'Boat', notes: '' })

  await openVehicle(page, {})
  await page.getByLabel('Make').fill('Honda')
  await page.getByLabel('Model').fill('Civic')
  // Opened without `types` and `withNotes`, the sheet must hand over no vehicle type and no notes,
  // not even empty ones; toEqual would reject an empty string here.
  expect(await saved(page)).toEqual({ year: '', make: 'Honda', model: 'Civic', color: '', plate: '', isDefault: false })
})

test('a picked suggestion is a place until its text is corrected', async ({ page }) => {
  type Completion = typeof import('../src/shared/platform/address-completion.ts')
  await page.evaluate(() => {
    const input = document.createElement('input')
    input.ariaLabel = 'Where'
    document.body.prepend(input)
    // Copies the text on each input event. The later check of `data-typed` thereby proves that
    // picking a suggestion also fires such an event, with the full address already in the field.
    input.addEventListener('input', () => {
      document.body.dataset.typed = input.value
    })
    const { initAddressAutocomplete } = window as unknown as Completion
    // The completion is attached twice, and the second call starts without waiting for the first.
    // The input must still behave as if it had been attached once.
    void initAddressAutocomplete(input)
    return initAddressAutocomplete(input)
  })
  const place = () =>
    page.evaluate(() => (window as unknown as Completion).pickedPlace(document.querySelector('[aria-label="Where"]')!))
  const field = page.getByLabel('Where')
  // This round stops at a visible list and picks nothing, because typed text alone must first be
  // shown to have no place.
  await expect(async () => {
    await field.fill('')
    await field.pressSequentially('ellery')
    await expect(page.locator('.pac-item').first()).toBeVisible({ timeout: 1_000 })
  }).toPass()
  expect(await place()).toBeNull()
  const suggestion = page.locator('.pac-item').first()
  // Read before the click, while the suggestion is still on the page.
  const address = (await suggestion.textContent())!
  await suggestion.click()
  await expect(page.locator('body')).toHaveAttribute('data-typed', address)
  expect(await place()).toEqual({
    place_id: expect.stringMatching(/^local-/),
    lat: expect.any(Number),
    lng: expect.any(Number),
  })

  // End moves the caret behind the address, so " 2" is appended. The text then differs from the
  // picked one, and the place must be dropped with it.
  await field.press('End')
  await field.pressSequentially(' 2')
  expect(await place()).toBeNull()
})
