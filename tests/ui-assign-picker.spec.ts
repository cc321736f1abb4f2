/*
 * Drives the people picker in a real browser on the patterns page, where the picker module hangs
 * on `window`. Each test calls `mount` to put a picker into `#pt-people`, works it by roles and
 * keys, and reads back with `changes` the ids that `onChange` was given. That record lives on the
 * window of the page, so it has to be read from there and starts empty at each `mount`.
 */
import { expect, type Page, test } from './fixtures.ts'

type Options = import('../src/shared/ui/fields/assign-picker.ts').AssignPickerOptions

/** Mounts a picker on the patterns page; every change is noted in `changes`. */
async function mount(page: Page, options: Partial<Options> = {}): Promise<void> {
  // The function runs in the browser, so `options` crosses over as plain data; a callback cannot
  // be handed in this way.
  await page.evaluate((options) => {
    const scope = window as unknown as {
      TovrenaAssignPicker: typeof import('../src/shared/ui/fields/assign-picker.ts')
      changes: unknown[][]
    }
    scope.changes = []
    scope.TovrenaAssignPicker.mount(document.getElementById('pt-people')!, {
      people: [
        { id: 7, name: 'Tessa <i>Ruiz', role: 'Technician' },
        { id: 8, name: 'Theo Grant' },
      ],
      // Since `options` is spread after this, a given option wins over the defaults above.
      onChange: (ids) => scope.changes.push(ids),
      ...options,
    })
  }, options)
}

const changes = (page: Page) => page.evaluate(() => (window as unknown as { changes: unknown }).changes)

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/')
})

test('people are picked one after another, by keyboard too', async ({ page }) => {
  await mount(page)
  const trigger = page.locator('#ap-trigger')
  await expect(trigger).toHaveText('Choose who works this job')
  await trigger.press('Enter')
  // The list opens with the first person focused, so Enter picks 7. It stays open for the next
  // pick, and the report then holds both: [7], then [7, 8].
  await page.keyboard.press('Enter')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('option', { name: 'Theo Grant' })).toBeFocused()
  expect(await changes(page)).toEqual([[7], [7, 8]])
  // Theo is the last one, so one step further goes round to Tessa.
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('option', { name: /Tessa/ })).toBeFocused()
  await page.keyboard.press('Tab')
  await expect(page.getByRole('button', { name: 'Done' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('listbox', { name: 'Team' })).toHaveCount(0)
  await expect(trigger).toBeFocused()
  await expect(trigger).toHaveText('Assign another')
})

test('who presses a name again before anybody knows what became of it wants the same', async ({ page }) => {
  await mount(page)
  await page.evaluate(() => {
    const scope = window as unknown as {
      TovrenaAssignPicker: typeof import('../src/shared/ui/fields/assign-picker.ts')
      changes: unknown[][]
      answer: (isStored: boolean) => void
    }
    // This second picker takes the place of the first in the same element but notes its changes in
    // the same array. Its `onChange` gives a promise that stays open until the test calls
    // `answer`, which settles the latest call alone because each call overwrites it.
    const picker = scope.TovrenaAssignPicker.mount(document.getElementById('pt-people')!, {
      people: [{ id: 7, name: 'Tessa Ruiz' }],
      onChange: (ids) => {
        scope.changes.push(ids)
        return new Promise((resolve) => {
          scope.answer = (isStored) => {
            if (!isStored) picker.set([7])
            resolve(isStored)
          }
        })
      },
    })
  })
  const answer = (isStored: boolean) =>
    page.evaluate(
      (isStored) => (window as unknown as { answer: (isStored: boolean) => void }).answer(isStored),
      isStored,
    )
  await page.locator('#ap-trigger').click()
  const tessa = page.getByRole('option', { name: 'Tessa Ruiz' })
  await tessa.click()
  await tessa.click()
  expect(await changes(page)).toEqual([[7], [7]])
  // It got no answer, but was stored and shows by now.
  await answer(false)
  await tessa.click()
  await answer(true)
  await tessa.click()
  // After the answer of false a press still asks for [7], although `set` has put 7 in. Only after
  // an answer of true does a press take Tessa off, which gives [].
  expect(await changes(page)).toEqual([[7], [7], [7], []])
})

test('people whom the page does not know stay chosen; former ones can only be taken off', async ({ page }) => {
  await mount(page, { selected: ['7', 99, 5], others: [{ id: 5, name: 'Sam Old', role: 'No longer active' }] })
  await page.getByRole('button', { name: 'Remove Tessa' }).click()
  // The id 99 is in neither list and is still reported; dropping it here would take somebody off a
  // job unnoticed.
  expect(await changes(page)).toEqual([[99, 5]])
  await page.locator('#ap-trigger').click()
  // Sam Old shows as chosen but is not offered: the two options are the entries of `people`.
  await expect(page.locator('.ap-option')).toHaveCount(2)
  await page.getByRole('heading', { name: 'States' }).click()
  await expect(page.locator('.ap-option')).toHaveCount(0)
  await page.getByRole('button', { name: 'Remove Sam Old' }).click()
  expect(await changes(page)).toEqual([[99, 5], [99]])
})

test('who may not change anything sees the people alone', async ({ page }) => {
  await mount(page, { disabled: true, selected: [99] })
  // An id without a known name counts as nobody for those who only look.
  await expect(page.locator('#pt-people')).toHaveText('Nobody assigned')
  await mount(page, { disabled: true, selected: [8] })
  await expect(page.locator('#pt-people')).toContainText('Theo Grant')
  await expect(page.locator('#pt-people button')).toHaveCount(0)
})
