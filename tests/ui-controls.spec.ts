/*
 * Checks the action menu, the segmented choice and the notes of the patterns page. Menu and choice
 * are worked by keys and clicks, while notes are raised by calling `showToast` inside the browser.
 * The tests about notes install Playwright's clock before the first note, because a timer set
 * earlier would not obey it, and then push time forward with `runFor`.
 */
import { expect, test } from './fixtures.ts'

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/')
})

test('a menu by keyboard, and Escape closes it alone', async ({ page }) => {
  const trigger = page.getByRole('button', { name: 'More actions' })
  await trigger.press('Enter')
  await expect(page.getByRole('menuitem', { name: 'View jobs' })).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('menuitem', { name: 'Delete' })).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('menuitem', { name: 'Edit customer' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('menu')).toHaveCount(0)
  // Without this a keyboard user would have to find the way back from the top of the page.
  await expect(trigger).toBeFocused()

  await trigger.click()
  await page.getByRole('menuitem', { name: 'Edit customer' }).click()
  await expect(page.getByRole('status').getByText('Edit customer')).toBeVisible()
  await expect(page.getByRole('menu')).toHaveCount(0)
})

test('a menu closes by its own button and by a tap elsewhere', async ({ page }) => {
  const trigger = page.getByRole('button', { name: 'More actions' })
  await trigger.click()
  await expect(page.getByRole('menu')).toBeVisible()
  // A press on the trigger is also a press outside of the list. If that closed the menu first and
  // the button then opened it again, the menu would never go away by its own button.
  await trigger.click()
  await expect(page.getByRole('menu')).toHaveCount(0)
  await trigger.click()
  await page.getByRole('heading', { name: 'States' }).click()
  await expect(page.getByRole('menu')).toHaveCount(0)
  await expect(trigger).toHaveAttribute('aria-expanded', 'false')
})

test('the arrow keys move a segmented choice', async ({ page }) => {
  await page.getByRole('radio', { name: 'Week' }).focus()
  // Focus and choice move together, from Week to Month and then to Day, without Space or Enter.
  await page.keyboard.press('ArrowRight')
  await expect(page.getByRole('radio', { name: 'Month' })).toBeChecked()
  await page.keyboard.press('ArrowRight')
  await expect(page.getByRole('radio', { name: 'Day' })).toBeFocused()
  await expect(page.getByRole('radio', { name: 'Day' })).toBeChecked()
})

test('a note shows text as text and goes by itself', async ({ page }) => {
  await page.clock.install()
  await page.evaluate(() => {
    const { showToast } = window as unknown as typeof import('../src/shared/ui/layers/toast.ts')
    showToast('<b>Saved</b>', 'success')
  })
  const note = page.getByRole('status').getByText('<b>Saved</b>')
  await expect(note).toBeVisible()
  await page.clock.runFor(5300)
  await expect(note).toHaveCount(0)
})

test('what failed still stands at its button when the note is gone', async ({ page }) => {
  await page.clock.install()
  const button = page.getByRole('button', { name: 'More actions' })
  // All of this happens in one go, so the button is busy only while `showToast` runs. The other
  // busy marks are cleared first so that a single element can be meant by the error.
  await button.evaluate((element) => {
    // The page shows how one looks.
    for (const other of document.querySelectorAll('[aria-busy]')) other.ariaBusy = null
    element.ariaBusy = 'true'
    const { showToast } = window as unknown as typeof import('../src/shared/ui/layers/toast.ts')
    showToast('It was not saved.', 'error')
    element.ariaBusy = null
  })
  // As long as the note is up it tells the error itself. Once it has run out, the message moves to
  // the button as its description, and the next press clears it.
  await expect(button).not.toHaveAccessibleDescription('It was not saved.')
  await page.clock.runFor(5300)
  await expect(page.getByText('It was not saved.')).toBeVisible()
  await expect(button).toHaveAccessibleDescription('It was not saved.')
  await button.click()
  await expect(page.getByText('It was not saved.')).toHaveCount(0)
})

test('the same note twice is one, a press takes a note away, and a success makes room for a sheet', async ({
  page,
}) => {
  await page.clock.install()
  const notes = page.getByRole('status').locator('.toast')
  await page.evaluate(() => {
    const { showToast } = window as unknown as typeof import('../src/shared/ui/layers/toast.ts')
    showToast('Saved', 'success')
    showToast('Not sent', 'error')
    showToast('Saved', 'success')
  })
  // The repeated note is not shown twice but moves to the end, behind the one that came between.
  await expect(notes).toHaveText(['Not sent', 'Saved'])
  await page.clock.runFor(2000)
  await page.getByRole('button', { name: 'More actions' }).focus()
  await page.evaluate(() => {
    const { TovrenaEditSheet } = window as unknown as {
      TovrenaEditSheet: typeof import('../src/shared/ui/sheet/edit-sheet.ts')
    }
    TovrenaEditSheet.open({ title: 'Address' })
  })
  await page.clock.runFor(400)
  // Just 2400 ms have passed, less than the notes above are given to run out, so it is the sheet
  // that sent the success away. The error stays, since nobody may have read it yet.
  await expect(notes).toHaveText(['Not sent'])
  await notes.click()
  await page.clock.runFor(400)
  await expect(notes).toHaveCount(0)
})
