/*
 * Tests the Employees page from invitation to deactivation, acting as the owner in the browser and
 * checking the stored rows, the outgoing mail and what the person concerned sees on another
 * device. openTeam leads to the page, and card, editor and save address one person and the form
 * that serves both adding and editing. The save helper merely clicks, so a test waits for the
 * resulting message before it goes on. Switches set through local make chosen requests fail, and
 * the tests clear them before they expect a save to succeed.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { EMPLOYEE, JOB } from '../backend/seed/ids.ts'
import { openTeamSchedule } from './console.ts'
import { expect, fillSignIn, type Page, signIn, test } from './fixtures.ts'
import { clientOf } from './owner-client.ts'

/**
 * Ends once the heading is in the document. It needn't be visible, since a layout may hide it.
 */
const openTeam = async (page: Page, person = 'owner') => {
  await signIn(page, person)
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Employees' })).toBeAttached()
}
const card = (page: Page, name: string) => page.getByRole('article', { name })
/**
 * Matches the dialog under either title, so the same helpers fill in a new person and change an
 * existing one.
 */
const editor = (page: Page) => page.getByRole('dialog', { name: /^(Add|Edit) Employee$/ })
const save = (page: Page) => editor(page).getByRole('button', { name: 'Save', exact: true }).click()

/**
 * fill replaces what a field holds, so an empty string leaves that field blank; the first test
 * uses this to save without an address.
 */
async function fillPerson(page: Page, first: string, last: string, email: string): Promise<void> {
  await editor(page).getByLabel('First Name').fill(first)
  await editor(page).getByLabel('Last Name').fill(last)
  await editor(page).getByLabel('Email').fill(email)
}

test('a person is invited, signs in, gets pay and rights, and leaves', async ({ page, local, owner, otherDevice }) => {
  await openTeam(page)
  await page.getByRole('button', { name: 'Add Employee' }).click()
  await fillPerson(page, 'Ines', 'Moreau', '')
  await save(page)
  await expect(editor(page)).toContainText('Please complete first name, last name, email, and role.')
  await editor(page).getByLabel('Email').fill('ines@example.com')
  await editor(page).getByLabel('Hourly rate').fill('24.5')
  await save(page)
  await expect(page.getByText('Ines Moreau saved. Invite sent to ines@example.com.')).toBeVisible()
  await expect(card(page, 'Ines Moreau')).toContainText('$24.50/hr')

  // The mail is read from the local outbox, so the invitation can be followed as its receiver
  // would, on a device that doesn't share the owner's session.
  const mails = (await local('outbox?to=ines@example.com', undefined, 'GET')) as { body: string }[]
  const device = await otherDevice()
  // Takes the first link in the mail: everything from "http" up to the next white space.
  await device.goto(/http\S+/.exec(mails[0]!.body)![0])
  await device.getByLabel('New password').fill('ines-own-secret')
  await device.getByRole('button', { name: 'Set password' }).click()
  await device.getByRole('link', { name: 'Sign in' }).click()
  await fillSignIn(device, 'ines', 'ines-own-secret')
  await device.waitForURL(/\/technician\//)

  await card(page, 'Ines Moreau').getByRole('button', { name: 'View profile' }).click()
  const profile = page.getByRole('dialog', { name: 'Ines Moreau' })
  await profile.getByRole('tab', { name: 'Pay' }).click()
  await profile.getByLabel('Commission %').fill('120')
  // Leaving the field is what triggers the check; this form has no save button that the test would
  // press.
  await profile.getByLabel('Commission %').press('Tab')
  await expect(profile).toContainText('A percent goes from 0 to 100.')
  await profile.getByLabel('Commission %').fill('12')
  await profile.getByLabel('Hourly rate').fill('')
  // An emptied rate means no rate, not zero: the card then shows N/A where it said $24.50/hr.
  await profile.getByLabel('Hourly rate').press('Tab')
  await page.keyboard.press('Escape')
  await expect(card(page, 'Ines Moreau')).toContainText('12%')
  await expect(card(page, 'Ines Moreau')).toContainText('N/A')

  await card(page, 'Ines Moreau').getByRole('button', { name: 'Edit' }).click()
  await editor(page).getByRole('radio', { name: 'Manager' }).click()
  await save(page)
  // The card has to move to the Managers group, which shows that the new role arrived.
  await expect(page.getByRole('region', { name: 'Managers' })).toContainText('Ines Moreau')

  const { data: ines } = await owner.from('employees').select('id').eq('email', 'ines@example.com').single()
  // Both the single assignee and the list of assignees name her, so deactivating her has to clear
  // the job from both.
  const hers = { assigned_to: ines!.id, assigned_employee_ids: [ines!.id] }
  await owner.from('jobs').update(hers).eq('id', JOB.todayUnassigned).throwOnError()
  // The job was assigned behind the page's back, and the count must follow without a reload.
  await expect(card(page, 'Ines Moreau').locator('dl > div').filter({ hasText: 'Jobs This Week' })).toContainText('1')
  await card(page, 'Ines Moreau').getByRole('button', { name: 'Edit' }).click()
  await editor(page).getByRole('button', { name: 'Deactivate employee' }).click()
  // The warning counts the job assigned above, before anything is changed.
  await expect(page.getByRole('alertdialog')).toContainText('1 job will have nobody assigned.')
  await page.getByRole('button', { name: 'Deactivate', exact: true }).click()
  await expect(card(page, 'Ines Moreau')).toHaveCount(0)
  await openTeamSchedule(page)
  // The job isn't lost with its assignee: it turns up in the schedule's row for unassigned work.
  await expect(page.getByRole('row', { name: /^Unassigned/ })).toContainText('5:00 PM — Imani')
  await page.getByRole('button', { name: 'Employees', exact: true }).click()
  // The other device is still signed in. Opening the app again shows that the account alone isn't
  // enough without an active employee.
  await device.goto('/app/')
  await expect(device.getByText('No active employee profile matches this account.')).toBeVisible()
  await page.getByRole('button', { name: 'Disabled' }).click()
  await card(page, 'Ines Moreau').getByRole('button', { name: 'Activate' }).click()
  // The list now shows disabled people, so a person who becomes active again disappears from it.
  await expect(card(page, 'Ines Moreau')).toHaveCount(0)
})

// Lets the steps of one save fail one after another: adding the person, storing the pay, sending
// the invite. Fields are changed between the attempts, so the last save has to send the newest
// values while leaving out what is already stored.
test('a save that failed half-way adds nobody twice and repeats only what is left', async ({ page, local, owner }) => {
  await openTeam(page)
  await page.getByRole('button', { name: 'Add Employee' }).click()
  await fillPerson(page, 'Rui', 'Costa', 'rui@example.com')
  await editor(page).getByLabel('Commission %').fill('15')
  // The request to add the person gets no answer, so the form can't tell whether the person exists
  // by now.
  await local('switches', { 'rpc:employee_add': 'lost!' })
  await save(page)
  await expect(editor(page)).toContainText('No answer. It may have been saved.')
  // Adding works again from here on; the next switches hit only the two later steps.
  await local('switches', undefined, 'DELETE')
  await local('switches', { 'rest:employee_pay': '403!', 'fn:manage-employee-auth': 'lost!' })
  // Changed after the unanswered save: the next one must bring the new name to the same person
  // instead of adding a second.
  await editor(page).getByLabel('Last Name').fill('Costa Lima')
  await save(page)
  await expect(editor(page)).toContainText('No answer. It may have been saved.')
  await editor(page).getByLabel('Commission %').fill('16')
  await save(page)
  // Two failures in one message: the refused pay comes first, then the invite that got no answer.
  await expect(editor(page)).toContainText('Pay not saved: You may not do this. No answer.')

  await local('switches', undefined, 'DELETE')
  const writes: string[] = []
  // Listens from here on, so that only the requests of the last save are recorded.
  page.on('request', (request) => {
    // Some questions are asked with a POST, too.
    const isQuestion = /_unread_count|changed_since/.test(request.url())
    if (['GET', 'OPTIONS'].includes(request.method()) || isQuestion) return
    // Keeps the last part of the path, the name of the table or function: /rest/v1/employee_pay
    // becomes "employee_pay".
    writes.push(new URL(request.url()).pathname.split('/').at(-1)!)
  })
  await save(page)
  await expect(page.getByText('Invite sent to rui@example.com.')).toBeVisible()
  // Pay and invite are the two steps still open. A request that adds or renames the person would
  // make this list longer and fail the test.
  expect(writes).toEqual(['employee_pay', 'manage-employee-auth'])
  // One mail, although the invite was requested more than once.
  expect(await local('outbox?to=rui@example.com', undefined, 'GET')).toHaveLength(1)
  const stored = owner.from('employees').select('last_name,employee_pay(commission_pct)')
  const { data } = await stored.eq('email', 'rui@example.com')
  // A single row rules out a duplicate, and it holds the values typed last: Costa Lima and 16, not
  // Costa and 15.
  expect(data).toEqual([{ last_name: 'Costa Lima', employee_pay: { commission_pct: 16 } }])
})

// Three people are stored without an invitation, and each gets one by a different route: the
// button in the notice, saving the edit form, and being entered again as if new.
test('whoever was not invited yet is entered once more, or invited with one press', async ({ page, owner, local }) => {
  const people = ['Ada', 'Ben', 'Cleo'].map((first_name) => {
    const id = crypto.randomUUID()
    return {
      id,
      to_invite: id,
      first_name,
      last_name: 'Novak',
      email: `${first_name}@novak.example`,
      role: 'Technician',
    }
  })
  await owner.from('employees').insert(people).throwOnError()
  await openTeam(page)
  const notice = (first: string) => page.locator('.notice').filter({ hasText: `${first} Novak was not invited yet.` })
  await notice('Ada').getByRole('button', { name: 'Send invite' }).click()
  await expect(page.getByText('Invite sent to Ada@novak.example.')).toBeVisible()
  await card(page, 'Ben Novak').getByRole('button', { name: 'Edit' }).click()
  await expect(editor(page)).toContainText('Leave blank to email them an invite')
  await save(page)
  await expect(page.getByText('Ben Novak saved. Invite sent to Ben@novak.example.')).toBeVisible()
  await page.getByRole('button', { name: 'Add Employee' }).click()
  // Another first name but the same address apart from its case, so this has to take over Cleo's
  // row.
  await fillPerson(page, 'Cleopatra', 'Novak', 'cleo@novak.example')
  await editor(page).getByLabel('Hourly rate').fill('21')
  await save(page)
  await expect(page.getByText('Cleopatra Novak saved. Invite sent to cleo@novak.example.')).toBeVisible()
  await expect(card(page, 'Cleopatra Novak')).toContainText('$21.00/hr')
  // Had a second person been added instead, the notice for Cleo would still be there.
  await expect(page.getByText('was not invited yet')).toHaveCount(0)
  const mails = (await local('outbox', undefined, 'GET')) as { to_address: string }[]
  // The outbox isn't limited to this test's mail, so other addresses are left out.
  const invited = mails.map(({ to_address }) => to_address).filter((address) => address.endsWith('@novak.example'))
  // Checks one mail per person, in the order in which they were invited. The outbox holds
  // addresses in lower case, hence the conversion.
  expect(invited).toEqual(people.map(({ email }) => email.toLowerCase()))
})

test('a photo and notes are stored, and a changed address keeps the sign-in', async ({
  page,
  server,
  owner,
  otherDevice,
}) => {
  await openTeam(page)
  await card(page, 'Theo Grant').getByRole('button', { name: 'Edit' }).click()
  // A small screenshot supplies a real PNG, so the test needs no picture file.
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } })
  await editor(page).getByLabel('Choose photo').setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: picture })
  await expect(editor(page).getByRole('button', { name: 'Remove photo' })).toBeVisible()
  await editor(page).getByLabel('Notes (internal)').fill('Has the key of van 2')
  await editor(page).getByLabel('Email').fill('manager@example.com')
  await save(page)
  // The address belongs to someone else and the save is refused. The photo and notes aren't
  // entered again, so they must survive the refusal.
  await expect(editor(page)).toContainText('Marcus Bell has this email address.')
  await editor(page).getByLabel('Email').fill('theo@example.com')
  await save(page)
  await expect(page.getByText('Theo Grant synced to database.')).toBeVisible()
  await page.reload()
  // After the reload the picture comes from the server. A width of 40 means it was really loaded;
  // a broken image would report 0.
  await expect(card(page, 'Theo Grant').locator('img')).toHaveJSProperty('naturalWidth', 40)
  // Asks for the same row as whichever person is given, so the owner's view can be compared with a
  // technician's.
  const notes = async (person: SupabaseClient) =>
    (await person.from('employee_pay').select('notes').eq('employee_id', EMPLOYEE.tech2)).data
  expect(await notes(owner)).toEqual([{ notes: 'Has the key of van 2' }])
  // What the office notes about people is not for the team.
  expect(await notes(await clientOf(server.url, 'tech'))).toEqual([])
  const { data: team } = await owner.from('employees').select('*').eq('id', EMPLOYEE.tech2).single()
  // Searches the whole employee row as text, so the note can't have ended up in another column
  // either.
  expect(JSON.stringify(team)).not.toContain('van 2')
  const device = await otherDevice()
  // Signing in after the change shows that the account moved along with the address.
  await signIn(device, 'theo')

  // The file of a photo that nobody shows any more is deleted.
  const photo = await card(page, 'Theo Grant').locator('img').getAttribute('src')
  expect((await page.request.get(photo!)).status()).toBe(200)
  await card(page, 'Theo Grant').getByRole('button', { name: 'Edit' }).click()
  await editor(page).getByRole('button', { name: 'Remove photo' }).click()
  await save(page)
  // Polls because the file may go a moment after the save. The 200 above makes sure that the 400
  // is due to the removal.
  await expect.poll(async () => (await page.request.get(photo!)).status()).toBe(400)
})

test('the next person begins with an empty form', async ({ page }) => {
  await openTeam(page)
  await page.getByRole('button', { name: 'Add Employee' }).click()
  await fillPerson(page, 'Ana', 'Silva', 'ana@example.com')
  await editor(page).getByLabel('Login Password').fill('only-for-ana')
  // Saves Ana and leaves the dialog open for the next person.
  await editor(page).getByRole('button', { name: 'Add Another Employee' }).click()
  await expect(page.getByText('Ana Silva synced to database.')).toBeVisible()
  // The password matters most here: left standing, it would be given to the next person too.
  for (const name of ['First Name', 'Last Name', 'Email', 'Login Password']) {
    await expect(editor(page).getByLabel(name)).toHaveValue('')
  }
  await expect(editor(page).getByRole('radio', { name: 'Technician' })).toBeChecked()
  // Saving a form nobody has touched just closes it, with no complaint about missing fields,
  // unlike the half-filled form in the first test.
  await save(page)
  await expect(editor(page)).toBeHidden()
})

test('the last active Owner stays one, and signs in anew after changing their own address', async ({ page }) => {
  await openTeam(page)
  await card(page, 'Olivia Hart').getByRole('button', { name: 'Edit' }).click()
  // For the last active Owner the button isn't even offered, while a change of role is refused on
  // saving.
  await expect(editor(page).getByRole('button', { name: 'Deactivate employee' })).toHaveCount(0)
  await editor(page).getByRole('radio', { name: 'Manager' }).click()
  await save(page)
  await expect(editor(page)).toContainText('A business needs at least one active Owner.')
  // The role has to be set back first, or the next save would be refused for the same reason as
  // before.
  await editor(page).getByRole('radio', { name: 'Owner' }).click()
  await editor(page).getByLabel('Email').fill('olivia@example.com')
  await save(page)
  await page.getByRole('alertdialog').getByRole('button', { name: 'Change email' }).click()
  // Changing one's own address ends the session: the page goes to the sign-in, and the new address
  // has to open the admin area again.
  await page.waitForURL(/\/app\//)
  await fillSignIn(page, 'olivia')
  await page.waitForURL(/\/admin\//)
})
