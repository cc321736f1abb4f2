/*
 * Walks the Team app on a phone-sized page through the customer book, a person's own pay and their
 * profile. The helpers of team.ts set the size and sign in, so they run before any navigation. Pay
 * is read once under a forced failure and once without it, and the profile is compared with what
 * the owner's database client counts.
 */
import { EMPLOYEE } from '../backend/seed/ids.ts'
import { weekStartOf } from '../src/shared/rules/time/days.ts'
import { today } from './days.ts'
import { expect, test } from './fixtures.ts'
import { goTo, goToOwn, jobPage, openTeamApp, openTeamAppAtHarbor } from './team.ts'

/** The customer book, and what people read of themselves. */

test.describe('at the second business', () => {
  // The browser keeps the clock of this business, so phone and business agree on what day it is.
  test.use({ timezoneId: 'America/Los_Angeles' })

  test('the customer book grows on the phone and leads to the jobs', async ({ page }) => {
    await openTeamAppAtHarbor(page)
    await goTo(page, 'Customers')
    const list = page.locator('#customers-list')
    await expect(list.getByRole('button')).toHaveCount(3)
    await expect(list.getByRole('button', { name: /Ada Lindgren/ })).toContainText('2 job(s) · $362.64 spent')

    await page.getByRole('button', { name: '+ Add Customer' }).click()
    const form = page.getByRole('dialog', { name: 'Add Customer' })
    await form.getByLabel('First Name').fill('Dóra')
    await form.getByLabel('Phone').fill('6195550199')
    await form.getByRole('button', { name: 'Save' }).click()
    // The email is still empty, so this save is refused with one message and the dialog stays open
    // for the second try.
    await expect(form.getByText('Please complete all fields.')).toHaveCount(1)
    await form.getByLabel('Email').fill('dora@example.com')
    await form.getByRole('button', { name: 'Save' }).click()
    // Search has to ignore accents, case and phone punctuation: "DORA" finds Dóra, and "619.555
    // 0199" finds 6195550199. The one-element array also demands that nobody else is listed.
    for (const search of ['DORA', '619.555 0199']) {
      await page.getByRole('searchbox').fill(search)
      await expect(list.getByRole('button')).toHaveText([/Dóra.*0 job\(s\)/s])
    }
    // Ada is filtered out until the search is emptied.
    await page.getByRole('searchbox').fill('')

    await list.getByRole('button', { name: /Ada Lindgren/ }).click()
    const profile = page.getByRole('dialog', { name: 'Ada Lindgren' })
    await expect(profile.getByRole('button', { name: /^Home/ })).toContainText('14 Gull Street')
    await profile.getByRole('button', { name: '+ Add address' }).click()
    const address = page.getByRole('dialog', { name: 'New address' })
    await address.getByLabel('Label').fill('Work')
    await address.getByLabel('Street').fill('5 Pier Road')
    // The switch makes the new address the default, which the label on Work shows below.
    await address.getByRole('switch').click()
    await address.getByRole('button', { name: 'Save address' }).click()
    await expect(profile.getByRole('button', { name: /Work/ })).toContainText('Default')
    await profile.getByRole('button', { name: /Work/ }).click()
    await page.getByRole('button', { name: 'Delete address' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
    // Deleting the default address hands that role back to the one that remains.
    await expect(profile.getByRole('button', { name: /Home/ })).toContainText('Default')

    await profile.getByRole('tab', { name: 'Jobs' }).click()
    await profile.getByRole('button', { name: /Full Detail/ }).click()
    await expect(profile).toBeHidden()
    await expect(jobPage(page)).toContainText('Ada Lindgren')
  })
})

test('people read their reported weeks, and try again without a signal', async ({ page, local }) => {
  await openTeamApp(page)
  // Set after the app has opened, so that its first screen loads normally and the pay reports
  // fail.
  await local('switches', { 'rest:pay_reports': '500' })
  await goToOwn(page, 'My pay')
  const pay = page.locator('#mypay-root')
  await expect(pay.getByRole('alert')).toContainText("Couldn't load your pay.")
  // Lifted before the retry, which would otherwise fail the same way.
  await local('switches', {})
  await pay.getByRole('button', { name: 'Try again' }).click()
  await expect(pay).toContainText('This week')
  const week = pay.getByRole('button', { name: /Last week/ })
  await expect(week).toHaveAttribute('aria-expanded', 'true')
  await expect(pay).toContainText(/Hourly pay.*h × \$/s)
  await expect(pay).not.toContainText('Revenue')
  await week.click()
  await expect(week).toBeFocused()
  // Checked on the whole pane, so no other week may stand open either.
  await expect(pay).not.toContainText('Hourly pay')
})

test('the profile shows the shift that runs and the work of the week', async ({ page, owner }) => {
  await openTeamApp(page)
  await page.locator('#clock-chip').click()
  await expect(page.locator('#clock-chip')).toHaveText(/On the clock/)
  await goToOwn(page, 'My profile')
  // A shift begun moments ago has no end and rounds to 0.00 hours.
  await expect(page.locator('#profile-clock-history')).toContainText(/[AP]M – now\s+0\.00 hrs/)
  await expect(page.locator('#profile-email')).toHaveText('tech@example.com')
  // The week began before the days that the phone holds.
  const done = owner
    .from('jobs')
    .select('id')
    .eq('status', 'Completed')
    .contains('assigned_employee_ids', [EMPLOYEE.tech])
  // The expected number depends on the weekday of the run, so it is counted from Monday through
  // today instead of being fixed.
  const { data } = await done.gte('service_date', weekStartOf(today(), 'mon')).lte('service_date', today())
  await expect(page.locator('#profile-week-jobs')).toHaveText(String(data!.length))
  await expect(page.getByRole('switch', { name: 'New message notifications' })).toBeVisible()
})
