import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { deleteOnce } from '../../../shared/business/new-rows.ts'
import type { NewRow } from '../../../shared/platform/database.ts'
import { changedRows, isRefusal, messageOf, readIn, writeChanges } from '../../../shared/platform/rows.ts'
import { changesSince, listChangesSince } from '../../../shared/rules/changes-since.ts'
import type { Discount } from './discounts.ts'
import {
  behindCodeColumns,
  type CodeForm,
  codeColumns,
  type RuleForm,
  ruleColumns,
  ruleForm,
  ruleLists,
} from './form-state.ts'

/**
 * Writes discounts in steps that can be repeated. People come onto a list before others leave it, so that a step that
 * fails leaves no discount for nobody.
 */

export function ruleSaver(stored?: Discount): (form: RuleForm) => Promise<void> {
  const { id, save } = discountSaver(stored)
  const before = ruleLists(ruleForm(stored))
  const customers = listChangesSince(before.customerIds)
  const domains = listChangesSince(before.domains)
  return async (form) => {
    await save(ruleColumns(form))
    const now = ruleLists(form)
    await saveList({
      ...customers(now.customerIds),
      add: (ids) =>
        db.from('discount_customers').upsert(
          ids.map((customer_id) => ({ customer_id, discount_id: id, business_id: BUSINESS_ID })),
          { onConflict: 'discount_id,customer_id', ignoreDuplicates: true },
        ),
      remove: (ids) => db.from('discount_customers').delete().eq('discount_id', id).in('customer_id', ids).select('id'),
    })
    await saveList({
      ...domains(now.domains),
      add: (names) =>
        db.from('discount_domains').upsert(
          names.map((domain) => ({ domain, discount_id: id, business_id: BUSINESS_ID })),
          { onConflict: 'discount_id,domain', ignoreDuplicates: true },
        ),
      remove: (names) => db.from('discount_domains').delete().eq('discount_id', id).in('domain', names).select('id'),
    })
  }
}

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

function discountSaver(stored?: Discount) {
  const id = stored?.id ?? crypto.randomUUID()
  const changes = changesSince<NewRow<'discounts'>>(stored ?? {}, [
    ['kind', 'value'],
    ['applies_to', 'service_ids'],
  ])
  const save = async (columns: NewRow<'discounts'>) => {
    if (stored)
      await writeChanges(changes(columns), (changed) => db.from('discounts').update(changed).eq('id', id).select('id'))
    else
      await changedRows(
        db
          .from('discounts')
          .upsert({ ...columns, id, business_id: BUSINESS_ID })
          .select('id'),
      )
  }
  return { id, save }
}

/** A new code has the id of its discount as well: each of them has one table. */
export function codeSaver(stored?: Discount): (form: CodeForm) => Promise<void> {
  const { id, save } = discountSaver(stored)
  const code = stored?.code
  const changes = changesSince<ReturnType<typeof codeColumns>>(code ?? {}, [['scope', 'customer_id']])
  return async (form) => {
    const behind = behindCodeColumns(form)
    await save(behind)
    const columns = codeColumns(form)
    if (code) {
      await writeChanges(changes(columns), (changed) =>
        db.from('discount_codes').update(changed).eq('id', code.id).select('id'),
      )
      return
    }
    const row = { ...columns, id, business_id: BUSINESS_ID, discount_id: id, code: behind.name }
    try {
      await changedRows(db.from('discount_codes').upsert(row).select('id'))
    } catch (error) {
      if (!isRefusal(error)) throw error
      // Nobody would see a discount without its code.
      await deleteOnce('discounts', id)
      throw /duplicate|unique/i.test(messageOf(error)) ? new Error('You already have this code.') : error
    }
  }
}
