/*
 * Signs in to one test server as several roles and asks it directly, without any page, what each
 * of them may read and write. The server, the clients in `people` and the database are shared by
 * all tests and set up once, so what a test writes stays for those after it. Most checks pair a
 * refusal with a similar call that succeeds, or with what the Owner sees, so that a call that
 * fails for another reason is noticed. Tests that change the rights of roles have to put `CUT`
 * back, since it is the state that the others begin with.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { CUSTOMER, GIFT_CARD, GIFT_CODE, INVOICE, JOB } from '../seed/ids.ts'
import { type Client, type TestServer, testServer } from './test-server.ts'

/** What each role reads and writes past the pages, with nothing but its own session. */

let server: TestServer
/**
 * Empty until `beforeAll` has run, so clients can be taken from it inside hooks and tests, but not
 * while the `describe` blocks are being collected.
 */
const people = {} as Record<'owner' | 'cut' | 'tech' | 'contractor' | 'harbor' | 'nobody', Client>

/** A Manager whom the Owner left only their own jobs. */
const CUT = { Manager: { misc: { assigned_only: true } } }

beforeAll(async () => {
  server = await testServer('demo')
  people.owner = await server.signIn('owner', 'demo')
  people.cut = await server.signIn('manager', 'demo')
  people.tech = await server.signIn('tech', 'demo')
  people.contractor = await server.signIn('contractor', 'demo')
  people.harbor = await server.signIn('harbor.owner', 'demo')
  // A client that never signs in, which stands for any visitor.
  people.nobody = server.client('demo')
  // Needs the Owner's session from above. Without this the Manager would not be held to their own
  // jobs, and the empty lists expected of `cut` would not be explained.
  await people.owner.from('business_settings').update({ role_prefs: CUT }).eq('business_id', 'demo')
})
afterAll(() => server.close())

type Role = keyof typeof people

/**
 * A refused read and an empty one both become an empty list here. The sorting makes the result
 * independent of the order in which rows arrive.
 */
const names = async (who: Role, table: string, column: string) => {
  const { data } = await people[who].from(table).select(column).returns<Record<string, string>[]>()
  return (data ?? []).map((row) => row[column]).sort()
}

/** The answer of a server function, or its refusal. */
const call = async (who: Role, name: string, body: object) => {
  // On a refusal the text is still in the unread response that the error carries as `context`.
  // Taking it out lets a test compare refusals and answers in the same way.
  const { data, error } = await people[who].functions.invoke(name, { body })
  return error ? ((await error.context.json()) as { error: string }).error : data
}

describe('people with jobs of their own', () => {
  const OWN = ['Birthday card', 'Duplicate card', 'Holiday card', 'Thank you card', 'Welcome card']
  it.each([
    ['owner', [...OWN, 'Spring raffle', 'eGift Card'].sort()],
    ['tech', []],
    ['cut', []],
    ['contractor', []],
    ['harbor', []],
    ['nobody', []],
  ] as const)('%s reads the gift cards %j', async (who, cards) => {
    // Both sides are sorted by character code, which puts capitals first: "eGift Card" therefore
    // comes after "Welcome card".
    expect(await names(who, 'gift_cards', 'name')).toEqual(cards)
  })

  it('spend the card of somebody else only with its code', async () => {
    const pay = { action: 'redeem_job', businessId: 'demo', jobNumber: await jobNumber(JOB.todayConfirmed), amount: 5 }
    // The technician reads nothing from the table `gift_cards`, yet this function gives the card
    // that belongs to the job's customer, with the last four characters of its code instead of the
    // whole. For the other job it gives none.
    const { data: known } = await people.tech.rpc('gift_cards_of_job', { p_job: JOB.todayConfirmed })
    expect(known).toMatchObject([{ id: GIFT_CARD.partial, ending: GIFT_CODE.partial.slice(-4), balance: 120 }])
    expect((await people.tech.rpc('gift_cards_of_job', { p_job: JOB.todayCompany })).data).toEqual([])
    const others = 'This card belongs to somebody else. Type its code.'
    // The Owner can read every card in the list above and is refused all the same: seeing a card's
    // id is not enough to spend it.
    for (const who of ['tech', 'owner'] as const) {
      expect(await call(who, 'gift-cards', { ...pay, giftCardId: GIFT_CARD.unused })).toBe(others)
    }
    // An id is enough for the card that the job itself offers; the next call pays with a code and
    // no id.
    expect(await call('tech', 'gift-cards', { ...pay, giftCardId: GIFT_CARD.partial })).toEqual({ applied: 5 })
    expect(await call('tech', 'gift-cards', { ...pay, code: GIFT_CODE.online })).toEqual({ applied: 5 })
    const change = { action: 'adjust', giftCardId: GIFT_CARD.online, amount: 500, reason: 'x' }
    expect(await call('cut', 'gift-cards', change)).toBe('Not found.')
  })

  it('name no stranger on a job, whose notes and gift cards would be theirs then', async () => {
    // Replaces the whole `role_prefs` value, so `CUT` has to be spread in where it should stay in
    // force. It throws on an error, because the test would otherwise go on with the old rights.
    const give = (role_prefs: object) =>
      people.owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo').throwOnError()
    // With the right to create jobs granted, the refusal below can only come from the customer
    // that is named.
    await give({ ...CUT, Technician: { jobs: { create: true } } })
    const known = await names('tech', 'customers', 'id')
    // Somebody whom the Owner sees and the technician does not.
    const customer_id = (await names('owner', 'customers', 'id')).find((id) => !known.includes(id))!
    const named = await people.tech.from('jobs').insert({ business_id: 'demo', customer_id })
    // Comes before the expectation, so that a failure there does not leave the extra right to
    // later tests.
    await give(CUT)
    expect(named.error?.message).toBe('Not found.')
  })

  it('write nothing to customers in the name of the business', async () => {
    const invoice = (texts: object) =>
      people.tech.from('invoices').insert({ id: crypto.randomUUID(), job_id: JOB.todayConfirmed, ...texts })
    expect((await invoice({ comment: 'Please pay at this other address.' })).error?.message).toBe(
      'You may not do this.',
    )
    expect((await invoice({ title: 'Pay here' })).error?.message).toBe('You may not do this.')
    // The same insert without texts passes, which shows that the title and the comment were what
    // got refused.
    expect((await invoice({})).error).toBeNull()

    const remind = (customerEmail: string, service: string) =>
      call('owner', 'send-email', { action: 'reminder_24h', businessId: 'demo', data: { customerEmail, service } })
    expect(await remind('stranger@example.com', 'Wash')).toBe('This email address does not belong to a customer.')
    expect(await remind('nora@example.com', 'Wash https://evil.example/pay or evil.example/pay now')).toEqual({
      sent: true,
    })
    const outbox = await fetch(`${server.origin}/local/v1/outbox?to=nora@example.com`)
    const mails = (await outbox.json()) as { subject: string }[]
    // Both the full link and the bare address are gone from the subject, while the words around
    // them stay.
    expect(mails.map(({ subject }) => subject)).toContain('Reminder: Wash or now')
  })

  it('sign inspections with their own name and time, in a form that every page can draw', async () => {
    const add = (content: object) =>
      people.tech
        .from('job_inspections')
        .insert({ job_id: JOB.todayConfirmed, phase: 'before', ...content })
        .select('completed_at,completed_by')
    for (const content of [
      { marks: [{ x: 0.5, y: 0.5, type: 'dent' }] },
      { marks: { id: 'x' } },
      { photos: [7] },
      { checklist: { paint: 'ok' } },
    ])
      expect((await add(content)).error?.message).toBe("This inspection can't be read.")
    const { data } = await add({ completed_by: 'Olivia Hart', completed_at: '2026-01-01T12:00:00Z' })
    expect(data).toMatchObject([{ completed_by: 'Tessa Ruiz' }])
    // The limit is a day and 100 seconds in milliseconds. It leaves room for a stored time some
    // hours back, but not for an old one taken over from the request.
    expect(Date.now() - Date.parse(data![0]!.completed_at!)).toBeLessThan(86_500_000)
  })

  it('add pictures alone, and for their own jobs', async () => {
    const bucket = people.tech.storage.from('job-photos')
    const photo = (type: string) => new Blob([new Uint8Array([255, 216, 255])], { type })
    const own = `${await jobNumber(JOB.todayConfirmed)}/before/1.jpg`
    // Path and bytes are the same as in the upload that succeeds at the end, so the declared type
    // alone makes the difference.
    expect((await bucket.upload(own, photo('text/html'))).error?.message).toMatch(/not supported/)
    expect((await bucket.upload('sign-in.html', photo('image/jpeg'))).error).not.toBeNull()
    // Tried before the technician's upload, so the refusal can't come from a file that is already
    // there.
    expect((await people.contractor.storage.from('job-photos').upload(own, photo('image/jpeg'))).error).not.toBeNull()
    expect((await bucket.upload(own, photo('image/jpeg'))).error).toBeNull()
    const remove = async (who: Role) => (await people[who].storage.from('job-photos').remove([own])).data?.length
    // The calls run one after the other, and the Owner has to be last: once the file is gone,
    // anybody would remove 0.
    expect([await remove('tech'), await remove('harbor'), await remove('owner')]).toEqual([0, 0, 1])
  })

  it('ask for changes of a job in few words, and a few times', async () => {
    const ask = async (p_wish: string) =>
      (await people.tech.rpc('job_request_change', { p_job: JOB.todayConfirmed, p_wish, p_id: crypto.randomUUID() }))
        .error?.message
    expect(await ask('x'.repeat(1001))).toBe('Say it in at most 1,000 characters.')
    // Sent at once, each with an id of its own. Ten of the twelve pass and two are refused; a wish
    // that passes gives undefined, hence the `?.` below.
    const answers = await Promise.all(Array.from({ length: 12 }, (_, n) => ask(`Wish ${n}`)))
    const refused = answers.filter((answer) => answer?.startsWith('You asked for many changes just now.'))
    expect([refused.length, answers.length]).toEqual([2, 12])
  })

  it('read of the numbers that replied STOP or are blocked those that they have texts of', async () => {
    const lists = (who: Role) => Promise.all(['sms_opt_outs', 'sms_blocks'].map((table) => names(who, table, 'phone')))
    expect(await lists('owner')).toEqual([['+17325550127'], ['+17325550128']])
    expect(await lists('tech')).toEqual([['+17325550127'], []])
    expect(await lists('cut')).toEqual([[], []])
  })

  it('learn from a VIN only about customers whom they know', async () => {
    const owner = async (who: Role, vin: string) => (await people[who].rpc('vehicle_vin_owner', { p_vin: vin })).data
    const { data } = await people.owner.from('vehicles').select('vin').eq('customer_id', CUSTOMER.nora).neq('vin', '')
    const vin = data![0]!.vin
    expect(await owner('tech', vin)).toMatchObject([{ customer_name: 'Nora Whitfield' }])
    // Now two customers share the VIN. The technician gets an additional row with empty texts for
    // the one they don't know, which tells that there is another owner but not who. The change is
    // not undone.
    await people.owner.from('vehicles').update({ vin }).eq('customer_id', CUSTOMER.ruth)
    expect(await owner('tech', vin)).toContainEqual({ customer_name: '', vehicle_label: '' })
    expect(await owner('harbor', vin)).toEqual([])
  })
})

describe('a Manager without the right to gift cards', () => {
  // Takes the place of `CUT` as a whole, so in this group the Manager is not limited to their own
  // jobs and lacks only the view of gift cards.
  const rolePrefs = (role_prefs: object) =>
    people.owner.from('business_settings').update({ role_prefs }).eq('business_id', 'demo')
  // The request is sent only when it is awaited; `void` then drops its answer, which the hook has
  // no use for.
  beforeAll(async () => void (await rolePrefs({ Manager: { giftcards: { view: false } } })))
  afterAll(async () => void (await rolePrefs(CUT)))

  it('reads neither cards nor sales, and of their uses those that paid for jobs and requests', async () => {
    for (const table of ['gift_cards', 'gift_card_orders']) {
      // Makes sure that there are rows to hide, as an empty table would pass the next check too.
      expect(await names('owner', table, 'id')).not.toEqual([])
      expect(await names('cut', table, 'id')).toEqual([])
    }
    const moves = async (who: Role) =>
      (await people[who].from('gift_card_redemptions').select('id,job_id,place').order('id')).data!
    const all = await moves('owner')
    // Uses that count as payments: those with a job, and those made while booking. The next line
    // makes sure that others exist which the Manager must not see.
    const money = all.filter(({ job_id, place }) => job_id || place === 'booking')
    expect(money.length).toBeLessThan(all.length)
    expect(await moves('cut')).toEqual(money)
  })
})

/**
 * Reads as the Owner, who finds jobs that the role under test may not. Standing below its first
 * use is fine, because tests run after the whole module is loaded.
 */
const jobNumber = async (id: string) =>
  (await people.owner.from('jobs').select('job_number').eq('id', id).single()).data!.job_number as number

describe('nobody invents a card payment', () => {
  const rows = async () => (await people.owner.from('invoice_payments').select('*').order('id')).data!

  it.each(['owner', 'cut', 'tech', 'contractor', 'harbor', 'nobody'] as const)('as %s', async (who) => {
    // Read anew for each role, since the cash payment of an earlier one may still be there.
    const before = await rows()
    const real = before.find(({ square_payment_id }) => square_payment_id)!
    const payments = () => people[who].from('invoice_payments')
    const invented = { invoice_id: INVOICE.paid, business_id: 'demo', amount: 900 }
    // An invented id, an empty one, a blank one and one that a real payment already has. Errors
    // are not looked at here or below: what counts is that the table is unchanged afterwards.
    for (const square_payment_id of ['sqp_invented', '', ' ', real.square_payment_id])
      await payments().insert({ ...invented, square_payment_id })
    await payments().upsert({ ...real, amount: 900 })
    await payments().upsert({ ...invented, id: real.id, square_payment_id: 'sqp_invented' }, { onConflict: 'id' })
    await payments().update({ amount: 900, square_payment_id: 'sqp_invented' }).eq('business_id', 'demo')
    await payments().delete().eq('business_id', 'demo')
    expect(await rows()).toEqual(before)

    // Cash is written on invoices by hand, and no card gets it back.
    const cash = crypto.randomUUID()
    await payments().insert({ ...invented, id: cash })
    await payments().update({ square_payment_id: real.square_payment_id }).eq('id', cash)
    const refund = { payment_id: cash, amount_to_refund: 5, reason: 'x', mode: 'owed_again' }
    expect(await call('owner', 'square-refund', refund)).toMatch(/Not found|not made by card/)
    // Holds in both cases: the role could not write the cash payment at all, or it is there
    // without a card payment's id.
    expect((await rows()).filter(({ id, square_payment_id }) => id === cash && square_payment_id)).toEqual([])
  })
})
