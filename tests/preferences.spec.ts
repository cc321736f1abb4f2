/*
 * Tests the Preferences screen from the cards through a pane to the stored row, and on to the
 * places where a setting shows. A test signs in, opens a pane, changes fields and presses Save,
 * then waits for the message on the page before `stored` reads the column from the database. The
 * `owner` client writes past the page and so plays a second Owner whose changes must survive.
 * Failing requests are made with `local` switches or with routes on the page. The tests that read
 * or write the settings directly work on the row of one business, 'demo'.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { JOB } from '../backend/seed/ids.ts'
import { inEachPane, openJob, openPane } from './console.ts'
import { choose, expect, gate, type Page, signIn, test, typeInNext } from './fixtures.ts'

const title = (page: Page) => page.locator('#prefs-section-head')
/**
 * Presses the button and does not wait for the outcome. Callers have to wait for a message or a
 * changed element before they read the database.
 */
const save = (page: Page, name: string) => page.getByRole('button', { name: `Save ${name}`, exact: true }).click()

/**
 * Reads one column of the settings row without going through the page. If the row can't be read,
 * `data` is null and the result is undefined, so the caller's comparison fails instead of this
 * function.
 */
async function stored(owner: SupabaseClient, column: string) {
  const { data } = await owner.from('business_settings').select(column).eq('business_id', 'demo').single<Row>()
  return data?.[column]
}
type Row = Record<string, Record<string, unknown>>

test('Back leads from a pane to its card, also after a link to another pane', async ({ page }) => {
  await signIn(page, 'harbor.owner')
  await openPane(page, 'Locale')
  await expect(title(page)).toContainText('Locale')
  await page.goBack()
  await expect(page.locator('[data-key="locale"]')).toBeFocused()

  await openPane(page, 'Past due reminders')
  await page.getByRole('radio', { name: 'Text', exact: true }).click()
  await page.getByRole('button', { name: 'Set up Text Messages' }).click()
  await expect(title(page)).toContainText('Text Messages')
  // One step back from the linked pane must reach the cards and not the reminders pane, so the
  // link may not add a step of its own to the history.
  await page.goBack()
  await expect(page.locator('#prefs-grid')).toBeVisible()
  await page.getByRole('button', { name: 'Virtual Shop', exact: true }).click()
  await expect(title(page)).toContainText('Virtual Shop')
  await page.getByRole('button', { name: 'Back to Preferences' }).click()
  await expect(page.locator('[data-key="shop"]')).toBeFocused()
})

test('what was filled in waits for whoever went elsewhere, and can be given up', async ({ page }) => {
  await signIn(page, 'harbor.owner')
  await openPane(page, 'Business Info')
  const discard = page.getByRole('button', { name: 'Discard' })
  const text = page.locator('.prefs-pane').getByRole('textbox').first()
  // Taken before typing, because this is the value that Discard has to bring back. The name hides
  // the `stored` function within this test.
  const stored = await text.inputValue()
  await text.fill('Half a sentence')
  await page.getByRole('button', { name: 'Calendar', exact: true }).click()
  await page.getByRole('button', { name: 'Preferences', exact: true }).click()
  await expect(page.locator('[data-key="business"]')).toContainText('Unsaved changes')
  await page.locator('[data-key="business"]').click()
  await expect(text).toHaveValue('Half a sentence')
  await discard.click()
  await expect(text).toHaveValue(stored)
  await page.getByRole('button', { name: 'Back to Preferences' }).click()
  // Nothing counts as changed by itself.
  await inEachPane(page, () => expect(discard).toBeHidden())
})

test('formats and calendar hours act at once; a failed save keeps what was chosen', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await openPane(page, 'Locale')
  await page.getByRole('radio', { name: '24-hour' }).click()
  await expect(page.locator('#loc-example')).toContainText('22:00')
  // The point is still the decimal separator at this moment, so the two clash until the comma is
  // chosen below.
  await choose(page.getByLabel('Thousands separator'), '.')
  await expect(page.getByText('Thousands and decimal separators must be different.')).toBeVisible()
  await choose(page.getByLabel('Decimal separator'), ',')
  // Makes requests for the settings table fail until the switch is set to 'ok'. The choice has to
  // stay in the form meanwhile, so that the second Save can send it without new input.
  await local('switches', { 'rest:business_settings': '500!' })
  await save(page, 'Locale')
  await expect(page.getByText('Save failed:')).toBeVisible()
  await local('switches', { 'rest:business_settings': 'ok' })
  await expect(page.getByRole('radio', { name: '24-hour' })).toBeChecked()
  await save(page, 'Locale')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  expect(await stored(owner, 'locale_prefs')).toMatchObject({ time: '24h', thousands: '.', decimal: ',' })

  await page.getByRole('button', { name: 'Back to Preferences' }).click()
  await openPane(page, 'Calendar')
  const views = page.getByRole('toolbar', { name: 'Views shown' })
  // This click takes Agenda out of the shown views while the calendar still opens in it, hence the
  // message. Choosing 'day' as the opening view settles it.
  await views.getByRole('button', { name: 'Agenda' }).click()
  await expect(page.getByText('The default view must be one of the shown views.')).toBeVisible()
  await choose(page.getByLabel('Opens in'), 'day')
  await choose(page.getByLabel('Day starts'), '05:00')
  await save(page, 'Calendar')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await page.getByRole('button', { name: 'Calendar', exact: true }).first().click()
  const toolbar = page.getByRole('toolbar', { name: 'Calendar views and filters' })
  await expect(toolbar.getByRole('button', { name: 'Agenda', exact: true })).toHaveCount(0)
  await toolbar.getByRole('button', { name: 'Day', exact: true }).click()
  // Brings both saves together: the day starts at five, and the hour is written in the 24-hour
  // format saved in the Locale pane.
  await expect(page.locator('#view-calendar')).toContainText('05:00')
})

test('two Owners change different settings, and each keeps the own change', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openPane(page, 'PDF')
  await page.getByLabel('Terms & notes').fill('Due on receipt.')
  const customer_prefs = { default_reminders: false, default_offers: true }
  // Written after the pane was loaded. The save must leave `customer_prefs` alone and, inside
  // `pdf_prefs`, change just the edited field: the memo is added and `hide_pricing` stays true.
  // Sending the whole form as it was loaded would undo the other Owner's change.
  const meanwhile = { customer_prefs, pdf_prefs: { hide_pricing: true } }
  await owner.from('business_settings').update(meanwhile).eq('business_id', 'demo').throwOnError()
  await save(page, 'PDF')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  expect(await stored(owner, 'customer_prefs')).toEqual(customer_prefs)
  expect(await stored(owner, 'pdf_prefs')).toMatchObject({ memo: 'Due on receipt.', hide_pricing: true })
  await page.getByRole('button', { name: 'Back to Preferences' }).click()
  await openPane(page, 'Customer')
  await expect(page.getByRole('switch', { name: 'Receive automated reminders' })).not.toBeChecked()
})

test('two Owners press Save in the same moment, and both changes stand', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openPane(page, 'PDF')
  await page.getByRole('switch', { name: 'Ask the customer to sign' }).click()
  let writes = 0
  await page.route('**/rest/v1/business_settings*', async (route) => {
    // Reads don't count, because `writes++` runs for PATCH requests alone. At the first PATCH
    // `writes` is 0, so the other Owner's change slips in just before it; at the second it is 1
    // and nothing is added. The final count of 2 shows that the page noticed the clash and saved
    // again.
    if (route.request().method() === 'PATCH' && !writes++) {
      const pdf_prefs = { hide_business_address: true }
      await owner.from('business_settings').update({ pdf_prefs }).eq('business_id', 'demo').throwOnError()
    }
    await route.continue()
  })
  await save(page, 'PDF')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  expect(writes).toBe(2)
  expect(await stored(owner, 'pdf_prefs')).toMatchObject({ hide_business_address: true, require_signature: false })
})

test('whoever goes on during a save hears that it failed', async ({ page }) => {
  await signIn(page, 'harbor.owner')
  await openPane(page, 'Business Info')
  await page.getByLabel('City').fill('Bellmar Heights')
  // Holds the save open until the person has moved on to Jobs. The request is then aborted, and
  // the failure has to show although its pane is no longer open.
  const answer = gate()
  await page.route('**/rest/v1/business_settings*', async (route) => {
    await answer.opened
    await route.abort()
  })
  await save(page, 'Business Info')
  await page.getByRole('button', { name: 'Jobs', exact: true }).click()
  answer.open()
  await expect(page.getByText('Save failed: No connection.')).toBeVisible()
})

test('templates and booking questions are written, put in order and taken away', async ({ page, owner }) => {
  await signIn(page, 'owner')
  await openPane(page, 'Job')
  await page.getByRole('button', { name: 'Add a template' }).click()
  await typeInNext(page, 'Gate code')
  // A lone space counts as an empty message. The focus must land in this field, since the text
  // typed next goes wherever the focus is.
  await page.locator('#jobp-body-3').fill(' ')
  await save(page, 'Job')
  await expect(page.getByText('Every template needs a message.')).toBeVisible()
  await expect(page.locator('#jobp-body-3')).toBeFocused()
  await page.keyboard.type('What is the gate code?')
  // The new template starts in fourth place and moves to third, ahead of 'Job done'. With 'Running
  // late' deleted it is second, which gives the stored order below.
  await page.getByRole('button', { name: 'Move Gate code up' }).click()
  await expect(page.getByRole('button', { name: 'Delete On my way' })).toHaveCount(0)
  await page.getByRole('button', { name: 'Delete Running late' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await save(page, 'Job')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  expect(await stored(owner, 'job_prefs')).toMatchObject({
    templates: [{ name: 'On my way' }, { name: 'Gate code' }, { name: 'Job done' }],
  })

  await page.getByRole('button', { name: 'Back to Preferences' }).click()
  await openPane(page, 'Custom Forms')
  await page.getByRole('button', { name: 'Add a question' }).click()
  await typeInNext(page, 'Which colour?')
  await choose(page.getByLabel('Answer type').last(), 'choice')
  // Options that differ only in case count as one, so two lines are still too few. The later input
  // shows that an empty line is dropped on saving.
  await page.getByLabel('Options (one per line)').fill('Red\nred')
  await save(page, 'Custom Forms')
  await expect(page.getByText('A multiple-choice question needs at least 2 different options.')).toBeVisible()
  await page.getByLabel('Options (one per line)').fill('Red\n\nBlue')
  await save(page, 'Custom Forms')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await expect(page.getByLabel('Options (one per line)')).toHaveValue('Red\nBlue')
})

test('reminders go through their procedure, and say whom the first run reaches', async ({ page, owner }) => {
  // Sets a known start before the page loads: reminders off, the first due after one day. One
  // invoice is late enough for that, and none is once the limit becomes 90 days.
  await owner.rpc('set_past_due_prefs', {
    p: { enabled: false, first_after_days: 1, every_days: 7, max_sends: 3, channel: 'email' },
  })
  await signIn(page, 'owner')
  await openPane(page, 'Past due reminders')
  await expect(page.locator('#pdp-backlog')).toContainText('1 invoice is past due right now')
  await page.getByLabel('First reminder').fill('90')
  await expect(page.locator('#pdp-backlog')).toBeEmpty()
  // One above the highest allowed number. The save is refused and the focus moves to the field at
  // fault.
  await page.getByLabel('Stop after').fill('11')
  await page.getByRole('switch', { name: 'Send past due reminders' }).click()
  await save(page, 'reminders')
  await expect(page.getByLabel('Stop after')).toBeFocused()
  await expect(page.getByText('Enter a whole number from 1 to 10.')).toBeVisible()
  await page.getByLabel('Stop after').fill('2')
  await save(page, 'reminders')
  await expect(page.getByText('Saved ✓ Reminders are on.')).toBeVisible()
  await expect(page.locator('#pdp-backlog')).toBeEmpty()
  expect(await stored(owner, 'past_due_prefs')).toMatchObject({ enabled: true, first_after_days: 90, max_sends: 2 })
})

test('a right that is taken from Managers is gone from their console, and what another Owner took stays taken', async ({
  page,
  otherDevice,
  owner,
}) => {
  await signIn(page, 'owner')
  await openPane(page, 'Permissions')
  const canView = page.getByRole('switch', { name: 'Manager: Can view proposals' })
  await expect(canView).toBeChecked()
  const role_prefs = { Manager: { proposals: { view: false } } }
  // Another Owner takes a right while this page still shows it as given. Saving a different right
  // must keep that change and bring it onto the page. Taking the right to view payments also takes
  // the right to collect them.
  await owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()
  await page.getByRole('switch', { name: 'Manager: Can view payments' }).click()
  await expect(page.getByRole('switch', { name: 'Manager: Can collect payments' })).not.toBeChecked()
  await save(page, 'Permissions')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await expect(canView).not.toBeChecked()

  const manager = await otherDevice()
  await signIn(manager, 'manager')
  // Waits for an entry that Managers do have, so that the two counts of 0 are not taken from a
  // menu still loading.
  await expect(manager.getByRole('button', { name: 'Jobs', exact: true }).first()).toBeVisible()
  await expect(manager.getByRole('button', { name: 'Payments', exact: true })).toHaveCount(0)
  await expect(manager.getByRole('button', { name: 'Preferences', exact: true })).toHaveCount(0)
})

test('documents, new estimates and the clock follow their preferences at once', async ({ page }) => {
  await signIn(page, 'owner')
  const clock = page.getByRole('button', { name: 'Clock-in' })
  await expect(clock).toBeVisible()
  await openPane(page, 'Team')
  await page.getByRole('switch', { name: /^Track hours/ }).click()
  await save(page, 'Team')
  // Waiting for the clock to go also waits for the save, before the next pane is opened.
  await expect(clock).toBeHidden()

  await openPane(page, 'Proposal')
  await page.getByLabel('Default comment').fill('Please leave the gate open.')
  await save(page, 'Proposal')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Proposal' }).click()
  await expect(page.getByRole('dialog', { name: 'New Estimate' }).getByLabel('Notes')).toHaveValue(
    'Please leave the gate open.',
  )
  await page.keyboard.press('Escape')

  await openPane(page, 'PDF')
  await page.getByLabel('Terms & notes').fill('Thank you for your business.')
  await page.getByRole('switch', { name: 'Hide customer info' }).click()
  await save(page, 'PDF')
  await expect(page.getByText('Saved ✓')).toBeVisible()
  await openJob(page, JOB.todayConfirmed)
  await page.getByRole('region', { name: 'Payments' }).getByRole('button', { name: 'View Invoice' }).click()
  const invoice = page.frameLocator('iframe[title^="Invoice"]').locator('.idoc')
  await expect(invoice).toContainText('Thank you for your business.')
  // Checked after the new terms have appeared, so the invoice is known to be loaded when the
  // customer's address is found missing.
  await expect(invoice).not.toContainText('nora@example.com')
})
