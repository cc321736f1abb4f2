/*
 * Talks to a running server as an app would, through the client library, and with plain fetch
 * where a certain token or page is wanted. One server serves all tests, so sessions, mails and the
 * count of reset requests carry over from test to test. For that reason the tests use different
 * accounts where a count or a changed password would get in the way. Mails are read from the
 * server's local outbox.
 */
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { PASSWORD } from '../seed/ids.ts'
import { type TestServer, testServer } from './test-server.ts'
import { PUBLIC_KEY, Tokens } from './tokens.ts'

let server: TestServer
beforeAll(async () => {
  server = await testServer('empty')
})
afterAll(() => server.close())
// A faked date would otherwise leak into the next test, whose tokens would be signed or judged
// months ahead.
afterEach(() => vi.useRealTimers())

describe('signing in', () => {
  it('takes the e-mail in any case and refuses everything else with one and the same sentence', async () => {
    const auth = server.client().auth
    const good = await auth.signInWithPassword({ email: 'Owner@Example.com', password: PASSWORD })
    expect(good.data.user?.email).toBe('owner@example.com')
    // The third address would match real accounts if it were used as a pattern, and it comes with
    // the right password, so it shows that addresses are compared literally.
    for (const [email, password] of [
      ['owner@example.com', 'wrong'],
      ['owner@example.com', ''],
      ['%@example.com', PASSWORD],
      ['unknown@example.com', PASSWORD],
    ] as const) {
      const { error } = await auth.signInWithPassword({ email, password })
      expect(error).toMatchObject({ status: 400, code: 'invalid_credentials', message: 'Invalid login credentials' })
    }
  })

  it('ends after an hour unless it is refreshed, and at once when the person signs out', async () => {
    const client = await server.signIn('owner', 'demo')
    const employees = () => client.from('employees').select('id')
    expect((await employees()).data?.length).toBeGreaterThan(0)

    const before = (await client.auth.getSession()).data.session!
    // Only Date is faked, so network and timers keep running. 3601 seconds is one more than an
    // access token lasts.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_601_000 })
    // Plain fetch sends the old token as it is, whereas the client library could renew an expired
    // session by itself first.
    const expired = await fetch(`${server.origin}/rest/v1/employees`, {
      headers: { authorization: `Bearer ${before.access_token}` },
    })
    expect(expired.status).toBe(401)
    const refreshed = await client.auth.refreshSession(before)
    expect(refreshed.data.session?.access_token).not.toBe(before.access_token)
    expect((await employees()).data?.length).toBeGreaterThan(0)

    await client.auth.signOut()
    expect((await client.auth.refreshSession(before)).error).toMatchObject({ status: 400 })
    // This token has most of its hour left. It is refused because its session is gone, not because
    // of its age.
    const user = await fetch(`${server.origin}/auth/v1/user`, {
      headers: { authorization: `Bearer ${refreshed.data.session!.access_token}` },
    })
    expect(user.status).toBe(401)
  })

  it('signing out everywhere and choosing a password end the tokens under way, for whatever they open', async () => {
    const before = await server.signIn('both', 'harbor')
    const other = await server.signIn('both', 'harbor')
    // Four doors that each check the token: tables, database functions, storage and server
    // functions. The expected lists below follow this order.
    const reads = async (client: typeof before) => [
      (await client.from('employees').select('id')).status,
      (await client.rpc('my_businesses')).status,
      (await client.storage.from('message-photos').createSignedUrl('harbor/sms/x.jpg', 60)).error?.message,
      (await client.functions.invoke('send-sms', { body: { action: 'test', businessId: 'harbor' } })).error?.context
        .status,
    ]
    // A missing object and a 403 are good signs here: the request got past the session check and
    // failed for a later reason.
    expect(await reads(before)).toEqual([200, 200, 'Object not found', 403])
    // Signed out from the other session, so the first one ends without having done anything
    // itself.
    await other.auth.signOut({ scope: 'global' })
    const ended = [401, 401, 'This session has ended. Please sign in again.', 401]
    expect(await reads(before)).toEqual(ended)

    const known = await server.signIn('both', 'harbor')
    await known.auth.resetPasswordForEmail('both@example.com')
    const [mail] = await (await fetch(`${server.origin}/local/v1/outbox?to=both@example.com`)).json()
    const token = /token=(\S+)/.exec(mail.body)![1]!
    // The password chosen is the same as before. The sessions end all the same, and the sign-in
    // helper still works afterwards.
    const body = new URLSearchParams({ token, password: PASSWORD })
    await fetch(`${server.origin}/reset-password/`, { method: 'POST', body })
    expect(await reads(known)).toEqual(ended)
    expect((await reads(await server.signIn('both', 'harbor')))[0]).toBe(200)
  })

  it('lasts for months on a device that uses it, and no longer', async () => {
    const { auth } = await server.signIn('tech2', 'demo')
    const first = (await auth.getSession()).data.session!
    // Each call starts from the date already faked, so the gaps add up to 89, 178 and 269 days.
    // Every successful refresh starts the count of 90 anew, and only the last gap exceeds it. The
    // same first session serves each time, as its refresh token doesn't change. The database's
    // now() has to follow the faked date for this.
    const refreshedAfter = async (days: number) => {
      vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + days * 86_400_000 })
      return (await auth.refreshSession(first)).error?.code
    }
    expect([await refreshedAfter(89), await refreshedAfter(89), await refreshedAfter(91)]).toEqual([
      undefined,
      undefined,
      'refresh_token_not_found',
    ])
  })

  it('is not possible with a token that this server did not make for it', async () => {
    const claims = { sub: '00000001-0000-4000-8000-000000000001', email: 'owner@example.com', role: 'authenticated' }
    // A token that claims to need no signature, with the payload of the public key and an empty
    // last part.
    const unsigned = `${Buffer.from('{"alg":"none"}').toString('base64url')}.${PUBLIC_KEY.split('.')[1]}.`
    // In turn: a proper token signed with another key, the unsigned one, a text without parts, and
    // three parts that hold no JSON.
    for (const token of [new Tokens('other key').sign('authenticated', claims, 60), unsigned, 'x', 'a.b.c']) {
      const answer = await fetch(`${server.origin}/rest/v1/employees`, {
        headers: { authorization: `Bearer ${token}` },
      })
      expect(answer.status).toBe(401)
    }
  })

  it('the public key has the form of a hosted one', () => {
    expect(PUBLIC_KEY).toHaveLength(208)
    expect(JSON.parse(atob(PUBLIC_KEY.split('.')[1]!))).toMatchObject({ role: 'anon' })
  })
})

describe('asking for a new password', () => {
  const ask = (email: string, redirectTo = `${server.origin}/reset-password/`) =>
    server.client().auth.resetPasswordForEmail(email, { redirectTo })
  const mails = async (to: string) =>
    (await fetch(`${server.origin}/local/v1/outbox?kind=email&to=${to}`)).json() as Promise<{ body: string }[]>

  it('says the same whether the account exists or not', async () => {
    expect((await ask('manager@example.com')).error).toBeNull()
    expect((await ask('unknown@example.com')).error).toBeNull()
    // The answers above are alike, so only the outbox shows the difference. The list must hold
    // exactly one mail, which means no other test here may ask for this account.
    expect(await mails('manager@example.com')).toEqual([
      expect.objectContaining({ body: expect.stringContaining(`${server.origin}/reset-password/`) }),
    ])
    expect(await mails('unknown@example.com')).toEqual([])
  })

  it('never leads to another host, and is held back after three mails', async () => {
    await ask('tech@example.com', 'https://elsewhere.example.net/reset-password/')
    expect((await mails('tech@example.com'))[0]?.body).not.toContain('elsewhere')
    await ask('tech@example.com')
    // The capital letter must not open a new count: this is the third request for the same
    // address, and the next is refused.
    await ask('Tech@example.com')
    expect((await ask('tech@example.com')).error).toMatchObject({ status: 429 })
  })

  it('sets the password by the mailed link, once, and ends the sessions', async () => {
    const client = server.client()
    // Signed in before the reset, to have a session that the new password must end.
    await client.auth.signInWithPassword({ email: 'contractor@example.com', password: PASSWORD })
    await ask('contractor@example.com')
    const link = /http\S+/.exec((await mails('contractor@example.com'))[0]!.body)![0]
    // Opening the page doesn't use up the link, since the same token still sets a password below.
    expect(await (await fetch(link)).text()).toContain('contractor@example.com')
    const token = new URL(link).searchParams.get('token')!
    const set = async (password: string) => {
      const body = new URLSearchParams({ token, password })
      return (await fetch(`${server.origin}/reset-password/`, { method: 'POST', body })).status
    }
    // A password that is refused leaves the link usable. The one that is accepted spends it, and
    // the third try gets 410.
    expect(await set('short')).toBe(400)
    expect(await set('my-own-password')).toBe(200)
    expect(await set('another-password')).toBe(410)
    expect((await client.auth.getUser()).error).not.toBeNull()
    const again = { email: 'contractor@example.com', password: 'my-own-password' }
    expect((await client.auth.signInWithPassword(again)).error).toBeNull()
  })
})
