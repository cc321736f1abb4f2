/*
 * Sends bookings, payments, comments and messages through the local fixture, acts on them in one
 * or two signed-in consoles, and then checks both the screen and the rows in the database. Much of
 * it concerns conversions that are repeated, run twice at once or lose their answers: they must
 * still end in one job, with the deposit recorded once. Where a test depends on live news it
 * starts listening before sign-in, and failures are set with switches or by routing requests.
 * Names and days differ between the bookings, since the checks find jobs by them.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { GIFT_CODE, JOB, TOKEN } from '../backend/seed/ids.ts'
import { SIGNATURE } from '../backend/seed/photo.ts'
import { request } from './booking-request.ts'
import { expect, listening, type Page, signIn, test } from './fixtures.ts'
import { PHONE } from './team.ts'

/** What customers do online arrives in the open console: requests that become jobs, comments, payments. */

const card = (page: Page, name: string) => page.getByRole('article', { name: `Request from ${name}` })
/**
 * Clicks and returns without waiting for the result. The button must still be called Convert to
 * Job; after a conversion that broke off halfway it has another name.
 */
const convert = (page: Page, name: string) => card(page, name).getByRole('button', { name: 'Convert to Job' }).click()

interface JobRow {
  customers: { full_name: string } | null
  payments: { payment_method: string; amount: number }[]
  job_items: { name: string }[]
}

/** The jobs of the customer with this name, as the database holds them. */
async function jobsOf(owner: SupabaseClient, name: string): Promise<JobRow[]> {
  const columns = 'id,customers(full_name),payments(payment_method,amount),job_items(name)'
  const { data, error } = await owner.from('jobs').select(columns)
  if (error) throw error
  // The name is compared here and not in the query, so jobs without a customer come back as well
  // and drop out at this point. Customers who share a name would be counted together, hence a name
  // of its own for each booking that is checked this way.
  return (data as unknown as JobRow[]).filter(({ customers }) => customers?.full_name === name)
}

/**
 * Changing the hash opens the job without loading the page again, so state and live connections
 * stay. The returned locator fits any dialog and waits for nothing; the checks made on it do the
 * waiting.
 */
async function openJob(page: Page, id: string) {
  await page.evaluate((job) => {
    location.hash = `#job=${job}`
  }, id)
  return page.getByRole('dialog')
}

test('a request arrives live and becomes a job with all that was booked, while a second console looks on', async ({
  page,
  otherDevice,
  local,
  owner,
}) => {
  const second = await otherDevice()
  // The listeners are created before either console signs in and awaited afterwards. A booking
  // sent before a console hears the feed would not prove that it arrives live.
  const feeds = [page, second].map((page) => listening(page, 'bookings'))
  await Promise.all([signIn(page, 'owner'), signIn(second, 'manager')])
  await Promise.all(feeds)
  await expect(card(second, 'Angela Pruitt')).toBeVisible()
  await expect(card(page, 'Angela Pruitt')).toBeVisible()

  const name = 'Paula Whitfield'
  const booked = request(name, {
    addons: [{ id: null, name: 'Pet hair removal', price: 40 }],
    addons_total: 40,
    answers: [{ q: 'Is there a water tap outside?', a: 'Behind the garage' }],
    deposit: 80,
    giftCode: GIFT_CODE.partial,
  })
  const { bookingId } = (await local('booking', booked)) as { bookingId: string }
  await expect(page.getByText(`New booking request from ${name}!`)).toBeVisible()
  await card(page, name).getByRole('button', { name }).click()
  await expect(card(page, name)).toContainText('Behind the garage')
  await expect(card(page, name)).toContainText('gift card')
  await expect(card(second, name)).toBeVisible()

  // What happens to it is not heard of there in time.
  await second.route(/\/bookings\?.*id=in/, (route) => route.abort())
  // The second console now fails to fetch bookings by their ids, so it keeps showing a request
  // that has already become a job. The conversion tried there further down depends on that.
  await convert(page, name)
  await expect(page.getByText(/Job #\d+ created from booking\./)).toBeVisible()
  await expect(card(page, name)).toHaveCount(0)

  // A job takes over the id of its booking, so the booking's id opens it.
  const job = await openJob(page, bookingId)
  for (const text of ['9 Willow Way', '2019 Subaru Outback', 'Pet hair removal', 'Gift card']) {
    await expect(job.getByText(text).first()).toBeVisible()
  }
  await expect(job.getByLabel('Internal notes')).toHaveValue(/Behind the garage/)
  await job.getByRole('button', { name }).click()
  await expect(page.getByRole('dialog', { name })).toContainText('2019 Subaru Outback')
  const [made] = await jobsOf(owner, name)
  // The deposit was booked together with a gift card, so it may be spread over several payments.
  // Their sum has to be the 80 that was booked, however it is divided.
  expect(made?.payments.reduce((sum, payment) => sum + payment.amount, 0)).toBe(80)

  // A console with stale data must be told of the existing job and make no second one, and its
  // card has to go as well.
  await convert(second, name)
  await expect(second.getByText(/^This booking is already job #\d+\.$/)).toBeVisible()
  await expect(card(second, name)).toHaveCount(0)
})

test('who books with the mail address of the family is known, and reached about the job', async ({ page, local }) => {
  await signIn(page, 'owner')
  const [name, phone] = ['Ray Delgado', '(732) 555-0179']
  // The name and the phone are new, so the mail address is what leads to Grace Delgado.
  const booked = request(name, { phone, email: 'Delgado.Family@example.com', service_date: '2031-05-14' })
  const { bookingId } = (await local('booking', booked)) as { bookingId: string }
  await expect(card(page, name)).toBeVisible()
  // This number has so far been given in the request alone. The conversation must carry the
  // customer's name even before the conversion stores the number.
  await local('sms/inbound', { businessId: 'demo', from: phone, body: 'Can you do the boat, too?' })
  await page.getByRole('button', { name: 'Message Center' }).filter({ visible: true }).first().click()
  const center = page.getByRole('dialog', { name: 'Message Center' })
  const conversation = center.getByRole('button', { name: /Can you do the boat/ })
  await expect(conversation).toContainText('Grace Delgado')
  await expect(conversation).not.toContainText('Unknown')
  await conversation.click()
  await expect(center).toContainText('Convert the request to reply from here.')
  await page.keyboard.press('Escape')

  await convert(page, name)
  await expect(page.getByText(/Job #\d+ created from booking\./)).toBeVisible()
  const customer = (await openJob(page, bookingId)).getByRole('region', { name: 'Customer', exact: true })
  // The job belongs to the known customer, but whoever booked must stay visible with their own
  // number, since that is the person to reach.
  for (const text of ['Grace Delgado', name, phone]) await expect(customer).toContainText(text)
  await customer.getByRole('button', { name: 'Grace Delgado' }).click()
  const profile = page.getByRole('dialog', { name: 'Grace Delgado' })
  await expect(profile.getByRole('region', { name: 'Contacts' })).toContainText(name)
  await profile.getByRole('button', { name: 'Edit customer' }).click()
  const form = page.getByRole('dialog', { name: 'Edit customer' })
  await expect(form.getByRole('group', { name }).getByLabel('Phone')).toHaveValue(phone)
})

test('a second Enter after a conversion makes no job of the next request', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  const [first, next] = ['Ada Quist', 'Bert Olsen']
  const day = { service_date: '2031-05-09' }
  // Both requests are for the same day, at 10:00 AM and 1:00 PM, and wait side by side. That gives
  // a stray key press a neighbour to hit.
  await local('booking', request(next, day))
  await local('booking', request(first, { ...day, service_time: '1:00 PM' }))
  await expect(card(page, next)).toBeVisible()
  await local('switches', { 'rpc:booking_link_job': 'lost' })
  await card(page, first).getByRole('button', { name: 'Convert to Job' }).focus()
  await page.keyboard.press('Enter')
  await expect(card(page, first)).toHaveCount(0)
  // Focus has to leave the vanished card for the heading. If it moved to the next card's button,
  // the second Enter would convert Bert Olsen's request.
  await expect(page.getByRole('heading', { name: 'New Booking Requests' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.getByText(/Job #\d+ created from booking\./)).toBeVisible()
  await expect(page.getByText(/discounts were not added/)).toHaveCount(0)
  expect(await jobsOf(owner, first)).toHaveLength(1)
  expect(await jobsOf(owner, next)).toEqual([])
  // The row check above could run too early to notice a conversion just begun; a button that is
  // not busy shows that none is under way.
  await expect(card(page, next).getByRole('button', { name: 'Convert to Job' })).not.toHaveAttribute('aria-busy')
  const { data } = await owner.from('customers').select('last_name').eq('full_name', first).single().throwOnError()
  expect(data.last_name).toBe('Quist')
})

test('a request whose day has passed becomes a job on another one', async ({ page, local, owner }) => {
  const name = 'Milo Varga'
  await local('booking', request(name, { service_time: '3:00 PM' }))
  // The stored booking keeps its day in 2031. Just the answer that the console reads is rewritten
  // to a past day, and the route must be in place before sign-in, when the list is first read.
  await page.route(/\/rest\/v1\/bookings\?select/, async (route) => {
    const response = await route.fetch()
    const rows = ((await response.json()) as { full_name: string }[]).map((row) =>
      row.full_name === name ? { ...row, service_date: '2026-01-01' } : row,
    )
    await route.fulfill({ response, json: rows })
  })
  await signIn(page, 'owner')
  await expect(card(page, name)).toContainText('Day has passed')
  await convert(page, name)
  const sheet = page.getByRole('dialog', { name: 'Choose a new day' })
  // Pressed without a date on purpose: the sheet must stay open and ask for one.
  await sheet.getByRole('button', { name: 'Convert to Job' }).click()
  await expect(sheet.getByText('Pick a date.')).toBeVisible()
  await sheet.getByLabel('Date').fill('2031-06-03')
  await sheet.getByRole('button', { name: 'Convert to Job' }).click()
  await expect(page.getByText(/Job #\d+ created from booking\./)).toBeVisible()
  // The query goes by day alone, so another job on 2031-06-03 would break the comparison. The time
  // must come over from the request, although the day was replaced.
  const { data } = await owner.from('jobs').select('service_time').eq('service_date', '2031-06-03').throwOnError()
  expect(data).toEqual([{ service_time: '3:00 PM' }])
})

test('two consoles that convert a request at once make one job', async ({ page, otherDevice, local, owner }) => {
  const second = await otherDevice()
  await Promise.all([signIn(page, 'owner'), signIn(second, 'manager')])
  const name = 'Ruben Castellan'
  await local('booking', request(name, { email: null, deposit: 50 }))
  // Each console takes the request away as soon as it hears that the other one has it.
  await Promise.all([page, second].map((each) => expect(card(each, name)).toBeVisible()))
  // Neither click waits for the other, so both conversions can be under way at the same moment.
  // Which console wins is left open; both cards must go.
  await Promise.all([convert(page, name), convert(second, name)])
  await expect(card(page, name)).toHaveCount(0)
  await expect(card(second, name)).toHaveCount(0)

  const jobs = await jobsOf(owner, name)
  expect(jobs).toHaveLength(1)
  // One job is not enough: if both consoles had recorded the deposit, there would be two payments
  // of 50 here.
  expect(jobs[0]?.payments).toEqual([{ payment_method: 'Square', amount: 50 }])
  expect(jobs[0]?.job_items).toHaveLength(1)
})

test('a conversion that breaks off is finished with the same job', async ({ page, local, owner }) => {
  await signIn(page, 'owner')
  const name = 'Denise Okafor'
  await local('booking', request(name, { deposit: 50, service_time: '1:00 PM' }))
  // The two rounds break at different depths. In the first the job itself is refused and nothing
  // is converted; in the second the job exists but its deposit cannot be recorded. The button
  // keeps its first name after round one, which is why convert works in both.
  for (const [broken, told] of [
    ['rest:jobs', 'The booking was not converted.'],
    ['rpc:booking_deposit_record', 'the booking is not finished'],
  ] as const) {
    await expect(card(page, name)).toBeVisible()
    await local('switches', { [broken]: '403!' })
    await convert(page, name)
    await expect(page.getByText(told)).toBeVisible()
    // Lifted before the next round, so that one step fails at a time.
    await local('switches', undefined, 'DELETE')
  }
  // Once a job exists, dismissing the request is no longer offered.
  await expect(card(page, name).getByRole('button', { name: 'Dismiss' })).toHaveCount(0)
  // After a reload the page has no memory of the attempt, so the offer to finish must come from
  // what the server holds.
  await page.reload()
  await card(page, name).getByRole('button', { name: 'Finish converting' }).click()
  await expect(card(page, name)).toHaveCount(0)

  const jobs = await jobsOf(owner, name)
  expect(jobs).toHaveLength(1)
  expect(jobs[0]?.payments).toEqual([{ payment_method: 'Square', amount: 50 }])
})

test('a conversion that hears no first answer to any of its steps makes one job, and tells of it once', async ({
  page,
  local,
  owner,
}) => {
  await signIn(page, 'owner')
  const name = 'Hedda Norling'
  const paid = { deposit: 130, giftCode: GIFT_CODE.unused, service_date: '2031-05-12' }
  const { bookingId } = (await local('booking', request(name, paid))) as { bookingId: string }
  // The button's name changes once the job exists, and the retries below have to find it under
  // either name.
  const button = card(page, name).getByRole('button', { name: /^(Convert to Job|Finish converting)$/ })
  await expect(button).toBeVisible()
  const lost = new Set<string>()
  await page.route(/\/(rest|functions)\/v1\//, async (route) => {
    const asked = route.request()
    // A step is told apart by method and address, and for PATCH by its body too, because several
    // different changes can go to the same row. An exact repeat gives the same text and is
    // recognised as one.
    const step = `${asked.method()} ${asked.url()} ${asked.method() === 'PATCH' ? asked.postData() : ''}`
    // Reads pass, as do calls named get_ or changed_, and so does a step whose first answer has
    // already been lost.
    if (asked.method() === 'GET' || /rpc\/(get_|changed_)/.test(step) || lost.has(step)) return route.continue()
    lost.add(step)
    // The request does reach the server and takes effect there; the page just sees a broken
    // connection. So each repeat meets work that is already done, which is harder than a request
    // that never arrived.
    await route.fetch()
    return route.abort('connectionreset')
  })
  // Each try presses the button if it is there and gives the card 1.5 seconds to go. isVisible
  // answers at once, so a try without a button goes straight on to the check.
  await expect(async () => {
    if (await button.isVisible()) await button.click({ timeout: 1_000 })
    await expect(card(page, name)).toHaveCount(0, { timeout: 1_500 })
  }).toPass()
  await page.unrouteAll({ behavior: 'ignoreErrors' })
  // At least eight different steps must have lost their answer. Without this the test would also
  // pass if the route matched nothing.
  expect(lost.size).toBeGreaterThan(7)

  const [job, ...others] = await jobsOf(owner, name)
  expect(others).toEqual([])
  // sort without a comparison orders numbers as text, so 100 comes before 30. Together they make
  // the deposit of 130.
  expect(job?.payments.map(({ amount }) => amount).sort()).toEqual([100, 30])
  expect(job?.job_items).toHaveLength(1)
  const { data } = await owner.from('activity_log').select('message').eq('entity_id', bookingId).order('created_at')
  // The whole list is compared, so a line logged twice by a repeated step would fail here.
  expect(data).toEqual([
    { message: expect.stringContaining('— Job created from online booking') },
    { message: expect.stringContaining(`— Original booking preserved — ${name}`) },
  ])
})

test('a request is dismissed only when the server took it', async ({ page, local }) => {
  await signIn(page, 'owner')
  const curtis = card(page, 'Curtis Wyman')
  const dismiss = async () => {
    await curtis.getByRole('button', { name: 'Dismiss' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Dismiss' }).click()
  }
  await expect(curtis).toBeVisible()
  await local('switches', { 'fn:dismiss-booking': '403!' })
  await dismiss()
  await expect(page.getByText('The booking was not dismissed.')).toBeVisible()
  await local('switches', undefined, 'DELETE')
  await expect(curtis).toBeVisible()
  await dismiss()
  await expect(page.getByText('Booking dismissed.')).toBeVisible()
  await page.reload()
  // Waiting for another heading shows that the console has drawn its lists after the reload. On a
  // page that is still empty, the missing card would prove nothing.
  await expect(page.getByRole('heading', { name: 'New Customer Comments' })).toBeVisible()
  await expect(curtis).toHaveCount(0)
})

test('a request gives its deposit back when it is dismissed, and stays when that fails', async ({
  page,
  otherDevice,
  local,
  owner,
}) => {
  const second = await otherDevice()
  await Promise.all([signIn(page, 'owner'), signIn(second, 'manager')])
  const name = 'Marta Lindqvist'
  const balance = async () =>
    (await owner.from('gift_cards').select('balance').eq('code', GIFT_CODE.partial).single()).data?.balance as number
  const before = await balance()
  // The deposit is 45 more than the gift card holds. With a balance of 60 it would be 105, of
  // which 60 comes from the gift card and 45 from the payment card, leaving the gift card at 0.
  await local('booking', request(name, { deposit: before + 45, giftCode: GIFT_CODE.partial, service_time: '3:00 PM' }))
  // Opens the question and checks its amounts, but hands back the confirming button unpressed. The
  // caller can so have the question open in two consoles before either is answered.
  const dismiss = async (console: Page) => {
    await card(console, name).getByRole('button', { name: 'Dismiss' }).click()
    const question = console.getByRole('alertdialog')
    await expect(question).toContainText(`$45.00 to the card and $${before.toFixed(2)} to the gift card.`)
    return question.getByRole('button', { name: 'Dismiss' })
  }
  await expect(card(second, name)).toBeVisible()
  await local('switches', { refund: 'fail' })
  await (await dismiss(page)).click()
  await expect(page.getByText('The card processor refused the refund.')).toBeVisible()
  // When the card refund is refused, the gift card must not be refilled either, or a later
  // dismissal would pay that part twice.
  expect(await balance()).toBe(0)

  // Two consoles at once, and neither hears the answer.
  await local('switches', { 'fn:dismiss-booking': 'lost!' })
  const buttons = [await dismiss(page), await dismiss(second)]
  await Promise.all(buttons.map((button) => button.click()))
  for (const console of [page, second]) await expect(console.getByText('Booking dismissed.')).toBeVisible()
  // Back to the starting balance exactly. Had both dismissals paid, it would be above it.
  expect(await balance()).toBe(before)
  await expect(card(page, name)).toHaveCount(0)
})

test('a request says what tax its job adds, also to the customer', async ({ page, local, owner }) => {
  // throwOnError turns a refused update into a failure here, instead of an error in the result
  // that nobody reads.
  const settings = (tax_prefs: object | null) =>
    owner.from('business_settings').update({ tax_prefs }).eq('business_id', 'demo').throwOnError()
  await settings({ enabled: true, rate: 10 })
  // Emptied before the booking, so that the first mail found afterwards is the one about this
  // request.
  await local('outbox', undefined, 'DELETE')
  const name = 'Ines Calloway'
  const { bookingId } = (await local('booking', request(name, { subtotal: 64.99, service_date: '2031-05-08' }))) as {
    bookingId: string
  }
  const told = '$64.99 plus 10% tax'
  const [mail] = (await local('outbox?kind=email', undefined, 'GET')) as { body: string }[]
  expect(mail?.body).toContain(told)
  await signIn(page, 'owner')
  await card(page, name).getByRole('button', { name }).click()
  await expect(card(page, name)).toContainText(told)
  await convert(page, name)
  await expect(page.getByText(/Job #\d+ created from booking\./)).toBeVisible()
  const { data: job } = await owner.from('jobs').select('total').eq('id', bookingId).single().throwOnError()
  // 64.99 plus 10% is 71.489, rounded to 71.49.
  expect(job.total).toBe(71.49)
  await settings(null)
})

test('a Manager without prices hears of payments, not of amounts', async ({ page, local, owner }) => {
  const rights = (role_prefs: object | null) =>
    owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()
  await rights({ Manager: { misc: { pricing: false } } })
  const feed = listening(page, 'tovrena-payment-events')
  await signIn(page, 'manager')
  await feed
  await local('pay', { token: TOKEN.invoicePastDue, step: 'pay', amount: 10 })
  // The amount is masked, while the kind of card and its last digits stay readable.
  await expect(page.getByText('💳 Payment received — •••• · VISA ****1111')).toBeVisible()
  await rights(null)
})

test('comments wait until their job is opened, and payments reach the open job', async ({ page, local }) => {
  const token = TOKEN.invoiceOpened
  await signIn(page, 'owner')
  const alert = page.getByRole('button', { name: / commented/ })
  await expect(alert).toContainText('purchase order BAY-2291')
  await local('pay', { token, step: 'sign', signature: SIGNATURE })
  await local('pay', { token, step: 'comment', body: 'Which day do you come?' })
  // One comment was waiting already, so the new one makes two, and the line now shows the newer
  // text.
  await expect(alert).toContainText('commented (2)')
  await expect(alert).toContainText('Which day do you come?')

  await alert.click()
  const job = page.getByRole('dialog')
  const thread = job.getByRole('region', { name: 'Comments' })
  await expect(thread.getByRole('listitem')).toHaveCount(2)
  await expect(job.getByText('Signed on the payment page')).toBeVisible()
  // Opening the job counts as reading its comments, so the heading goes with its last entry.
  await expect(page.getByRole('heading', { name: 'New Customer Comments' })).toHaveCount(0)
  // Sent while the job is open: it has to show up in the thread without a reload.
  await local('pay', { token, step: 'comment', body: 'We found the mail.' })
  await expect(thread.getByText('We found the mail.')).toBeVisible()

  const payments = job.getByRole('region', { name: 'Payments' })
  await expect(payments).toContainText('No payments recorded yet.')
  await local('pay', { token, step: 'pay', amount: 25 })
  await expect(page.getByText('💳 Payment received — $25.00 · VISA ****1111')).toBeVisible()
  await expect(payments).toContainText('$25.00')

  await page.reload()
  // The request card shows that the console has loaded; after that, a missing alert means that the
  // comments stayed read, including the one that came in while the job was open.
  await expect(card(page, 'Angela Pruitt')).toBeVisible()
  await expect(alert).toHaveCount(0)
})

test('what waits is one line on other views until somebody unfolds it', async ({ page }) => {
  await signIn(page, 'owner')
  const sale = page.getByRole('button', { name: /^Gift card sold/ })
  await expect(sale).toBeVisible()
  await page.getByRole('button', { name: 'Payments', exact: true }).click()
  await expect(sale).toBeHidden()
  // The folded line is a single button whose name carries the counts, and pressing it brings the
  // entries back on this view too.
  await page.getByRole('button', { name: /^New Booking Requests 2 .*New Gift Card Sales 1/ }).click()
  await expect(sale).toBeVisible()
})

test('on a phone the note of a new request hides no button and no amount', async ({ page, local }) => {
  const hears = listening(page, 'bookings')
  // Set before sign-in, so that the console is laid out for the small screen from the start.
  await page.setViewportSize(PHONE)
  await signIn(page, 'owner')
  await hears
  const note = page.locator('.toast:visible')
  // Gives the names of visible controls and amounts whose box overlaps the note, so a failure
  // tells what is covered. The comparisons are strict: a button that begins at 60 where the note
  // ends at 60 is not covered. The search takes in the whole document, so a button inside the note
  // itself would be listed too.
  const below = () =>
    note.evaluate((element) => {
      const covers = element.getBoundingClientRect()
      return [...document.querySelectorAll('button, a, input, .money')]
        .filter((other) => other.checkVisibility())
        .filter((other) => {
          const { top, bottom, left, right } = other.getBoundingClientRect()
          return top < covers.bottom && bottom > covers.top && left < covers.right && right > covers.left
        })
        .map(({ textContent, ariaLabel }) => ariaLabel ?? textContent)
    })
  await local('booking', request('Ada Park', { service_date: '2031-06-03' }))
  await expect(note).toHaveText('New booking request from Ada Park!')
  expect(await below()).toEqual([])

  await openJob(page, JOB.todayInProgress)
  await page.getByRole('button', { name: 'Collect Payment' }).click()
  await expect(page.getByRole('dialog', { name: 'Collect Payment' })).toBeVisible()
  // The same check with a dialog open, where other controls sit on the screen and the note must
  // find room among them.
  await local('booking', request('Bo Park', { service_date: '2031-06-04' }))
  await expect(note).toHaveText('New booking request from Bo Park!')
  expect(await below()).toEqual([])
})
