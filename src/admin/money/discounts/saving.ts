import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { deleteOnce } from '../../../shared/business/new-rows.ts'
import type { NewRow, RowChange } from '../../../shared/platform/database.ts'
import { changedRows, isRefusal, messageOf, readIn } from '../../../shared/platform/rows.ts'
import type { Discount } from './discounts.ts'

/**
 * Writes discounts in steps that can be repeated. People come onto a list before others leave it, so that a step that
 * fails leaves no discount for nobody.
 */

/** The stored rows, or the ids under which new ones are made. */
export interface Place {
  stored: Discount | undefined
  id: string
}

export async function saveRule(
  { stored, id }: Place,
  columns: NewRow<'discounts'>,
  { customerIds, domains }: { customerIds: string[]; domains: string[] },
): Promise<void> {
  await saveDiscount({ stored, id }, columns)
  const before = stored?.customers.map((customer) => customer.id) ?? []
  await saveList({
    before,
    now: customerIds,
    add: (ids) =>
      db.from('discount_customers').upsert(
        ids.map((customer_id) => ({ customer_id, discount_id: id, business_id: BUSINESS_ID })),
        { onConflict: 'discount_id,customer_id', ignoreDuplicates: true },
      ),
    remove: (ids) => db.from('discount_customers').delete().eq('discount_id', id).in('customer_id', ids).select('id'),
  })
  await saveList({
    before: stored?.domains ?? [],
    now: domains,
    add: (names) =>
      db.from('discount_domains').upsert(
        names.map((domain) => ({ domain, discount_id: id, business_id: BUSINESS_ID })),
        { onConflict: 'discount_id,domain', ignoreDuplicates: true },
      ),
    remove: (names) => db.from('discount_domains').delete().eq('discount_id', id).in('domain', names).select('id'),
  })
}

interface List {
  before: readonly string[]
  now: readonly string[]
  add: (entries: string[]) => PromiseLike<{ error: Error | null }>
  remove: (entries: string[]) => Parameters<typeof changedRows>[0]
}

async function saveList({ before, now, add, remove }: List): Promise<void> {
  const added = now.filter((entry) => !before.includes(entry))
  const { error } = added.length ? await add(added) : { error: null }
  if (error) throw error
  await readIn(
    before.filter((entry) => !now.includes(entry)),
    remove,
  )
}

async function saveDiscount({ stored, id }: Place, columns: NewRow<'discounts'>): Promise<void> {
  const write = stored
    ? db.from('discounts').update(columns).eq('id', id)
    : db.from('discounts').upsert({ ...columns, id, business_id: BUSINESS_ID })
  await changedRows(write.select('id'))
}

/** A new code has the id of its discount as well: each of them has one table. */
export async function saveCode(
  { stored, id }: Place,
  behind: NewRow<'discounts'>,
  columns: RowChange<'discount_codes'> & Pick<NewRow<'discount_codes'>, 'scope'>,
): Promise<void> {
  await saveDiscount({ stored, id }, behind)
  if (stored?.code) {
    await changedRows(db.from('discount_codes').update(columns).eq('id', stored.code.id).select('id'))
    return
  }
  const code = { ...columns, id, business_id: BUSINESS_ID, discount_id: id, code: behind.name }
  try {
    await changedRows(db.from('discount_codes').upsert(code).select('id'))
  } catch (error) {
    if (!isRefusal(error)) throw error
    // Nobody would see a discount without its code.
    await deleteOnce('discounts', id)
    throw /duplicate|unique/i.test(messageOf(error)) ? new Error('You already have this code.') : error
  }
}
