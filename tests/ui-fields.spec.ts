/*
 * Checks the fields of the second patterns page: amounts, a list that can be put in order, and the
 * signature pad. For amounts the tests type into the field and compare it with `#pt-typed`, which
 * prints the value that the form holds. For the pad `sign` draws with the mouse and `picture`
 * counts what arrived on the canvas, while the last test leaves the page's pad aside and drives
 * one of its own with made events.
 */
import { expect, type Page, test } from './fixtures.ts'

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/more.html')
})

type Locale = typeof import('../src/shared/rules/values/locale.ts')

test('an amount is taken in cents while it is typed, and tidied afterwards', async ({ page }) => {
  const fee = page.getByLabel('Travel fee')
  const typed = page.locator('#pt-typed')
  // An empty field gives null, text that is no amount gives NaN further down, so a form can tell a
  // missing amount from a wrong one.
  await fee.fill('')
  await expect(typed).toContainText('null cents')
  // Each key draws the form anew, which must not touch what is being typed.
  await fee.pressSequentially('1234.')
  await expect(fee).toHaveValue('1234.')
  await fee.pressSequentially('5')
  // 1234.5 is read as 123450 cents at once, but the text gets its comma and second decimal only
  // when the field is left.
  await expect(typed).toContainText('123450 cents')
  await fee.press('Tab')
  await expect(fee).toHaveValue('1,234.50')

  await fee.fill('12x')
  await expect(typed).toContainText('NaN cents')
  await fee.press('Tab')
  // What cannot be read is left as typed, so that it can be corrected.
  await expect(fee).toHaveValue('12x')
})

test('amounts follow the format of the business', async ({ page }) => {
  await page.evaluate(() => {
    // The format changes after the page was drawn, and the fields must read by it from then on:
    // 1.234,5 is 1234.5, thus 123450 cents. The tax is printed with a point because the form holds
    // a number, not the typed text.
    const { TovrenaLocale } = window as unknown as { TovrenaLocale: Locale }
    TovrenaLocale.set({ thousands: '.', decimal: ',' })
  })
  await page.getByLabel('Travel fee').fill('1.234,5')
  await page.getByLabel('Sales tax').fill('7,75')
  await page.keyboard.press('Tab')
  await expect(page.locator('#pt-typed')).toHaveText('123450 cents, 7.75 percent')
  await expect(page.getByLabel('Travel fee')).toHaveValue('1.234,50')
  await expect(page.getByLabel('Sales tax')).toHaveValue('7,75')
})

test('a list is put in order with the keyboard alone', async ({ page }) => {
  const entries = page.getByRole('list', { name: 'Vehicle types' }).getByRole('listitem')
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  await button('Move Truck up').press('Enter')
  await expect(entries).toHaveText(['Sedan', 'Truck', 'SUV', 'Van'])
  // The focus goes along with the entry, so the same key can be pressed again.
  await expect(button('Move Truck up')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(entries).toHaveText(['Truck', 'Sedan', 'SUV', 'Van'])
  await expect(button('Move Truck up')).toBeDisabled()
  // At the top the button for moving up is disabled and can no longer keep the focus, which goes
  // to its neighbour instead of getting lost.
  await expect(button('Move Truck down')).toBeFocused()
  await expect(page.getByRole('status').getByText('Truck, 1 of 4')).toBeAttached()

  await page.getByRole('button', { name: 'Discard' }).click()
  await expect(entries).toHaveText(['Sedan', 'SUV', 'Truck', 'Van'])
  await expect(page.getByText('Unsaved changes')).toHaveCount(0)
})

const canvas = '#pt-signature'

/**
 * Draws one stroke across the pad and lets go below it. Mouse positions count from the edge of the
 * window, so the pad is scrolled into view before it is measured.
 */
async function sign(page: Page): Promise<void> {
  await page.locator(canvas).scrollIntoViewIfNeeded()
  const box = (await page.locator(canvas).boundingBox())!
  await page.mouse.move(box.x + 20, box.y + 30)
  await page.mouse.down()
  // The stroke goes on outside of the pad.
  await page.mouse.move(box.x + box.width - 20, box.y + 100, { steps: 5 })
  await page.mouse.move(box.x + 60, box.y + box.height + 30, { steps: 5 })
  await page.mouse.up()
}

/** Pixels with ink in the picture that the pad gives, and its size. */
const picture = (page: Page) =>
  page.locator(canvas).evaluate(async (element) => {
    const shown = element as HTMLCanvasElement
    // Each pixel takes four bytes, the last of them its opacity; index 3, 7, 11 and so on are
    // looked at, and above zero means ink.
    const { data } = shown.getContext('2d')!.getImageData(0, 0, shown.width, shown.height)
    return { width: shown.width, ink: data.filter((value, at) => at % 4 === 3 && value > 0).length }
  })

test('a signature outlives a turned phone, and can be cleared', async ({ page }) => {
  const hint = page.getByText('Sign here')
  // A mere tap is no signature, so the hint stays.
  await page.locator(canvas).click()
  await expect(hint).toBeVisible()
  await sign(page)
  await expect(page.getByText('Signed — draw again')).toBeHidden()
  const before = await picture(page)
  expect(before.ink).toBeGreaterThan(300)

  // A canvas loses its picture when its size is set, so the ink has to be drawn again. The smaller
  // picture holds fewer pixels, hence the lower bound.
  await page.setViewportSize({ width: 320, height: 640 })
  await expect.poll(async () => (await picture(page)).width).toBeLessThan(before.width)
  expect((await picture(page)).ink).toBeGreaterThan(150)

  await page.getByRole('button', { name: 'Clear' }).click()
  expect((await picture(page)).ink).toBe(0)
  await expect(hint).toBeVisible()
})

test('a pad sizes its picture and starts empty after every sizing', async ({ page }) => {
  const seen = await page.evaluate(async () => {
    const { attach } = (
      window as unknown as { TovrenaSignature: typeof import('../src/shared/ui/fields/signature-pad.ts') }
    ).TovrenaSignature
    const canvas = document.createElement('canvas')
    // While it is not displayed the canvas has no size to go by, and keeps the 300 by 150 that
    // browsers give it.
    canvas.style.cssText = 'position: fixed; top: 0; left: 0; width: 350px; height: 170px; display: none'
    document.body.append(canvas)
    Object.defineProperty(window, 'devicePixelRatio', { value: 3 })
    const pad = attach(canvas)
    const sizes = [[canvas.width, canvas.height]]
    canvas.style.display = 'block'
    pad.resize()
    sizes.push([canvas.width, canvas.height])

    let segments = 0
    canvas.addEventListener('signature-ink', () => segments++)
    // The canvas sits in the corner of the window, so these positions are also positions on the
    // pad.
    const send = (type: string, x: number, y: number) =>
      canvas.dispatchEvent(new PointerEvent(type, { clientX: x, clientY: y, pointerId: 1 }))
    send('pointerdown', 10, 10)
    const afterTap = pad.isEmpty()
    send('pointermove', 50, 40)
    send('pointermove', 90, 20)
    send('pointerup', 90, 20)
    // The pointer is already up, so this must add nothing: the two moves before it make the two
    // segments.
    send('pointermove', 200, 20)
    const afterStroke = pad.isEmpty()
    const image = new Image()
    image.src = pad.toDataURL(600)
    await image.decode()
    sizes.push([image.width, image.height])
    pad.resize()
    return { sizes, segments, empty: [afterTap, afterStroke, pad.isEmpty()] }
  })
  // At 3 pixels per point 350 by 170 becomes 1050 by 510. An export 600 wide keeps the
  // proportions: 510 × 600 / 1050 is 291.4, so 291.
  expect(seen).toEqual({
    sizes: [
      [300, 150],
      [1050, 510],
      [600, 291],
    ],
    segments: 2,
    empty: [true, false, true],
  })
})
