/*
 * Works through one shop job as a manager whose browser runs on Tokyo time: first stamping the
 * drop-off and texting the customer, then editing the schedule in place. Times are typed and read
 * as the business's clock shows them, so a conversion through the browser's own zone would make
 * the checks fail. Both tests open the same seeded job and go on from the state that their earlier
 * steps left, so the order within them matters.
 */
import { JOB } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { choose, expect, signIn, test } from './fixtures.ts'

// Whoever works from elsewhere still reads and writes the business's clock.
test.use({ timezoneId: 'Asia/Tokyo' })

test('a vehicle is dropped off, the time set right from another time zone, and its customer texted', async ({
  page,
  local,
}) => {
  await signIn(page, 'manager')
  await openJob(page, JOB.todayShop)
  const card = page.getByRole('region', { name: 'Drop-off & pickup' })

  await card.getByRole('button', { name: /Edit drop-off time/ }).click()
  const time = page.getByRole('dialog', { name: 'Edit drop-off time' })
  await time.getByRole('button', { name: 'Clear time' }).click()
  await page
    .getByRole('alertdialog', { name: /^Clear “Dropped off .*” on job #\d+\?$/ })
    .getByText('Clear time')
    .click()
  await expect(page.getByText('Time cleared.')).toBeVisible()

  // The button gives way to the recorded time after the first press. The second press of the
  // double click must not hit what comes next, so "Picked up" has to be still on offer below.
  await card.getByRole('button', { name: 'Dropped off', exact: true }).dblclick()
  const recorded = card.getByRole('button', { name: /^Dropped off \d+:\d\d [AP]M\. / })
  await expect(recorded).toBeFocused()
  await expect(card.getByRole('button', { name: 'Picked up', exact: true })).toBeVisible()

  await recorded.click()
  await time.getByLabel('Time', { exact: true }).fill('08:15')
  await time.getByRole('button', { name: 'Save time' }).click()
  // 08:15 comes back as 8:15 AM on the card and in the activity. Had it been taken as Tokyo time,
  // another hour would stand here.
  await expect(card).toContainText('Dropped off 8:15 AM')
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText('Dropped off 8:15 AM')

  await page.getByRole('group', { name: 'Job status' }).getByRole('button', { name: 'Completed' }).click()
  // Emptied first, so that the count of one further down covers this text message alone.
  await local('outbox', undefined, 'DELETE')
  await card.getByRole('button', { name: 'Text ready for pickup' }).click()
  const text = page.getByRole('dialog', { name: 'Text ready for pickup' })
  await expect(text).toContainText('is ready for pickup at Main Street Shop')
  await text.getByRole('button', { name: 'Send text' }).click()
  await expect(page.getByText('Ready for pickup texted.')).toBeVisible()
  expect(await local('outbox?kind=sms', undefined, 'GET')).toHaveLength(1)

  await local('sms/inbound', { businessId: 'demo', from: '+17325550132', body: 'STOP' })
  await card.getByRole('button', { name: 'Text ready for pickup' }).click()
  await text.getByRole('button', { name: 'Send text' }).click()
  await expect(page.getByText('This customer replied STOP to texts.')).toBeVisible()
  // The refusal leaves the dialog open, unlike a text that was sent.
  await expect(text).toBeVisible()
})

test('a job is moved in its place on the page, with a drop-off before its start', async ({ page }) => {
  await signIn(page, 'manager')
  await openJob(page, JOB.todayShop)
  const card = page.getByRole('region', { name: 'Schedule' })
  const edit = card.getByRole('button', { name: 'Edit schedule' })
  await edit.click()
  // Escape closes the form before the page.
  await page.keyboard.press('Escape')
  await expect(edit).toBeFocused()
  await edit.click()
  // A date that is still being typed is a change like any other.
  await card.getByLabel('Start date').pressSequentially('05062031')
  await page.keyboard.press('Escape')
  const question = page.getByRole('alertdialog', { name: 'Discard changes?' })
  await question.getByRole('button', { name: 'Keep editing' }).click()
  // What is cleared leaves no half of a date behind.
  const clear = card.getByRole('button', { name: 'Clear drop-off' })
  await clear.click()
  await choose(card.getByLabel('Drop-off time'), '4:00 PM')
  // Two digits fill in the month and leave day and year empty, which is the half date that Clear
  // has to remove together with its message.
  await card.getByLabel('Drop-off date').pressSequentially('05')
  await card.getByLabel('Drop-off date').blur()
  await expect(card).toContainText('Enter a date that exists')
  await clear.click()
  await expect(card).not.toContainText('Enter a date that exists')
  await page.keyboard.press('Escape')
  await question.getByRole('button', { name: 'Discard' }).click()
  await expect(edit).toBeFocused()
  await edit.click()
  await choose(card.getByLabel('Start time'), '10:00 PM')
  // Moving the start takes the end along and keeps the length: 10:00 PM plus 8 hours passes
  // midnight and gives 6:00 AM.
  await expect(card.getByLabel('End time')).toHaveText('6:00 AM')
  await choose(card.getByLabel('End time'), '1:30 AM')
  // An end earlier than the start counts as the next day: 2 hours to midnight and 1 hour 30 after
  // it make 3h 30m.
  await expect(card.getByRole('radio', { name: 'Estimated duration (3h 30m)' })).toBeChecked()

  await choose(card.getByLabel('Drop-off time'), '10:15 PM')
  await card.getByRole('button', { name: 'Save' }).click()
  // 10:15 PM is a quarter of an hour past the start, so nothing is saved and the focus moves to
  // the drop-off. Picking 4:00 PM removes the message before the next save.
  await expect(card).toContainText('Drop-off is after the start.')
  await expect(card.getByLabel('Drop-off date')).toBeFocused()
  await choose(card.getByLabel('Drop-off time'), '4:00 PM')
  await expect(card).not.toContainText('Drop-off is after the start.')
  await card.getByRole('button', { name: 'Save' }).click()
  await expect(edit).toBeFocused()
  await expect(card).toContainText('10:00 PM')
  await expect(card).toContainText('4:00 PM')
  // The year is optional in the pattern, so it accepts "Mar 4 10:00 PM" as well as "Mar 4, 2031
  // 10:00 PM".
  await expect(page.getByRole('region', { name: 'Activity' })).toContainText(
    /Schedule changed to \w+ \d+(, \d+)? 10:00 PM; drop-off \w+ \d+(, \d+)? 4:00 PM/,
  )
})
