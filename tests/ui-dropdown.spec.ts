/*
 * Checks the dropdowns that stand in front of real `select` elements on the patterns page. People
 * work the combobox and its list, while code goes on using the `select`, so the tests act on one
 * side and look at the other. An open list carries the class `open`, and `.cdd-highlight` marks
 * where the keys are; the highlight becomes the value only when it is taken, with Enter, Tab or a
 * click.
 */
import { expect, test } from './fixtures.ts'

type SheetModule = typeof import('../src/shared/ui/sheet/edit-sheet.ts')

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/')
})

const METHOD = '#pt-method'

test('the arrow keys skip what cannot be chosen and go around', async ({ page }) => {
  const trigger = page.getByRole('combobox', { name: 'Payment method' })
  const highlighted = page.locator('.cdd.open .cdd-highlight')
  await trigger.focus()
  await page.keyboard.press('ArrowDown')
  await expect(highlighted).toContainText('Card')
  await page.keyboard.press('ArrowDown')
  await expect(highlighted).toContainText('Cash')
  // The page is drawn anew while somebody chooses, with an entry that a colleague has added.
  await page.locator(METHOD).evaluate((select) => select.prepend(new Option('Voucher')))
  await expect(page.getByRole('option', { name: 'Voucher' })).toBeVisible()
  // The highlight belongs to the option, not to its position: the new entry shifts the others down
  // by one, and Cash must stay marked.
  await expect(highlighted).toContainText('Cash')
  // Cash is the last that can be chosen, so Down goes round to the new first entry, and Up goes
  // round the other way to Cash again.
  await page.keyboard.press('ArrowDown')
  await expect(highlighted).toContainText('Voucher')
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await expect(trigger).toHaveText('Cash')
  await expect(trigger).toHaveAttribute('aria-expanded', 'false')
  await expect(page.locator(METHOD)).toHaveValue('cash')

  // The first press opens the list at Cash, the second moves on to Voucher. Tab then takes what is
  // highlighted and leaves the field in one step.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Tab')
  await expect(trigger).not.toBeFocused()
  await expect(trigger).toHaveText('Voucher')
})

test('code goes on using the select: values, options and changes', async ({ page }) => {
  const trigger = page.getByRole('combobox', { name: 'Payment method' })
  // The handle points to the array in the page, so each `jsonValue` below reads what the listener
  // has gathered up to then.
  const changes = await page.locator(METHOD).evaluateHandle((select) => {
    const seen: string[] = []
    select.addEventListener('change', () => seen.push((select as HTMLSelectElement).value))
    return seen
  })
  // Setting `value` from code fires no event in a browser, yet the visible text must follow, and
  // no `change` may be made up for it.
  await page.locator(METHOD).evaluate((select: HTMLSelectElement) => {
    select.value = 'cash'
  })
  await expect(trigger).toHaveText('Cash')
  expect(await changes.jsonValue()).toEqual([])

  // With new options and none marked as selected, the browser falls back to the first one, and the
  // field has to show that.
  await page.locator(METHOD).evaluate((select) => {
    select.innerHTML = '<option value="a">Bank transfer</option><option value="b">&lt;b&gt;Other&lt;/b&gt;</option>'
  })
  await expect(trigger).toHaveText('Bank transfer')
  await trigger.click()
  await page.getByRole('option', { name: '<b>Other</b>' }).click()
  await expect(trigger).toHaveText('<b>Other</b>')
  // A choice made by a person does fire `change`, once, and the `select` already has the new value
  // by then.
  expect(await changes.jsonValue()).toEqual(['b'])

  // No option has this value, so the `select` has nothing selected and the field is empty. The
  // keys must cope without a starting point: opening the list and going up ends on the last
  // option.
  await page.locator(METHOD).evaluate((select: HTMLSelectElement) => {
    select.value = 'gone'
  })
  await expect(trigger).toHaveText('')
  await trigger.press('ArrowUp')
  await trigger.press('ArrowUp')
  await expect(page.locator('.cdd.open .cdd-highlight')).toContainText('Other')
})

test('one list is open at a time, and a tap elsewhere closes it', async ({ page }) => {
  const method = page.getByRole('combobox', { name: 'Payment method' })
  const time = page.getByRole('combobox', { name: 'Arrival time' })
  await time.click()
  await method.press('ArrowDown')
  await expect(time).toHaveAttribute('aria-expanded', 'false')
  await expect(method).toHaveAttribute('aria-expanded', 'true')
  // This option cannot be chosen. Playwright would wait for it to become enabled, hence `force`;
  // the press must neither close the list nor change the value, which is still Card at the end.
  await page.getByRole('option', { name: 'Check' }).click({ force: true })
  await expect(method).toHaveAttribute('aria-expanded', 'true')
  await page.getByRole('heading', { name: 'Dropdowns' }).click()
  await expect(method).toHaveAttribute('aria-expanded', 'false')
  await expect(method).toHaveText('Card')
})

test('letters lead to an option, and a press on the label to the list', async ({ page }) => {
  const time = page.getByRole('combobox', { name: 'Arrival time' })
  await page.getByText('Arrival time', { exact: true }).click()
  await expect(time).toBeFocused()
  // Both digits count as one search; taken singly, the second would start a new one.
  await page.keyboard.type('11')
  await expect(page.getByRole('option', { name: '11:00' })).toHaveClass(/cdd-highlight/)
  // Escape drops the highlight, so 8:00 stays although 11:00 was marked.
  await page.keyboard.press('Escape')
  await expect(time).toHaveText('8:00')
  // The list is closed again here, and End works from there too: two presses and Enter arrive at
  // the last time.
  await page.keyboard.press('End')
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await expect(time).toHaveText('17:30')
})

test('an open list goes with its field as the page scrolls, and closes once the field is gone', async ({ page }) => {
  const time = page.getByRole('combobox', { name: 'Arrival time' })
  // In the middle of the screen the field stays in view during the short scroll below, which is to
  // move the list and not to close it.
  await time.evaluate((trigger) => trigger.scrollIntoView({ block: 'center' }))
  await time.click()
  await page.keyboard.press('End')
  const last = page.getByRole('option', { name: '17:30' })
  await expect(last).toBeInViewport()
  await page.evaluate(() => scrollBy(0, 40))
  // The list may stand below or above its field, so this takes the smaller of the two distances
  // between facing edges. A field at y 300 with a height of 40 and a list at y 344 give 4.
  const gap = async () => {
    const [field, list] = [await time.boundingBox(), await page.locator('.cdd.open .cdd-panel').boundingBox()]
    return Math.min(Math.abs(list!.y - field!.y - field!.height), Math.abs(field!.y - list!.y - list!.height))
  }
  // The list may follow a moment after the scroll, so the distance is polled.
  await expect.poll(gap).toBeLessThan(10)
  await expect(last).toBeInViewport()
  // At the top of the page the field is out of view, and a list without its field has to close.
  await page.evaluate(() => scrollTo(0, 0))
  await expect(time).toHaveAttribute('aria-expanded', 'false')

  await time.click()
  // The element around the `select` goes, as when a form is drawn anew; the open list must not be
  // left behind.
  await page.locator('#pt-time').evaluate((select) => select.parentElement!.remove())
  await expect(page.locator('.cdd.open')).toHaveCount(0)
})

test('a sheet tells who leaves a list without a choice; the list opens at its field in browsers without popovers, too', async ({
  page,
}) => {
  // An init script runs before the scripts of the page, but only from the next load on, which is
  // why the reload follows. With the members gone from the prototype, the page finds no popover
  // support.
  await page.addInitScript(() => {
    for (const name of ['popover', 'showPopover', 'hidePopover']) delete (HTMLElement.prototype as never)[name]
  })
  await page.reload()
  await page.evaluate(() => {
    const { open, field } = (window as unknown as { TovrenaEditSheet: SheetModule }).TovrenaEditSheet
    open({
      title: 'Address',
      body: field({ id: 'region', label: 'Region', options: [['', 'Choose'], 'Ohio', 'Texas', 'Utah'] }),
      // An empty text means that the field is right, so the message stands as long as the empty
      // first entry is the value.
      validate: () => ({ region: document.querySelector<HTMLSelectElement>('#region')!.value ? '' : 'Say where.' }),
    })
  })
  const region = page.getByRole('dialog').getByRole('combobox', { name: 'Region' })
  await region.focus()
  // Focus came and went without a choice, which counts as leaving the field and brings up its
  // message.
  await page.keyboard.press('Tab')
  await expect(region).toHaveAccessibleDescription('Say where.')
  await region.click()
  // It reaches past the edge of this low sheet.
  await page.getByRole('option', { name: 'Utah' }).click()
  await expect(region).toHaveText('Utah')
  await expect(page.getByText('Say where.')).toBeHidden()
})
