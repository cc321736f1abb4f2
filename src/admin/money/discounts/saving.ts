import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { deleteOnce } from '../../../shared/business/new-rows.ts'
import { once } from '../../../shared/business/once.ts'
import { RecordForm } from '../../../shared/business/record-form.ts'
import type { NewRow, RowChange } from '../../../shared/platform/database.ts'
import { isUndone } from '../../../shared/platform/refusals.ts'
import { changedRows, messageOf, readIn, writeChanges } from '../../../shared/platform/rows.ts'
import { parseDomains } from '../../../shared/rules/money/discount.ts'
import { ListChanges } from '../../../shared/rules/values/followers.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { type Discount, discounts, readDiscount } from './discounts.ts'
import { behindCodeColumns, codeColumns, codeForm, ruleColumns, ruleForm } from './form-state.ts'

/**
 * How the forms of discounts are stored. A discount is one row; its code, and each customer and mail domain that gets it, are
 * rows of other tables. They are written one after the other, each so that it can be repeated. Whoever gets the discount from
 * now on is added before others are taken off: where the connection ends in between, somebody still has it.
 */

export function editRule(stored: Discount | undefined, redraw: () => void) {
  const ownId = stored?.id ?? newId()
  const typed = () => parseDomains(edit.form.domains)
  const edit = new RecordForm({
    ...following(stored, () => {
      // What others changed stands in the field by now, and counts as found there.
      domains.take(typed(), typed())
      redraw()
    }),
    form: ruleForm,
    columns: ruleColumns,
    lists: ['customers', 'serviceIds'],
  })
  const domains = new ListChanges(typed())
  const write = async (id: string) => {
    if (stored) await updateDiscount(id, edit.columnsOver(await readDiscount(id)))
    else await storeDiscount({ ...ruleColumns(edit.form), id })
    await saveList({
      ...edit.list('customers'),
      add: (ids) =>
        db.from('discount_customers').upsert(
          ids.map((customer_id) => ({ customer_id, discount_id: id, business_id: BUSINESS_ID })),
          { onConflict: 'discount_id,customer_id', ignoreDuplicates: true },
        ),
      remove: (ids) => db.from('discount_customers').delete().eq('discount_id', id).in('customer_id', ids).select('id'),
    })
    await saveList({
      ...domains.of(typed()),
      add: (names) =>
        db.from('discount_domains').upsert(
          names.map((domain) => ({ domain, discount_id: id, business_id: BUSINESS_ID })),
          { onConflict: 'discount_id,domain', ignoreDuplicates: true },
        ),
      remove: (names) => db.from('discount_domains').delete().eq('discount_id', id).in('domain', names).select('id'),
    })
  }
  const save = () => (stored ? write(ownId) : once(['discount', edit.form], write, ownId))
  return { edit, save, close: closing(edit) }
}

/** A new code has the id of its discount as well: each of them has one table. */
export function editCode(stored: Discount | undefined, redraw: () => void) {
  const ownId = stored?.id ?? newId()
  const edit = new RecordForm({
    ...following(stored, redraw),
    form: codeForm,
    columns: (form) => ({ ...behindCodeColumns(form), ...codeColumns(form) }),
    lists: ['serviceIds'],
  })
  const update = async (codeId: string) => {
    const changed = Object.entries(edit.columnsOver(await readDiscount(ownId)))
    const ofCode = Object.keys(codeColumns(edit.form))
    const part = (isOfCode: boolean): object =>
      Object.fromEntries(changed.filter(([name]) => ofCode.includes(name) === isOfCode))
    const codeChange: RowChange<'discount_codes'> = part(true)
    await updateDiscount(ownId, part(false))
    await writeChanges(codeChange, (columns) => db.from('discount_codes').update(columns).eq('id', codeId).select('id'))
  }
  const add = async (id: string) => {
    const behind = behindCodeColumns(edit.form)
    await storeDiscount({ ...behind, id })
    const row = { ...codeColumns(edit.form), id, business_id: BUSINESS_ID, discount_id: id, code: behind.name }
    try {
      await changedRows(db.from('discount_codes').upsert(row).select('id'))
    } catch (error) {
      if (!isUndone(error)) throw error
      // Nobody would see a discount without its code.
      await deleteOnce('discounts', id)
      throw /duplicate|unique/i.test(messageOf(error)) ? new Error('You already have this code.') : error
    }
  }
  const save = () => (stored?.code ? update(stored.code.id) : once(['code', edit.form], add, ownId))
  return { edit, save, close: closing(edit) }
}

const following = (stored: Discount | undefined, redraw: () => void) => ({
  find: () => stored && discounts.rows.find(({ id }) => id === stored.id),
  read: stored && discounts.readAgain,
  redraw,
  together: [
    ['kind', 'value'],
    ['applies_to', 'service_ids'],
    ['scope', 'customer_id'],
  ],
})

/** Whoever gives up after a lost answer has to find what was stored. */
const closing = (edit: { close: () => void }) => () => {
  edit.close()
  void discounts.readAgain()
}

const storeDiscount = (row: NewRow<'discounts'>) =>
  changedRows(
    db
      .from('discounts')
      .upsert({ ...row, business_id: BUSINESS_ID })
      .select('id'),
  )

const updateDiscount = (id: string, changed: RowChange<'discounts'>) =>
  writeChanges(changed, (columns) => db.from('discounts').update(columns).eq('id', id).select('id'))

interface List {
  added: string[]
  removed: string[]
  add: (entries: string[]) => PromiseLike<{ error: Error | null }>
  remove: (entries: string[]) => Parameters<typeof changedRows>[0]
}

async function saveList({ added, removed, add, remove }: List): Promise<void> {
  const { error } = added.length ? await add(added) : { error: null }
  if (error) throw error
  await readIn(removed, remove)
}
