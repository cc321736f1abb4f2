/*
 * Holds the rules for customers' phone numbers in two places to the same answers: the shared
 * TypeScript functions, and the functions in the database that find the owner of a number. Then it
 * sends texts through app.receive_text and checks whose conversation they join as numbers move
 * between customers. Two customers of the business demo, ANN and BO, are written over by `store`
 * again and again, so a test has to set whatever it relies on. Stored texts outlast a test too,
 * and the tests that count them from nothing delete them first.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { answeredPhone, hasPhone, type PhoneOwner, phonesOf } from '../../src/shared/rules/customers/phones.ts'
import { phoneKey, toE164 } from '../../src/shared/rules/values/phone.ts'
import { SERVICE } from '../identity.ts'
import { seedId } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())

const ANN = seedId(91, 1)
const BO = seedId(91, 2)
const NUMBER = '+17325550151'
const OTHER = '+17325550152'
const NORWAY = '+4791234567'

// The first result tells numbers apart, the second is what can be texted. Ten digits are completed
// with +1, but a leading plus is taken at its word: '+7325550151' stays as it is and can't be
// texted. Seven digits are no number.
it.each([
  ['+47 91 23 45 67', NORWAY, null],
  ['+1 (732) 555-0151', NUMBER, NUMBER],
  ['732.555.0151', NUMBER, NUMBER],
  ['1 732 555 0151', NUMBER, NUMBER],
  ['+7325550151', '+7325550151', null],
  ['555-0151', null, null],
  ['', null, null],
  [null, null, null],
])('%s is the number %s and texted as %s', async (typed, key, texted) => {
  expect([phoneKey(typed), toE164(typed)]).toEqual([key, texted])
  const stored = await staff.rows(null, 'select app.phone_key($1) as key, app.e164($1) as texted', [typed])
  expect(stored).toEqual([{ key, texted }])
})

/** Stored as customers are, with the contacts beside them. */
async function store(id: string, { phone = null, phones = [], contacts = [] }: PhoneOwner): Promise<void> {
  // Updates the row of a customer who exists instead of replacing it, since deleting a customer
  // moves their texts. Whatever the caller leaves out is emptied.
  await staff.rows(
    null,
    `insert into customers (id, business_id, full_name, phone, phones) values ($1, 'demo', 'Somebody', $2, $3)
      on conflict (id) do update set phone = excluded.phone, phones = excluded.phones`,
    [id, phone, JSON.stringify(phones)],
  )
  await staff.rows(null, 'delete from customer_contacts where customer_id = $1', [id])
  for (const contact of contacts) {
    await staff.rows(
      null,
      `insert into customer_contacts (business_id, customer_id, name, phone) values ('demo', $1, 'Cy', $2)`,
      [id, contact.phone],
    )
  }
}

const listed = (...numbers: string[]) => numbers.map((number) => ({ label: null, number }))

// The main number comes first, then the listed ones, without repeats or what isn't a number. When
// the main number is missing from the list, the first entry counts as its outdated form: OTHER
// with NORWAY and NUMBER listed gives OTHER and NUMBER. A contact's number is theirs too, but not
// among their own.
it.each<[string, PhoneOwner, string[], boolean]>([
  ['their only number', { phone: '732-555-0151' }, [NUMBER], true],
  ['a further one', { phone: OTHER, phones: listed(OTHER, '(732) 555-0151') }, [OTHER, NUMBER], true],
  ['a listed one without a main one', { phones: listed('', '7325550151') }, [NUMBER], true],
  ['the main one, listed second', { phone: NUMBER, phones: listed(OTHER, NUMBER) }, [NUMBER, OTHER], true],
  ['one that was corrected since', { phone: OTHER, phones: listed('(732) 555-0151') }, [OTHER], false],
  ['a corrected one, with others', { phone: OTHER, phones: listed(NORWAY, NUMBER) }, [OTHER, NUMBER], true],
  ['a contact’s', { phone: OTHER, contacts: [{ phone: '1-732-555-0151' }] }, [OTHER], true],
  ['nobody’s', { phone: 'ask Bo', phones: listed('ask Bo') }, [], false],
])('knows %s', async (_, customer, own, isTheirs) => {
  await store(ANN, customer)
  expect([phonesOf(customer), hasPhone(customer, '(732) 555-0151')]).toEqual([own, isTheirs])
  expect(await staff.value(null, 'select app.phones_of(c) from customers c where id = $1', [ANN])).toEqual(own)
  // One row for a customer, even where both the main number and the list name it.
  const owners = await staff.rows(null, `select customer_id as id from app.who_has('demo', '(732) 555-0151')`)
  expect(owners).toEqual(isTheirs ? [{ id: ANN }] : [])
})

// The writer's number wins while it is still the customer's or a contact's; otherwise the main
// number is used.
it.each<[string, PhoneOwner, string | undefined, string | null]>([
  ['who wrote last', { phone: OTHER, contacts: [{ phone: '732-555-0151' }] }, NUMBER, NUMBER],
  ['the main number once the writer’s is no longer theirs', { phone: OTHER }, NUMBER, OTHER],
  ['the main number at the beginning', { phone: '(732) 555-0152' }, undefined, OTHER],
  ['nobody once the number is gone', { phone: null }, NUMBER, null],
  ['another country, so that the page can say that it can’t', { phone: '+47 91 23 45 67' }, NORWAY, NORWAY],
])('an answer goes to %s', (_, customer, writer, phone) => expect(answeredPhone(customer, writer)).toBe(phone))

describe('a text', () => {
  // Answers with the id of the customer whose conversation the text joined, or null when nobody
  // has the number.
  const receive = async (body: string, from = NUMBER) => {
    const taken = `select app.receive_text('demo', $1, $2) ->> 'customer_id'`
    return staff.value(SERVICE, taken, [from, body])
  }
  // An equals sign would find nothing for null; this way null asks for the texts that belong to
  // nobody.
  const textsOf = (id: string | null) =>
    staff.rows(null, 'select body from sms_messages where customer_id is not distinct from $1 order by created_at', [
      id,
    ])

  it('goes to whoever has the number now, and what was written before stays', async () => {
    await store(ANN, { phone: NUMBER, phones: listed('(732) 555-0151') })
    await store(BO, { phone: OTHER })
    expect(await receive('Ann here')).toBe(ANN)

    // A phone on the road corrects the number alone, and the list goes on telling the former one.
    await store(ANN, { phone: '(732) 555-0159', phones: listed('(732) 555-0151') })
    // The only listed number differs from the new main one, so it counts as outdated and ANN no
    // longer has it.
    expect(await receive('Whose is it?')).toBe(null)
    await store(BO, { phone: NUMBER })
    expect(await receive('Bo here')).toBe(BO)
    expect(await textsOf(ANN)).toEqual([{ body: 'Ann here' }])
    // Storing the number with BO also brought him the text that was waiting for an owner. The one
    // that ANN had received stayed with her.
    expect(await textsOf(BO)).toEqual([{ body: 'Whose is it?' }, { body: 'Bo here' }])

    // Both have it: the answer belongs to the conversation that it answers.
    await store(ANN, { phone: NUMBER })
    // The latest text of this number stands with BO. The message sent from ANN's conversation
    // below turns that round, so 'Yes' is hers.
    expect(await receive('Still Bo')).toBe(BO)
    await staff.rows(
      null,
      `insert into sms_messages (business_id, customer_id, phone, direction, body, status)
        values ('demo', $1, $2, 'outbound', 'Ann, are you home?', 'sent')`,
      [ANN, NUMBER],
    )
    expect(await receive('Yes')).toBe(ANN)
  })

  it('of a number that nobody had goes on with the company whose contact gets it', async () => {
    await staff.rows(null, 'delete from sms_messages')
    await store(BO, { contacts: [{ phone: OTHER }] })
    await store(ANN, {})
    expect(await receive('Who is this?')).toBe(null)
    // A contact's number that changes picks up waiting texts just as a customer's own does.
    await staff.rows(null, 'update customer_contacts set phone = $2 where customer_id = $1', [BO, '732 555 0151'])
    expect(await textsOf(BO)).toEqual([{ body: 'Who is this?' }])
    await staff.rows(null, 'update customer_contacts set phone = null where customer_id = $1', [BO])
    expect(await receive('Still there?')).toBe(null)
  })

  it('of somebody abroad stands with them', async () => {
    await store(ANN, { phone: '+47 91 23 45 67' })
    // Numbers abroad can't be texted, but they are still recognised when they write.
    expect(await receive('Hei', NORWAY)).toBe(ANN)
  })

  it('of a customer who is deleted goes on with their second record, and never with a later owner of the number', async () => {
    await staff.rows(null, 'delete from sms_messages')
    await store(BO, {})
    await store(ANN, { phone: NUMBER })
    expect(await receive('Ann here')).toBe(ANN)
    await store(ANN, { phone: OTHER })
    await store(BO, { phone: NUMBER, contacts: [{ phone: OTHER }] })
    // BO has this number through a contact while ANN still has it, which makes his a second record
    // of the same person. NUMBER he got only after she had given it up.
    expect(await receive('Ann again', OTHER)).toBe(ANN)
    await staff.rows(null, 'delete from customers where id = $1', [ANN])
    // Takes BO's contact away and saves NUMBER once more: 'Ann again' has to stay with him all the
    // same, and 'Ann here' must not come to him.
    await store(BO, { phone: NUMBER, phones: listed('(732) 555-0151') })
    expect(await textsOf(BO)).toEqual([{ body: 'Ann again' }])
    expect(await textsOf(null)).toEqual([{ body: 'Ann here' }])
  })
})
