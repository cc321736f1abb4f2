/*
 * Runs two journeys for every entry of `EDITED_FORMS`. In the first, a wrong value is stored but
 * its answer withheld, and putting the old value back has to restore what the database had. In the
 * second, two pages open the same record before either saves, and both changes have to survive.
 */
import type { Locator } from '@playwright/test'
import { EDITED_FORMS } from './edited-forms.ts'
import { expect, signIn, test } from './fixtures.ts'

/** Whatever form it is: what one person changes doesn't undo what another one changed, nor what was put right. */

test.describe.configure({ mode: 'parallel' })

for (const edited of EDITED_FORMS) {
  const { name, as = 'owner', open, save, saved, writes, fill, values, stored } = edited
  const expectSaved = async (form: Locator) => {
    if (saved) await expect(form.getByText(saved)).toBeVisible()
    else await expect(form).toBeHidden()
  }

  test(`a wrong value of ${name} is put back after its answer got lost`, async ({ page, owner }) => {
    await edited.prepare?.(owner)
    await signIn(page, as)
    const form = await open(page)
    // Read before the first change, since `before` is the form's wording and may differ from what
    // is stored.
    const [value] = await stored(owner)
    await fill.one(form, values.one)
    let lost = 0
    const backEnd = /\/(rest|functions)\/v1\//
    // Nor can the page look what became of it.
    await page.route(backEnd, async (route) => {
      if (lost) return route.abort()
      if (route.request().method() === 'GET' || !writes.test(route.request().url())) return route.continue()
      // Counted before the request goes out, so that whatever the page sends meanwhile is cut off
      // already.
      lost++
      await route.fetch()
      return route.abort()
    })
    await form.getByRole('button', { name: save, exact: true }).click()
    const failure = form
      .getByRole('alert')
      .filter({ hasText: /\S/ })
      .or(form.getByText(/^(Save failed|Could not save|No answer)/))
    await expect(failure.first()).toBeVisible()
    expect(lost).toBeGreaterThan(0)
    await page.unroute(backEnd)

    await fill.one(form, edited.before)
    await form.getByRole('button', { name: save, exact: true }).click()
    await expectSaved(form)
    // A form that compares with the record it opened would see no change here and leave the wrong
    // value stored.
    expect((await stored(owner))[0]).toBe(value)
  })

  test(`two people change ${name}, and both changes stand`, async ({ page, otherDevice, owner }) => {
    await edited.prepare?.(owner)
    const colleague = await otherDevice()
    await Promise.all([signIn(page, as), signIn(colleague, as)])
    const [early, late] = [await open(page), await open(colleague)]
    const saveLate = async () => {
      await late.getByRole('button', { name: save, exact: true }).click()
      await expectSaved(late)
    }
    await fill.other(late, values.other)
    await fill.one(early, values.one)
    if (edited.writesTogether) {
      // They were worked out from the record before the colleague saved, and arrive after that.
      let isOvertaken = false
      await page.route(writes, async (route) => {
        if (!isOvertaken && route.request().method() !== 'GET') {
          // Set before waiting, so that a further write doesn't make the colleague save twice.
          isOvertaken = true
          await saveLate()
        }
        return route.continue()
      })
    } else await saveLate()
    await early.getByRole('button', { name: save, exact: true }).click()
    await expectSaved(early)
    expect(await stored(owner)).toEqual([values.one, values.other])
  })
}
