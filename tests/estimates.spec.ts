/*
 * Drives the console's estimate dialogs in a browser and compares three views of the outcome: what
 * the page says, the rows read through `owner`, and the messages kept in the outbox. The
 * customer's part is played by `local('estimate', ...)` with the estimate's public token, taken
 * from a sent message, from the seed or from a row the test inserts. Where messages are inspected,
 * the outbox is emptied just before the step that sends, so what is read afterwards belongs to
 * that step. Failures are staged with `local('switches', ...)` right before the action they should
 * hit.
 */
import { CUSTOMER, ESTIMATE, TOKEN, VEHICLE } from '../backend/seed/ids.ts'
import { SIGNATURE } from '../backend/seed/photo.ts'
import { instantOf } from '../src/shared/rules/time/zones.ts'
import { pickCustomer } from './console.ts'
import { today, ZONE } from './days.ts'
import { choose, expect, listening, type Page, signIn, test, typeInNext } from './fixtures.ts'

/**
 * Gives a locator, not an element, so it can be made before the dialog opens and is looked up
 * afresh at each use. A string name matches as a substring in any letter case. Callers anchor
 * patterns such as `^Edit EST-` and `^Estimate EST-` to tell apart dialogs of the same estimate
 * that are open together.
 */
const dialog = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name })

/**
 * Waits for the heading, so that callers search the list only once its screen is there. The exact
 * name keeps other buttons whose names merely contain the word from matching.
 */
async function openProposals(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Proposals', exact: true }).click()
  await expect(page.getByRole('heading', { name: 'Proposals' })).toBeVisible()
}

/**
 * The click needs exactly one match: the text must fit a single article of the list, and that
 * article must hold a single button. Two estimates with the same text would fail here.
 */
async function openEstimate(page: Page, text: string | RegExp): Promise<void> {
  await page.locator('#proposals-list').getByRole('article').filter({ hasText: text }).getByRole('button').click()
}

async function newEstimate(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Create new' }).click()
  await page.getByRole('menuitem', { name: 'Proposal' }).click()
}

/**
 * The service's button carries more than its name, for example a remark that a price is lacking.
 * Callers therefore pass a pattern anchored at the start and leave the rest open.
 */
async function addService(page: Page, name: string | RegExp): Promise<void> {
  await page.getByRole('button', { name: 'Add from Products & Services' }).click()
  await dialog(page, 'Add service').getByRole('button', { name }).click()
}

/**
 * Names the outbox columns these tests read. The rows are cast to it, so nothing checks their
 * shape at run time.
 */
type Sent = { to_address: string; subject: string; body: string }

// Takes one estimate through its whole life, from an empty form to the job. The token found in the
// mail links the writer's half to the customer's half.
test('an estimate is written, sent, approved online with a signature, and seen so', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await newEstimate(page)
  const editor = dialog(page, 'New Estimate')
  // Saving the empty form must name both gaps at once and leave the dialog open, since the steps
  // below go on filling the same one.
  await editor.getByRole('button', { name: 'Save draft' }).click()
  await expect(editor.getByText("Enter the customer's name.")).toBeVisible()
  await expect(editor.getByText('Add at least one item.')).toBeVisible()

  await editor.getByLabel('Estimate name').fill('Spring clean')
  await editor.getByRole('button', { name: 'Choose customer' }).click()
  await expect(dialog(page, 'Select a customer')).toBeVisible()
  // Escape may close only the picker on top. If it reached the editor as well, the name typed
  // before would be gone, which the next line checks.
  await page.keyboard.press('Escape')
  await expect(editor.getByLabel('Estimate name')).toHaveValue('Spring clean')
  await editor.getByRole('button', { name: 'Choose customer' }).click()
  await pickCustomer(page, 'hannah', /Hannah/)
  // Choosing the customer also fills in the vehicle. The label matches loosely and may fit several
  // controls, hence the first.
  await expect(editor.getByLabel('Vehicle', { exact: false }).first()).toHaveValue(/Toyota Camry/)

  await addService(page, /^Premium Detail/)
  await addService(page, /^Ozone Treatment/)
  // Makes this line a choice for the customer. It is the only line marked so, which lets the test
  // find it by `optional` in the stored items later.
  await editor.getByRole('group', { name: 'Ozone Treatment' }).getByLabel('Optional').check()
  await editor.getByRole('button', { name: 'Custom item' }).click()
  await typeInNext(page, 'Pick-up and return')
  // The newest line is the last group, so this locator means the custom item only as long as no
  // further line is added after it.
  const custom = editor.getByRole('group').last()
  await custom.getByLabel('Qty').fill('2')
  await custom.getByLabel('Price').fill('19.99')
  await expect(editor.getByText('Optional extras up to')).toBeVisible()
  // Read from the page instead of being worked out here, so the mail is held against what the
  // writer saw, and a new catalog price does not break the test.
  const total = await editor.locator('.totals-total dd').textContent()
  await editor.getByRole('button', { name: 'Save & send' }).click()

  const send = dialog(page, /^Send EST-/)
  await expect(send.getByText('Email to hannah@example.com')).toBeVisible()
  await local('outbox', undefined, 'DELETE')
  await send.getByRole('button', { name: 'Send', exact: true }).click()
  // The notice marks the end of the sending. Reading the outbox before it could find no mail yet.
  await expect(page.getByText(/^Estimate EST-\d+ sent$/)).toBeVisible()
  const [mail] = (await local('outbox?kind=email', undefined, 'GET')) as Sent[]
  expect(mail).toMatchObject({ to_address: 'hannah@example.com', body: expect.stringContaining(total!.trim()) })
  // The capture ends at the first character that is no letter, digit, underscore or hyphen:
  // `token=ab-1_c&x` gives `ab-1_c`.
  const token = /token=([\w-]+)/.exec(mail!.body)![1]!

  const { data: row } = await owner.from('proposals').select('id,items,status').eq('public_token', token).single()
  expect(row!.status).toBe('Sent')
  const extra = row!.items.find(({ optional }: { optional: boolean }) => optional)
  // Accepts as the customer would, by token instead of a login. `options` lists the ids of the
  // optional lines taken, and the deposit of 20 comes back below as `$20.00 paid`.
  await local('estimate', { token, decision: 'accept', options: [extra.id], signature: SIGNATURE, deposit: 20 })

  await openProposals(page)
  await expect(page.locator('#proposals-list').getByRole('article').first()).toContainText('Accepted')
  await openEstimate(page, 'Spring clean')
  const view = dialog(page, /^Estimate EST-/)
  await expect(view.getByText('Approved online')).toBeVisible()
  await expect(view).toContainText('deposit $20.00 paid')
  await expect(view.getByRole('img', { name: 'Customer signature' })).toBeVisible()
  await expect(view.getByText('Chosen', { exact: true })).toBeVisible()
  // Once approved, the estimate offers no way to change, send or convert it. The count of zero
  // means something only because the lines above have already waited for the approved view to be
  // drawn.
  await expect(view.getByRole('button', { name: /^(Edit|Send|Resend|Convert to Job)$/ })).toHaveCount(0)
  // Nobody pressed Convert: the acceptance itself made the job, so its button is expected right
  // away.
  await view.getByRole('button', { name: /^Open Job #\d+$/ }).click()
  await expect(dialog(page, /Spring clean/)).toContainText('Pick-up and return')
})

test('an estimate needs every price, and says everywhere what tax its job adds', async ({
  page,
  context,
  local,
  owner,
}) => {
  const business = () => owner.from('business_settings')
  // The database client hands errors back in its result. With `throwOnError` a failed setup stops
  // the test here instead of showing up later as a wrong amount.
  await business()
    .update({ tax_prefs: { enabled: true, rate: 10 } })
    .eq('business_id', 'demo')
    .throwOnError()
  // One package name in two categories: for Cars/Sedans at 100 in one, for Minivans at 30 in the
  // other. With Minivans chosen, the exterior one must be offered as having no price, and the 30
  // of its namesake must not be borrowed.
  const clay = { category: 'exterior', package: 'Clay bar', vehicle_type: 'Cars/Sedans', price: 100 }
  const ofAnotherCategory = { ...clay, category: 'interior', vehicle_type: 'Minivans', price: 30 }
  await owner.from('business_services').insert([clay, ofAnotherCategory]).throwOnError()
  // Signing in comes after the settings and services are stored, so the console finds them when it
  // first loads its data.
  await signIn(page, 'owner')
  await newEstimate(page)
  const editor = dialog(page, 'New Estimate')
  await editor.getByLabel('Name', { exact: true }).fill('Tess Moreno')
  await editor.getByLabel('Phone').fill('(732) 555-0145')
  await editor.getByLabel('Email').fill('tess@example.com')
  await choose(editor.getByLabel('Size for pricing'), 'Minivans')
  await addService(page, /^Clay bar.*no price for Minivans/)
  // The line arrives without a price and the cursor waits in that field. Trying to send it as it
  // is must be refused with a message.
  await expect(editor.getByLabel('Price', { exact: true })).toBeFocused()
  await editor.getByRole('button', { name: 'Save & send' }).click()
  await expect(editor.getByText('Set a price.')).toBeVisible()
  await editor.getByLabel('Price', { exact: true }).fill('120')
  // The tax is announced beside the total, not added to it. The same wording has to appear in the
  // sending dialog, in both messages and on the customer's page.
  await expect(editor.locator('.totals-total')).toContainText('$120.00 plus 10% tax')
  await editor.getByRole('button', { name: 'Save & send' }).click()

  const send = dialog(page, /^Send EST-/)
  await expect(send).toContainText('$120.00 plus 10% tax')
  await local('outbox', undefined, 'DELETE')
  await send.getByRole('radio', { name: 'Both' }).click()
  await send.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(send).toBeHidden()
  // Read without a kind, so the email and the text message are counted together and both bodies
  // are checked.
  const sent = (await local('outbox', undefined, 'GET')) as Sent[]
  expect(sent).toHaveLength(2)
  for (const { body } of sent) expect(body).toContain('$120.00 plus 10% tax')
  const token = /token=([\w-]+)/.exec(sent[0]!.body)![1]!
  // A second page in the same browser context, opened with nothing but the token in its address.
  const customer = await context.newPage()
  await customer.goto(`/estimate/?token=${token}`)
  await expect(customer.getByText('$120.00 plus 10% tax')).toBeVisible()

  const { jobId } = (await local('estimate', { token, decision: 'accept' })) as { jobId: string }
  const { data: job } = await owner.from('jobs').select('total').eq('id', jobId).single().throwOnError()
  // The job does include the tax: 120 plus 10% of 120 is 132.
  expect(job.total).toBe(132)
  // The tax belongs to the business and not to this estimate, so it is taken off again at the end.
  await business().update({ tax_prefs: null }).eq('business_id', 'demo').throwOnError()
})

test("a company's estimate goes to its contact, for two vans, less its discount, and so does the job", async ({
  page,
  local,
  owner,
}) => {
  await signIn(page, 'owner')
  await newEstimate(page)
  const editor = dialog(page, 'New Estimate')
  await editor.getByRole('button', { name: 'Choose customer' }).click()
  await pickCustomer(page, 'bayline', /Bayline/)
  const contact = editor.getByLabel('Contact', { exact: true })
  // A name and an address typed by hand do not pick a contact. Choosing one afterwards replaces
  // the typed address, and the mail below must greet Carla, not Dana.
  await editor.getByLabel('Name', { exact: true }).fill('Dana Fox')
  await editor.getByLabel('Email').fill('dana@bayline.example.com')
  await expect(contact).toHaveText('Choose a contact')
  await choose(contact, 'Carla Munoz · Fleet manager')
  await expect(editor.getByLabel('Email')).toHaveValue('carla@bayline.example.com')
  const vans = editor
    .getByRole('toolbar', { name: 'Vehicles of this customer' })
    .getByRole('button', { name: /Transit/ })
  // The labels of both vans are kept now, since the line's vehicle, the mail and the number of job
  // vehicles are checked against these two.
  const [first, second] = [await vans.nth(0).textContent(), await vans.nth(1).textContent()]
  // The service is first priced for a small size, so that picking a large van leaves the price out
  // of step and raises the question.
  await choose(editor.getByLabel('Size for pricing'), 'Cars/Sedans')
  await addService(page, /^Premium Detail/)
  const price = editor.getByLabel('Price', { exact: true })
  const ofSedan = await price.inputValue()

  await vans.nth(0).click()
  const question = page.getByRole('alertdialog', { name: 'Use the prices for Large SUVs/Trucks?' })
  await question.getByRole('button', { name: 'Keep the prices' }).click()
  await expect(price).toHaveValue(ofSedan)
  // Keeping the prices does not settle the matter for good: another click on the same van asks
  // again, and this time the other answer is tried.
  await vans.nth(0).click()
  await question.getByRole('button', { name: 'Use them' }).click()
  await expect(price).not.toHaveValue(ofSedan)

  await editor.getByRole('button', { name: 'Custom item' }).click()
  await typeInNext(page, 'Decals')
  const decals = editor.getByRole('group').last()
  await decals.getByLabel('Price').fill('100')
  // Ties this line to the second van, while the first was picked for the estimate itself. That is
  // how the job comes to have two vehicles.
  await choose(decals.getByLabel('For'), second!.trim())
  await editor.getByLabel('Apply fleet discount (12.5%)').check()
  await expect(editor.getByText('Fleet discount (12.5%)', { exact: true })).toBeVisible()
  // Read after the discount is ticked, so the mail and the job are both compared with the reduced
  // amount.
  const total = (await editor.locator('.totals-total dd').textContent())!.trim()
  await editor.getByRole('button', { name: 'Save & send' }).click()

  await local('outbox', undefined, 'DELETE')
  await dialog(page, /^Send EST-/)
    .getByRole('button', { name: 'Send', exact: true })
    .click()
  await expect(page.getByText(/^Estimate EST-\d+ sent$/)).toBeVisible()
  const [mail] = (await local('outbox?kind=email', undefined, 'GET')) as Sent[]
  expect(mail!.to_address).toBe('carla@bayline.example.com')
  for (const text of ['Hi Carla', `Total: ${total}`, `Decals — ${second!.trim()}`, first!.trim()]) {
    expect(mail!.body).toContain(text)
  }
  const token = /token=([\w-]+)/.exec(mail!.body)![1]!
  const { jobId } = (await local('estimate', { token, decision: 'accept' })) as { jobId: string }
  // Names in brackets fetch related rows along with the job: the contact arrives as one object,
  // the vehicles as a list.
  const { data: job } = await owner
    .from('jobs')
    .select('total,customer_contacts(name),job_vehicles(vehicle_id)')
    .eq('id', jobId)
    .single()
    .throwOnError()
  // The stored number is turned into text as it stands, so 412.35 becomes `$412.35`, and is
  // compared with the total the editor showed.
  expect(`$${job.total}`).toBe(total)
  expect(job).toMatchObject({ customer_contacts: { name: 'Carla Munoz' } })
  expect(job.job_vehicles).toHaveLength(2)
})

test('a link never changes, and only what did not go out is sent again', async ({ page, local, owner, context }) => {
  // Without these permissions the page could not read the clipboard back at the end of the test.
  await context.grantPermissions(['clipboard-read', 'clipboard-write'])
  await signIn(page, 'owner')
  await openProposals(page)
  await openEstimate(page, 'Walt Jernigan')
  const view = dialog(page, /^Estimate EST-/)
  await view.getByRole('button', { name: 'Edit' }).click()
  const editor = dialog(page, /^Edit EST-/)
  await editor.getByLabel('Phone').fill('(732) 555-0144')
  await editor.getByLabel('Email').fill('walt@example.com')
  await editor.getByRole('button', { name: 'Save & send' }).click()
  const send = dialog(page, /^Send EST-/)
  await send.getByRole('radio', { name: 'Both' }).click()

  await local('outbox', undefined, 'DELETE')
  // Makes the text message fail while the email goes out. Nothing clears the switch, yet the next
  // Send must succeed, so the test relies on it holding for one attempt.
  await local('switches', { sms: 'skip:blocked' })
  await send.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(send.getByText('Emailed, but the text was not sent (blocked).')).toBeVisible()
  // Reads the token together with the time of sending, so that the comparison at the end would
  // notice a change in either.
  const tokenOf = async () =>
    (await owner.from('proposals').select('public_token,sent_at').eq('id', ESTIMATE.draft).single()).data
  const first = await tokenOf()
  // The same button with the same choice of both ways, but only the missing text may go now. One
  // email and one text after two clicks prove it.
  await send.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(send).toBeHidden()
  expect(await local('outbox?kind=email', undefined, 'GET')).toHaveLength(1)
  expect(await local('outbox?kind=sms', undefined, 'GET')).toHaveLength(1)

  await expect(view.getByText('Sent', { exact: true }).first()).toBeVisible()
  // Copying the link is offered as another way of sending. It must hand out the existing link and
  // leave the recorded time alone.
  await view.getByRole('button', { name: 'Resend' }).click()
  await send.getByRole('radio', { name: 'Copy link' }).click()
  await send.getByRole('button', { name: 'Copy link' }).click()
  await expect(page.getByText('Estimate link copied')).toBeVisible()
  // The doubled backslash leaves `\?` in the pattern, so the question mark is taken literally. The
  // end anchor makes sure nothing follows the token.
  await expect(send.getByLabel('Estimate link')).toHaveValue(new RegExp(`/estimate/\\?token=${first!.public_token}$`))
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain(first!.public_token)
  // Neither the second sending nor the copying has touched the token or the time stored after the
  // first one.
  expect(await tokenOf()).toEqual(first)
})

test('what the customer approved meanwhile is neither changed nor sent again', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await openProposals(page)
  await openEstimate(page, 'Ceramic coating')
  await dialog(page, /^Estimate EST-/)
    .getByRole('button', { name: 'Edit' })
    .click()
  const editor = dialog(page, /^Edit EST-/)
  // Typed before the approval, so the editor holds an unsaved change at the moment the customer
  // accepts.
  await editor.getByLabel('Notes for the customer').fill('Ten percent off')
  await local('estimate', { token: TOKEN.estimateSent, decision: 'accept' })
  // An approved one is no draft any more, as soon as the page hears of it.
  await editor.getByRole('button', { name: /^Save( draft)?$/ }).click()
  await expect(editor.getByText(/^Couldn't save: The customer approved this estimate online meanwhile/)).toBeVisible()
  const { data } = await owner.from('proposals').select('notes,status').eq('id', ESTIMATE.sent).single()
  // The notes are still null: the refused save wrote nothing, and the customer's decision stands.
  expect(data).toEqual({ notes: null, status: 'Accepted' })
})

test('whoever converts an estimate hears first that its customer declined it meanwhile', async ({
  page,
  local,
  owner,
}) => {
  // The test makes its own token and stores it in the row, so it can decline this very estimate
  // later without sending it first.
  const token = crypto.randomUUID()
  const offer = {
    customer_name: 'Rosa Diaz',
    price: 90,
    status: 'Sent',
    public_token: token,
    proposal_number: 'EST-900',
  }
  const sent = { ...offer, service_description: 'Hand wash', sent_at: new Date().toISOString() }
  const { data: estimate } = await owner.from('proposals').insert(sent).select('id').single().throwOnError()
  await signIn(page, 'owner')
  await openProposals(page)
  await openEstimate(page, 'Rosa Diaz')
  const view = dialog(page, /^Estimate EST-/)
  // Lets the requests of the opening screen settle, so that a late answer does not disturb the
  // question opened next.
  await page.waitForLoadState('networkidle')
  const ask = () => view.getByRole('button', { name: 'Convert to Job' }).click()
  const agree = () => page.getByRole('alertdialog').getByRole('button', { name: 'Convert' }).click()
  // The order matters: the question is opened, the customer declines behind it, the view shows
  // that, and only then does the user agree. Agreeing to a question asked before the news must not
  // convert.
  await ask()
  await local('estimate', { token, decision: 'decline' })
  await expect(view.getByText(/^Declined /)).toBeVisible()
  await agree()
  await expect(page.getByText('The customer declined this estimate meanwhile.')).toBeVisible()
  await expect(view.getByText(/^Declined /)).toBeVisible()
  // A job made from an estimate takes over its id, so looking for that id is enough to tell
  // whether one was made.
  const jobs = async () => (await owner.from('jobs').select('id').eq('id', estimate.id)).data
  expect(await jobs()).toEqual([])
  // Now the user asks with the refusal in view, and the conversion goes through. Declined is thus
  // a warning and no final bar.
  await ask()
  await agree()
  // The row is stored some time after the click, so the query is repeated until it appears.
  await expect.poll(jobs).toHaveLength(1)
})

test('two consoles that convert an estimate make one job and one customer', async ({ page, otherDevice, owner }) => {
  const { data } = await owner
    .from('proposals')
    .insert({ customer_name: 'Nadia Brandt', vehicle: '2020 Honda Fit', service_description: 'Wash', price: 250 })
    .select('id')
  const id = data![0]!.id
  const pages = [page, await otherDevice()]
  // The first round only brings both consoles to the open estimate. Waiting for both here keeps
  // one from converting before the other has loaded it, which would take away the race.
  await Promise.all(
    pages.map(async (page, at) => {
      await signIn(page, at ? 'manager' : 'owner')
      await openProposals(page)
      await openEstimate(page, 'Nadia Brandt')
      await dialog(page, /^Estimate EST-/)
        .getByRole('button', { name: 'Convert to Job' })
        .click()
    }),
  )
  // Both press Convert at about the same time, and both must end on the job with the success note.
  // The one that comes second gets the existing job and no error.
  await Promise.all(
    pages.map(async (page) => {
      await page.getByRole('button', { name: 'Convert', exact: true }).click()
      // The note goes soon after the job opens.
      await expect(page.getByText(/converted to Job #\d+\.$/)).toBeVisible()
      await expect(dialog(page, /#\d+ Wash/)).toContainText('Nadia Brandt')
      await expect(dialog(page, /#\d+ Wash/).getByRole('heading', { name: '2020 Honda Fit' })).toBeVisible()
    }),
  )
  const { data: jobs } = await owner.from('jobs').select('id,status,total,customers(id)').ilike('package', 'wash')
  // Job and customer both carry the estimate's own id. The list must hold exactly one entry, so a
  // second job for this wash would fail the comparison.
  expect(jobs).toEqual([{ id, status: 'Quote', total: 250, customers: { id } }])
  const { data: customers } = await owner.from('customers').select('id').eq('full_name', 'Nadia Brandt')
  expect(customers).toEqual([{ id }])
})

test('an estimate converted in the evening has its lines and vehicle, and nobody is told of that morning', async ({
  page,
  local,
  owner,
}) => {
  const offer = { id: 'a', name: 'Hand wash', qty: 1, price: 90 }
  const vehicle = { vehicle: '2024 Toyota Camry', vehicle_id: VEHICLE.hannahSedan }
  const whose = { customer_id: CUSTOMER.hannah, customer_name: 'Hannah Lindqvist', proposal_number: 'EST-901' }
  await owner
    .from('proposals')
    .insert({ ...whose, ...vehicle, title: 'Evening offer', items: [offer], price: 90 })
    .throwOnError()
  // The clock has to be replaced before the page loads, so that the console works with it from the
  // start.
  await page.clock.install()
  await signIn(page, 'owner')
  // 18 * 60 is 1080 minutes after midnight, so 6 PM of today in the given zone. Only the date and
  // time are pinned; timers keep running, so the page still reacts.
  await page.clock.setFixedTime(instantOf(today(), 18 * 60, ZONE)!)
  await openProposals(page)
  await openEstimate(page, 'Evening offer')
  await dialog(page, /^Estimate EST-901/)
    .getByRole('button', { name: 'Convert to Job' })
    .click()
  await page.getByRole('button', { name: 'Convert', exact: true }).click()
  const job = dialog(page, /Evening offer/)
  await expect(job).toContainText('Hand wash')
  await expect(job).toContainText('2024 Toyota Camry')

  // Emptied after the conversion, so the check below covers only what marking the job as scheduled
  // would send.
  await local('outbox', undefined, 'DELETE')
  await job.getByRole('button', { name: 'Scheduled', exact: true }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Mark as Scheduled' }).click()
  // At 6 PM the job's start already lies behind. The console asks for a new time, and no
  // confirmation may go out for the old one.
  await expect(page.getByText(/^Its time has passed\. Pick the day and time\./)).toBeVisible()
  expect(await local('outbox?kind=email', undefined, 'GET')).toEqual([])
  await job.getByLabel('Start date').fill('2031-05-06')
  await job.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Confirmation email sent')).toBeVisible()
  const mails = (await local('outbox?kind=email', undefined, 'GET')) as Sent[]
  // Comparing with a list of one also checks the length: one mail in all, and it carries the new
  // year.
  expect(mails).toMatchObject([{ body: expect.stringContaining('2031') }])
})

test('an expired estimate is sent with a new date alone', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await openProposals(page)
  await openEstimate(page, 'Owen Fairchild')
  await dialog(page, /^Estimate EST-/)
    .getByRole('button', { name: 'Resend' })
    .click()
  const sending = dialog(page, /^Send EST-/)
  await expect(sending.getByText(/^Expired .* Nobody can approve it/)).toBeVisible()
  // A day in the past is refused inside the dialog. The outbox is emptied only after this attempt,
  // just before the one that counts.
  await sending.getByLabel('Valid until').fill('2026-01-02')
  await sending.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(sending.getByText('This day has already passed.')).toBeVisible()
  await sending.getByLabel('Valid until').fill('2031-05-06')
  await local('outbox', undefined, 'DELETE')
  await sending.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText(/^Estimate EST-\d+ sent$/)).toBeVisible()
  const mails = (await local('outbox?kind=email', undefined, 'GET')) as Sent[]
  // The date typed as 2031-05-06 is written out for the customer, and the row below keeps the
  // typed form. The editor was never opened for it.
  expect(mails).toMatchObject([{ body: expect.stringContaining('Valid until May 6, 2031') }])
  const { data } = await owner.from('proposals').select('valid_until').eq('id', ESTIMATE.expired).single()
  expect(data).toEqual({ valid_until: '2031-05-06' })
})

test('an estimate that is entered again after no answer is made once', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  const editor = dialog(page, 'New Estimate')
  // Fills in the same estimate from an empty form at each call, as somebody would who believes the
  // first attempt was lost.
  const enter = async () => {
    await newEstimate(page)
    await editor.getByLabel('Name', { exact: true }).fill('Sofia Renner')
    await editor.getByRole('button', { name: 'Custom item' }).click()
    await typeInNext(page, 'Hand wash')
    await editor.getByLabel('Price').fill('90')
    await editor.getByRole('button', { name: 'Save draft' }).click()
  }
  // Unlike the switches that hold for one attempt, this one is removed by hand before the second
  // entry.
  await local('switches', { 'rest:proposals': 'lost!' })
  await enter()
  // The form can take a good while to give up on an answer, so this wait is allowed up to 30
  // seconds.
  await expect(editor.getByText('No answer. It may have been saved.')).toBeVisible({ timeout: 30_000 })
  // Leaving with typed text asks first. Discarding it makes sure the second entry starts from a
  // new form and does not simply repeat the old save.
  await editor.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Discard' }).click()
  await local('switches', undefined, 'DELETE')
  await enter()
  await expect(dialog(page, /^Estimate EST-/)).toContainText('Sofia Renner')
  const { data } = await owner.from('proposals').select('price').eq('customer_name', 'Sofia Renner').throwOnError()
  // One row for two entries: the second one must not leave a duplicate behind.
  expect(data).toEqual([{ price: 90 }])
})

test('a conversion that is refused leaves the estimate to its customer', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  await openProposals(page)
  await openEstimate(page, 'Owen Fairchild')
  const convert = async () => {
    await dialog(page, /^Estimate EST-/)
      .getByRole('button', { name: 'Convert to Job' })
      .click()
    await page.getByRole('button', { name: 'Convert', exact: true }).click()
  }
  // Status and job link are read together, since a refused conversion may change neither of them
  // and a successful one must set both.
  const stored = async () =>
    (await owner.from('proposals').select('status,converted_to_job_id').eq('id', ESTIMATE.expired).single()).data

  await local('switches', { 'rpc:estimate_convert': '403' })
  await convert()
  await expect(page.getByText(/^The proposal was not converted. You may not do this/)).toBeVisible()
  expect(await stored()).toEqual({ status: 'Sent', converted_to_job_id: null })

  // The same click once more, without clearing the switch, now succeeds. An estimate past its last
  // day can still be converted by the business, though its customer can no longer approve it.
  await convert()
  await expect(page.getByText(/^Proposal converted to Job #\d+\.$/)).toBeVisible()
  expect(await stored()).toEqual({ status: 'Accepted', converted_to_job_id: ESTIMATE.expired })
})

test('a Manager without prices writes estimates from the catalog and sees no amounts', async ({ page }) => {
  // Must be in place before signing in, since the preferences are fetched while the console loads.
  // The real answer is passed on with only the role settings replaced.
  await page.route('**/rpc/get_business_prefs', async (route) => {
    const response = await route.fetch()
    const prefs = { ...(await response.json()), role_prefs: { Manager: { misc: { pricing: false } } } }
    await route.fulfill({ response, json: prefs })
  })
  await signIn(page, 'manager')
  await newEstimate(page)
  const editor = dialog(page, 'New Estimate')
  await editor.getByLabel('Name', { exact: true }).fill('Rosa Diaz')
  await choose(editor.getByLabel('Size for pricing'), 1)
  await addService(page, /^Essential Detail/)
  // A custom item would need a price typed in, so without the right to see prices only catalog
  // services can be added.
  await expect(editor.getByRole('button', { name: 'Custom item' })).toHaveCount(0)
  await expect(editor.getByLabel('Price')).toHaveCount(0)
  await editor.getByRole('button', { name: 'Save draft' }).click()
  const view = dialog(page, /^Estimate EST-/)
  await expect(view).toContainText('Essential Detail')
  // The line above has waited for the service to show, so the missing dollar sign is not just that
  // of an empty view.
  await expect(view).not.toContainText('$')
})

test('open screens and typed text stay while everything is read again', async ({ page, local }) => {
  // Started before signing in, so that the moment the console subscribes is not missed. It is
  // awaited further down, just before the payment that has to be heard.
  const paymentFeed = listening(page, 'tovrena-payment-events')
  await signIn(page, 'owner')
  await openProposals(page)
  await openEstimate(page, 'Imani Brooks')
  const view = dialog(page, /^Estimate EST-/)
  await expect(view.getByText('“We sold the car.”')).toBeVisible()
  await view.getByRole('button', { name: 'Edit' }).click()
  const editor = dialog(page, /^Edit EST-/)
  await editor.getByLabel('Estimate name').fill('For the next car')
  // Waits out the requests of opening the editor, so that the proposals answer caught below comes
  // from the reload after the payment.
  await page.waitForLoadState('networkidle')

  await paymentFeed
  // When the job of a payment cannot be read alone, the console reads the whole working set.
  const proposals = page.waitForResponse(/rest\/v1\/proposals/)
  // Fails the single read of the job, which forces the full reload described above. The wait for
  // its answer was set up beforehand, since the answer could otherwise slip by.
  await local('switches', { 'rest:jobs': '500' })
  await local('pay', { token: TOKEN.invoicePastDue, step: 'pay' })
  await proposals
  // By now the estimates have been read again underneath the open editor, and the unsaved name
  // must not have been replaced by the stored one.
  await expect(editor.getByLabel('Estimate name')).toHaveValue('For the next car')
  await editor.getByRole('button', { name: 'Save' }).click()
  await expect(view.getByRole('heading', { name: 'For the next car' })).toBeVisible()
  // Saving a new name does not reopen the estimate: it stays declined.
  await expect(view.getByText('Declined', { exact: true })).toBeVisible()
})
