/*
 * Checks how an Owner connects outside accounts for cards, texts and mail, and how the sign-ins of
 * a team are managed across businesses. Requests go through a `TestDesk` as a certain person, and
 * each names its business in the body, so the right to act is tested apart from who is signed in.
 * The tests before the last share one desk and build on what they leave behind, often with a
 * second call that repeats or undoes the first. Only the last one opens a new desk for each case.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { EMPLOYEE, USER } from '../seed/ids.ts'
import { setPasswordByLink } from '../server/password-links.ts'
import { passwordMatches } from '../server/passwords.ts'
import { TestDesk } from './lib/test-desk.ts'
import emailDomain from './manage-email-domain.ts'
import employeeAuth from './manage-employee-auth.ts'
import square from './manage-square.ts'
import twilio from './manage-twilio.ts'

let desk: TestDesk
beforeAll(async () => {
  desk = await TestDesk.open('empty')
})
afterAll(() => desk.close())

const at =
  (businessId: string) =>
  (action: string, more: object = {}) => ({ action, businessId, ...more })
/**
 * Fixes the business, so that a test only names the action and what it adds to it.
 */
const harbor = at('harbor')
const demo = at('demo')

it.each([
  ['manage-square', square],
  ['manage-twilio', twilio],
  ['manage-email-domain', emailDomain],
])('%s is for the Owner of that business alone', async (_name, run) => {
  expect(await desk.ask(run, 'manager', demo('status'))).toBe('403 You may not do this.')
  // This person is an Owner too, but of another business, so the role alone must not be enough.
  expect(await desk.ask(run, 'harborOwner', demo('status'))).toBe('403 You may not do this.')
  expect(await desk.ask(run, 'anon', demo('status'))).toBe('403 You may not do this.')
  // Every plain object inherits `constructor`, so looking the action up by name without care would
  // find a function instead of refusing.
  expect(await desk.ask(run, 'owner', demo('constructor'))).toBe('400 There is no such action.')
})

it('connects a card processor account, asking for a location where there are several', async () => {
  const connect = (accessToken: string, more = {}) =>
    desk.ask(square, 'harborOwner', harbor('connect', { appId: 'app', accessToken, environment: 'sandbox', ...more }))
  expect(await connect('bad')).toMatch(/^400 /)
  // With several locations the first answer only lists them. The status that follows shows that
  // nothing is connected until one is chosen.
  expect(await connect('two-locations')).toMatchObject({ needsLocation: true, locations: [{}, {}] })
  expect(await desk.ask(square, 'harborOwner', harbor('status'))).toMatchObject({ connected: false })
  const answer = await connect('two-locations', { locationId: 'L-SECOND' })
  // The hint is made of the last four characters of the token: "two-locations" ends in "ions". The
  // token as a whole must not appear anywhere in the answer.
  expect(answer).toMatchObject({ connected: true, locationName: 'Second location', tokenHint: '…ions' })
  expect(JSON.stringify(answer)).not.toContain('two-locations')
  expect(await desk.ask(square, 'harborOwner', harbor('disconnect'))).toMatchObject({
    connected: false,
    locationId: '',
  })
})

it('keeps texting off after connecting, and never answers the token', async () => {
  const account = { accountSid: 'AC1', authToken: 'very-secret', phone: '(619) 555-0180' }
  const answer = await desk.ask(twilio, 'harborOwner', harbor('connect', account))
  // The number comes back in international form: (619) 555-0180 becomes +16195550180. Connecting
  // leaves the main switch off, although some of the single toggles are already on.
  expect(answer).toMatchObject({
    connected: true,
    phone: '+16195550180',
    enabled: false,
    toggles: { payment_receipt: false, reminder_24h: true },
  })
  expect(JSON.stringify(answer)).not.toContain('secret')
  expect(await desk.ask(twilio, 'harborOwner', harbor('set_enabled', { enabled: true }))).toMatchObject({
    enabled: true,
  })
  expect(await desk.ask(twilio, 'harborOwner', harbor('disconnect'))).toMatchObject({ connected: false, phone: '' })
  // Without an account there is nothing to send with, so texting can't be switched on again after
  // disconnecting.
  expect(await desk.ask(twilio, 'harborOwner', harbor('set_enabled', { enabled: true }))).toMatch(/^400 /)
})

it('moves the sender from the default to an own domain or an own account', async () => {
  const ask = (action: string, more = {}) => desk.ask(emailDomain, 'harborOwner', harbor(action, more))
  // The domain is kept in lower case, and the sender's address is built from it and `fromLocal`.
  expect(await ask('add', { domain: 'Harbor.example.com', fromLocal: 'hello' })).toMatchObject({
    domain: 'harbor.example.com',
    fromEmail: 'hello@harbor.example.com',
    status: 'pending',
  })
  // The first check finds the domain still pending and only the second one verifies it, so a
  // single check isn't taken as final.
  expect(await ask('verify')).toMatchObject({ status: 'pending' })
  expect(await ask('verify')).toMatchObject({ status: 'verified' })
  // Adding another domain replaces the first without removing it, and without `fromLocal` the
  // sender is "bookings".
  expect(await ask('add', { domain: 'bad.example.com' })).toMatchObject({ fromEmail: 'bookings@bad.example.com' })
  expect(await ask('verify')).toMatchObject({ status: 'failed', records: [{ status: 'failed' }, {}, {}] })
  // A failure isn't final either: the next checks go through pending to verified.
  expect(await ask('verify')).toMatchObject({ status: 'pending' })
  expect(await ask('verify')).toMatchObject({ status: 'verified' })
  expect(await ask('remove')).toMatchObject({ mode: 'platform', domain: null, status: 'not_started', fromEmail: null })

  const key = { apiKey: 're_1234secret', fromEmail: 'hello@example.com' }
  // The switch holds for one sending only. The second attempt below works without setting it back.
  desk.switches.set({ email: 'error200' })
  expect(await ask('connect_own_key', key)).toMatch(/^502 /)
  // A key that failed its trial isn't kept, and the sender is still the default.
  expect(await ask('status')).toMatchObject({ mode: 'platform' })
  const answer = await ask('connect_own_key', key)
  expect(answer).toMatchObject({ mode: 'own_key', status: 'verified', keyHint: '…cret' })
  expect(JSON.stringify(answer)).not.toContain('re_1234')
  // Its first answer may have been lost.
  expect(await ask('connect_own_key', key)).toEqual(answer)
  // Connecting the same key twice gives the same answer and sends the trial mail only once.
  expect(await desk.rows(`select from app.outbox where subject = 'Your Resend account works'`)).toHaveLength(1)
  expect(await ask('disconnect_own_key')).not.toHaveProperty('keyHint')
})

it('sets passwords of own people, but not of people who also work elsewhere', async () => {
  const set = (email: string, password = 'new-password') =>
    desk.ask(employeeAuth, 'owner', demo('set_password', { email, password }))
  // A password set here would also open the other business, so this Owner may not choose it.
  expect(await set('both@example.com')).toBe(
    '400 This person also works for another business. Send them a password reset instead.',
  )
  // Former employees and people of another business get the same 404 as somebody who doesn't
  // exist.
  expect(await set('former@example.com')).toMatch(/^404 /)
  expect(await set('harbor.owner@example.com')).toMatch(/^404 /)
  expect(await set('tech@example.com', 'short')).toMatch(/^400 /)
  expect(await desk.ask(employeeAuth, 'manager', demo('invite', { email: 'tech@example.com' }))).toMatch(/^403 /)
  // The address is found whatever its capitals. The stored hash is checked afterwards, since the
  // answer alone doesn't show that the password was changed.
  expect(await set('Tech@example.com')).toEqual({ ok: true })
  const [account] = await desk.rows<{ password_hash: string }>(
    `select * from auth.users where email = 'tech@example.com'`,
  )
  expect(await passwordMatches('new-password', account?.password_hash)).toBe(true)
})

it('moves the sign-in along with a changed address, unless the account is not this business’s alone', async () => {
  const change = (who: 'owner' | 'manager', employeeId: string, email: string) =>
    desk.ask(employeeAuth, who, demo('change_email', { employeeId, email }))
  const account = async (id: string) => (await desk.rows('select email from auth.users where id = $1', [id]))[0]
  const sessions = () => desk.rows('select * from auth.sessions where user_id = $1', [USER.tech2])
  // Gives this person a session, so that it can be seen to survive refused changes and to end with
  // the accepted one.
  await desk.rows(`insert into auth.sessions (user_id, token_hash) values ($1, 'x')`, [USER.tech2])

  expect(await change('manager', EMPLOYEE.tech2, 'theo@example.com')).toMatch(/^403 /)
  expect(await change('owner', EMPLOYEE.harborOwner, 'theo@example.com')).toMatch(/^404 /)
  // The address is taken by a colleague, and the capital M doesn't make it a different one.
  expect(await change('owner', EMPLOYEE.tech2, 'Manager@example.com')).toMatch(/^409 Somebody on your team/)
  expect(await sessions()).toHaveLength(1)
  // The second round repeats a change that is already done, as after a lost answer, and must
  // succeed just the same.
  for (let time = 0; time < 2; time++) {
    expect(await change('owner', EMPLOYEE.tech2, 'Theo@example.com')).toEqual({ ok: true, invited: false })
  }
  expect(await account(USER.tech2)).toEqual({ email: 'theo@example.com' })
  expect(await sessions()).toEqual([])

  desk.switches.set({ email: 'fail' })
  // The mail fails once, and the same request works when it is sent again. The person is invited
  // at the new address, while the existing account keeps the old one because it also serves
  // another business.
  expect(await change('owner', EMPLOYEE.both, 'bea@example.com')).toMatch(/^502 /)
  expect(await change('owner', EMPLOYEE.both, 'bea@example.com')).toEqual({ ok: true, invited: true })
  expect(await account(USER.both)).toEqual({ email: 'both@example.com' })
  expect(await change('owner', EMPLOYEE.contractor, 'nobody@example.com')).toEqual({ ok: true, invited: true })
  expect(await account(USER.contractor)).toEqual({ email: 'contractor@example.com' })
})

it.each([
  ['tech', 'set_password', { email: 'tech@example.com', password: 'the-owner-knows' }],
  ['contractor', 'change_email', { employeeId: EMPLOYEE.contractor, email: 'cody@example.com' }],
] as const)('an Owner can’t follow %s to the next business by a %s', async (who, action, body) => {
  // Both cases change accounts that earlier tests have already altered, so each starts with a
  // database of its own.
  const desk = await TestDesk.open('empty')
  expect(await desk.ask(employeeAuth, 'owner', demo(action, body))).toMatchObject({ ok: true })
  // The address is read back because `change_email` may have moved the account to a new one.
  const [account] = await desk.rows<{ email: string }>('select email from auth.users where id = $1', [USER[who]])
  const { email } = account!
  // A second business now employs somebody with the same address. The first Owner, who chose the
  // password or the address, could otherwise sign in there as this person.
  await desk.rows(`insert into employees (business_id, email, role) values ('harbor', $1, 'Manager')`, [email])
  const person = (business: string | null) => ({ ...desk.staff.who(who, business), email })
  // Four views of the same question: how many businesses are listed, how many employee records can
  // be seen, and whether each of the two businesses lets this person in.
  const open = async () => [
    (await desk.staff.rows(person(null), 'select * from my_businesses()')).length,
    (await desk.staff.rows(person(null), 'select id from employees where lower(email) = $1', [email])).length,
    await desk.staff.value(person('demo'), 'select app.business()'),
    await desk.staff.value(person('harbor'), 'select app.business()'),
  ]
  // The second business stays shut although its employee record exists, and the next line shows
  // that it can't be chosen as the active one either.
  expect(await open()).toEqual([1, 1, 'demo', null])
  await expect(desk.staff.value(person(null), `select set_active_business('harbor')`)).rejects.toThrow('may not')

  const invite = (at: typeof demo, owner: 'owner' | 'harborOwner') =>
    desk.ask(employeeAuth, owner, at('invite', { email, ifNeeded: true }))
  // The first business is already open to this person, so no invitation is needed there. The
  // second one has to send one, although the account exists.
  expect(await invite(demo, 'owner')).toEqual({ ok: true, invited: false })
  expect(await invite(harbor, 'harborOwner')).toEqual({ ok: true, invited: true })
  // A changed address was told of before.
  const invitations = `select body from app.outbox where to_address = $1 and body like '%token=%'`
  const [mail] = await desk.rows<{ body: string }>(invitations, [email])
  // The link reaches only whoever reads that mailbox. Setting a password through it proves that
  // the address is the person's own, and that opens the second business.
  await setPasswordByLink(desk.staff.db, /token=(\S+)/.exec(mail!.body)![1]!, 'my-own-password')
  expect(await open()).toEqual([2, 2, 'demo', 'harbor'])
  // Once the address is proven, the same request finds nothing left to do.
  expect(await invite(harbor, 'harborOwner')).toEqual({ ok: true, invited: false })
  await desk.close()
})
