/*
 * Checks the edit sheet: validation, saving, leaving with unsaved changes, stacking, focus and the
 * pull on a phone. Most tests take the module out of the page with `sheets` and open a sheet from
 * inside the browser, where its callbacks must run; others use the sheet that the page opens
 * itself with its address button. Because a callback cannot reach variables of the test, it writes
 * to the body, and the test waits for that. Events sent to the document settle promises at a
 * chosen moment, which holds a save open between two steps.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixtures.ts'

type SheetModule = typeof import('../src/shared/ui/sheet/edit-sheet.ts')

/** The sheet module of the page, with its types. Callbacks leave their traces as data attributes of the body. */
const sheets = (page: Page) =>
  page.evaluateHandle(() => (window as unknown as { TovrenaEditSheet: SheetModule }).TovrenaEditSheet)

const sheet = (page: Page) => page.getByRole('dialog')
/**
 * A question has a role of its own, so it is never counted among the sheets and both can be
 * checked side by side.
 */
const question = (page: Page) => page.getByRole('alertdialog')

test.beforeEach(async ({ page }) => {
  await page.goto('/patterns/')
  await expect(page.getByRole('heading', { name: 'Patterns' })).toBeVisible()
})

test('wrong fields are told at Save, on leaving them, and no longer once they are right', async ({ page }) => {
  await (await sheets(page)).evaluate(({ open, field }) => {
    const textOf = (id: string) => (document.getElementById(id) as HTMLInputElement).value
    open({
      title: 'Vehicle',
      body: [
        field({ id: 'make', label: 'Make' }),
        field({ id: 'year', label: 'Year', value: '20', help: 'Four digits.' }),
        field({ id: 'plate', label: 'Plate' }),
      ],
      // Messages go by the id of the field, and an empty text means that the field is right.
      validate: () => ({
        year: textOf('year').length === 4 ? '' : 'Enter the year.',
        make: textOf('make') ? '' : 'Enter the make.',
      }),
      onSave: () => {
        document.body.dataset.saved = textOf('make')
      },
    })
  })
  const make = page.getByLabel('Make')
  const year = page.getByLabel('Year')

  await year.focus()
  // Leaving the year tells what is wrong with the year alone; the make has not been visited and
  // stays quiet until Save.
  await page.getByLabel('Plate').focus()
  await expect(page.getByText('Enter the year.')).toBeVisible()
  await expect(page.getByText('Enter the make.')).toBeHidden()

  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // The make comes first in the sheet and gets the focus, although `validate` names the year
  // first.
  await expect(make).toBeFocused()
  await expect(page.getByText('Enter the make.')).toBeVisible()
  // Help and message are both read out, so the message must not push the help aside.
  await expect(year).toHaveAccessibleDescription('Four digits. Enter the year.')
  await expect(page.locator('body')).not.toHaveAttribute('data-saved')

  // One letter makes the field right, and the mark goes while typing, without leaving the field.
  await make.pressSequentially('R')
  await expect(make).not.toHaveAttribute('aria-invalid')
  await year.fill('2022')
  await expect(year).toHaveAccessibleDescription('Four digits.')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.locator('body')).toHaveAttribute('data-saved', 'R')
  await expect(sheet(page)).toHaveCount(0)
})

test('what is wrong with a field that is not drawn is told, and nothing is saved', async ({ page }) => {
  await (await sheets(page)).evaluate(({ open, field }) => {
    const isFilled = () => (document.getElementById('name') as HTMLInputElement).value !== ''
    open({
      title: 'Limits',
      body: field({ id: 'name', label: 'Name' }),
      // No field has this id, so the message has no place of its own. It must still block the save
      // and be shown somewhere in the sheet, or Save would seem to do nothing.
      validate: () => ({ elsewhere: isFilled() ? '' : 'The limit is missing.' }),
      onSave: () => undefined,
    })
  })
  const save = sheet(page).getByRole('button', { name: 'Save', exact: true })
  await save.click()
  await expect(sheet(page).getByRole('alert').filter({ hasText: 'The limit is missing.' })).toBeVisible()
  await sheet(page).getByLabel('Name').fill('Wax')
  await save.click()
  await expect(sheet(page)).toHaveCount(0)
})

test('a save that is refused or fails keeps the sheet and its values', async ({ page }) => {
  await (await sheets(page)).evaluate(({ open, field }) => {
    // Each save takes the next answer: false refuses without a word, the rejection fails with a
    // message, and undefined counts as saved.
    const answers: (() => false | undefined | Promise<undefined>)[] = [
      () => false,
      () => Promise.reject(new Error('That time is taken.')),
      () => undefined,
    ]
    open({
      title: 'Time',
      saveLabel: 'Save time',
      body: field({ id: 'time', label: 'Time', value: '9:00' }),
      onSave: () => answers.shift()?.(),
      onClose: (reason) => {
        document.body.dataset.closed = reason
      },
    })
  })
  const save = page.getByRole('button', { name: 'Save time' })
  const message = sheet(page).getByText('That time is taken.')
  await sheet(page).getByRole('textbox').fill('10:00')

  await save.click()
  // After a refusal the button must be free again, or the next attempt would be impossible.
  await expect(save).toBeEnabled()
  await save.click()
  await expect(message).toBeVisible()
  // The smaller y is further up, so the message stands above the button that was just pressed.
  expect((await message.boundingBox())!.y).toBeLessThan((await save.boundingBox())!.y)
  await expect(save).toBeFocused()
  await expect(sheet(page).getByRole('textbox')).toHaveValue('10:00')

  await save.click()
  await expect(sheet(page)).toHaveCount(0)
  await expect(page.locator('body')).toHaveAttribute('data-closed', 'saved')
})

// The same course runs twice and differs only in how the save ends after the sheet has gone.
for (const [answer, told] of [
  ['answer', 'Saved'],
  ['refuse', 'That note is too long.'],
] as const) {
  test(`while it saves a sheet closes without a question, and the page tells: ${told}`, async ({ page }) => {
    const module = await sheets(page)
    await module.evaluate(({ open, field }) => {
      // All reasons are gathered, so a second call of `onClose` would show up as "escape,saved" in
      // the check at the end.
      const reasons: string[] = []
      open({
        title: 'Note',
        body: field({ id: 'note', label: 'Note' }),
        // Saving has two stages that the test lets go one by one: `beforeSave` waits for
        // `proceed`, and `onSave` then waits for `answer` or `refuse`.
        beforeSave: () => new Promise((resolve) => document.addEventListener('proceed', () => resolve(true))),
        onSave: () =>
          new Promise<void>((resolve, reject) => {
            document.addEventListener('answer', () => resolve())
            document.addEventListener('refuse', () => reject(new Error('That note is too long.')))
          }),
        onClose: (reason) => {
          reasons.push(reason)
          document.body.dataset.closed = reasons.join()
        },
      })
    })
    await page.getByRole('textbox', { name: 'Note', exact: true }).fill('Gate code 4471')
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    // Until `beforeSave` has agreed nothing is being saved, so the button keeps its name and can
    // be pressed.
    await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeEnabled()

    await page.evaluate(() => document.dispatchEvent(new Event('proceed')))
    await expect(page.getByRole('button', { name: 'Saving…' })).toBeDisabled()
    // Cancel does not close the sheet during a save, since it would look as if the save had been
    // called off.
    await sheet(page).getByRole('button', { name: 'Cancel' }).click()
    await expect(sheet(page)).toBeVisible()

    // Escape does close it, and without a question although the note was changed: the values are
    // on their way and nothing is thrown away.
    await page.keyboard.press('Escape')
    await expect(sheet(page)).toHaveCount(0)
    await expect(question(page)).toHaveCount(0)
    // The outcome arrives when the sheet is gone, so a note on the page has to tell it, failure
    // included.
    await page.evaluate((answer) => document.dispatchEvent(new Event(answer)), answer)
    await expect(page.getByRole('status').getByText(told)).toBeVisible()
    await expect(page.locator('body')).toHaveAttribute('data-closed', 'escape')
  })
}

test('a question goes with its sheet, and who asks to leave before a save began calls it off', async ({ page }) => {
  await (await sheets(page)).evaluate(({ open, field }) => {
    const sheet = open({
      title: 'Note',
      body: field({ id: 'note', label: 'Note' }),
      beforeSave: () => new Promise((resolve) => document.addEventListener('proceed', () => resolve(true))),
      onSave: () => {
        document.body.dataset.saved = 'yes'
      },
    })
    // Lets the test close the sheet from code, past its buttons and keys.
    document.addEventListener('gone', () => sheet.close())
  })
  const send = (name: string) => page.evaluate((name) => document.dispatchEvent(new Event(name)), name)
  await page.getByRole('textbox', { name: 'Note', exact: true }).fill('Gate code 4471')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  // The save has not begun, as `beforeSave` is still open, so the changes could get lost and
  // Escape has to ask.
  await page.keyboard.press('Escape')
  await expect(question(page)).toContainText('Discard changes?')
  // Now `beforeSave` agrees, but somebody has asked to leave in the meantime. The save must not
  // start behind the open question.
  await send('proceed')
  await expect(question(page)).toBeVisible()
  await expect(page.locator('body')).not.toHaveAttribute('data-saved')

  // A question without its sheet would have nothing left to discard, so both go together.
  await send('gone')
  await expect(question(page)).toHaveCount(0)
  await expect(sheet(page)).toHaveCount(0)
})

test('Escape asks before it throws changes away, Cancel does not', async ({ page }) => {
  await page.getByRole('button', { name: 'Edit address' }).click()
  // Nothing was changed, so there is nothing to ask.
  await page.keyboard.press('Escape')
  await expect(sheet(page)).toHaveCount(0)

  await page.getByRole('button', { name: 'Edit address' }).click()
  // A switch counts as a change just like typed text.
  await page.getByRole('switch', { name: 'Default address' }).click()
  await page.keyboard.press('Escape')
  await expect(question(page)).toContainText('Discard changes?')
  // The focus starts on the answer that loses nothing, and a second Escape means the same: back to
  // the sheet.
  await expect(page.getByRole('button', { name: 'Keep editing' })).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(question(page)).toHaveCount(0)
  await expect(sheet(page)).toBeVisible()

  // This point lies beside the sheet, and a press there asks just as Escape does; otherwise there
  // would be no Discard button to press next.
  await page.mouse.click(5, 5)
  await page.getByRole('button', { name: 'Discard' }).click()
  await expect(sheet(page)).toHaveCount(0)

  await page.getByRole('button', { name: 'Edit address' }).click()
  await page.getByLabel('City').fill('Dallas')
  // Cancel says plainly that the changes are not wanted, so the new city goes without a question.
  await sheet(page).getByRole('button', { name: 'Cancel' }).click()
  await expect(sheet(page)).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Edit address' })).toBeFocused()
})

test('the focus stays in the top sheet and goes back to what opened it', async ({ page }) => {
  await (await sheets(page)).evaluate(({ open }) => {
    const more = Object.assign(document.createElement('button'), { textContent: 'More' })
    // The upper sheet is opened from a button inside the lower one, which is where the focus has
    // to return.
    more.onclick = () => open({ title: 'Upper' })
    open({ title: 'Lower', body: more })
  })
  await page.getByRole('button', { name: 'More', exact: true }).click()
  const upper = page.getByRole('dialog', { name: 'Upper' })
  // Save is the last stop and Close the first, so going back and then forward leads round within
  // the upper sheet and never into the lower one.
  await page.keyboard.press('Shift+Tab')
  await expect(upper.getByRole('button', { name: 'Save' })).toBeFocused()
  await page.keyboard.press('Tab')
  await expect(upper.getByRole('button', { name: 'Close' })).toBeFocused()

  // One Escape closes one sheet, the top one.
  await page.keyboard.press('Escape')
  await expect(upper).toHaveCount(0)
  await expect(page.getByRole('dialog', { name: 'Lower' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'More', exact: true })).toBeFocused()
})

test('after a save that draws the list anew the focus is on the new card of the same record', async ({ page }) => {
  await (await sheets(page)).evaluate(({ open }) => {
    const list = document.createElement('div')
    // Writing `innerHTML` replaces all the buttons, so the one that opened the sheet no longer
    // exists after the save. The focus can only go to the new button with the same `data-id`.
    const draw = () => {
      // The quote and bracket in the second id would end an attribute selector early if the id
      // were put into it unescaped.
      list.innerHTML = ['3', '7"]', '9']
        .map((id) => `<button class="es-card" data-id='${id}'>Car ${id}</button>`)
        .join('')
    }
    draw()
    document.body.prepend(list)
    list.onclick = () => open({ title: 'Car', onSave: draw })
  })
  await page.getByRole('button', { name: 'Car 7' }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(page.getByRole('button', { name: 'Car 7' })).toBeFocused()
})

test('Delete names what goes and waits for a yes', async ({ page }) => {
  await page.getByRole('button', { name: 'Edit address' }).click()
  await page.getByRole('button', { name: 'Delete address' }).click()
  await expect(question(page)).toHaveAccessibleName('Delete “Home · 12 Main St, Austin, TX 78701”?')
  await expect(question(page)).toHaveAccessibleDescription("This can't be undone.")
  // Enter straight after the question appears must not delete: the question goes, the address
  // stays, and the focus is back on the button.
  await page.keyboard.press('Enter')
  await expect(question(page)).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Delete address' })).toBeFocused()

  await page.getByRole('button', { name: 'Delete address' }).click()
  // The sheet has a button of the same name, so the search is limited to the question.
  await question(page).getByRole('button', { name: 'Delete address' }).click()
  await expect(sheet(page)).toHaveCount(0)
})

test('a second question answers the first with no', async ({ page }) => {
  const answers = await (await sheets(page)).evaluate(async ({ confirm }) => {
    // Neither promise is awaited yet, so both questions are pending at once. The second settles
    // the first with false, since nobody can answer it any longer, and the press on yes counts for
    // the second alone.
    const first = confirm({ title: 'First?' })
    const second = confirm({ title: 'Second?' })
    document.querySelector<HTMLElement>('.es-ask-yes')?.click()
    return Promise.all([first, second])
  })
  expect(answers).toEqual([false, true])
})

test('a tap anywhere in a switch row flips its switch once', async ({ page }) => {
  const texts = page.getByRole('switch', { name: 'Text reminders' })
  await expect(texts).toBeChecked()
  // If the row and the switch both reacted to this tap, it would flip twice and seem to do
  // nothing.
  await page.getByText('Text reminders').click()
  await expect(texts).not.toBeChecked()
  // The switch itself sits in the row, so a press right on it must count once as well.
  await texts.click()
  await expect(texts).toBeChecked()

  await page.getByText('Online booking').click()
  await expect(page.getByRole('switch', { name: 'Online booking' })).not.toBeChecked()
})

test('a dialog of the page gets the keys, the question and the focus of a sheet', async ({ page }) => {
  await (await sheets(page)).evaluate(({ adopt }) => {
    document.body.insertAdjacentHTML(
      'beforeend',
      `<div class="es-modal" id="own" hidden><div class="modal-box" role="dialog" aria-label="Own">
        <div class="es-modal-body"><input aria-label="Full name" /></div></div></div>`,
    )
    const overlay = document.getElementById('own')!
    // The dialog has its own markup and its own way to close; `adopt` is handed that way, so the
    // module can hide it after a question.
    adopt(overlay, { close: () => (overlay.hidden = true) })
    document.querySelector<HTMLElement>('#busy')!.onclick = () => {
      overlay.hidden = false
      overlay.querySelector('input')!.focus()
    }
  })
  const opener = page.getByRole('button', { name: 'Send invoice' })
  await opener.focus()
  await page.keyboard.press('Enter')
  // Typing makes the dialog changed, without which Escape would close it with no Discard to press.
  await page.getByLabel('Full name').fill('Maya')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Discard' }).click()
  await expect(page.getByRole('dialog', { name: 'Own' })).toBeHidden()
  // The page opened the dialog on its own and moved the focus itself, and still the focus must
  // find its way back to the opener.
  await expect(page.locator('#busy')).toBeFocused()
})

test('on a phone a sheet is pulled down by its head; a short pull lets it spring back', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await page.getByRole('button', { name: 'Edit address' }).click()
  const head = page.getByRole('heading', { name: 'Edit address' })
  // Pulls the head down by `way` pixels in four moves and rests before letting go, so that the
  // pull ends standing still and its length counts.
  const pull = async (way: number) => {
    const { x, y } = (await head.boundingBox())!
    await page.mouse.move(x, y)
    await page.mouse.down()
    await page.mouse.move(x, y + way, { steps: 4 })
    await page.waitForTimeout(200)
    await page.mouse.up()
  }
  const before = await head.boundingBox()
  await pull(60)
  // After 60 pixels the head must be exactly where it was; 200 pixels are enough to close the
  // sheet.
  expect(await head.boundingBox()).toEqual(before)
  await pull(200)
  await expect(sheet(page)).toHaveCount(0)
})
