import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { deleteOnce } from '../../../shared/business/new-rows.ts'
import type { NewRow } from '../../../shared/platform/database.ts'
import { changedRows, isRefusal, messageOf, readIn, writeChanges } from '../../../shared/platform/rows.ts'
import { Changes, ListChanges } from '../../../shared/rules/changes-since.ts'
import { parseDomains } from '../../../shared/rules/discount.ts'
import type { Discount } from './discounts.ts'
import {
  behindCodeColumns,
  type CodeForm,
  codeColumns,
  type DiscountForm,
  type RuleForm,
  ruleColumns,
} from './form-state.ts'

/**
 * Writes discounts in steps that can be repeated. People come onto a list before others leave it, so that a step that
 * fails leaves no discount for nobody.
 */

export function ruleSaver(form: RuleForm, stored?: Discount): () => Promise<void> {
  const { id, save } = discountSaver(form, ruleColumns, stored)
  const customers = new ListChanges(form.customers)
  const domains = new ListChanges(parseDomains(form.domains))
  return async () => {
    await save()
    await saveList({
      ...customers.of(form.customers),
      add: (ids) =>
        db.from('discount_customers').upsert(
          ids.map((customer_id) => ({ customer_id, discount_id: id, business_id: BUSINESS_ID })),
          { onConflict: 'discount_id,customer_id', ignoreDuplicates: true },
        ),
      remove: (ids) => db.from('discount_customers').delete().eq('discount_id', id).in('customer_id', ids).select('id'),
    })
    await saveList({
      ...domains.of(parseDomains(form.domains)),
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

const TOGETHER = [
  ['kind', 'value'],
  ['applies_to', 'service_ids'],
  ['scope', 'customer_id'],
]

function discountSaver<Form extends DiscountForm>(
  form: Form,
  columns: (form: Form) => NewRow<'discounts'>,
  stored?: Discount,
) {
  const id = stored?.id ?? crypto.randomUUID()
  const changes = new Changes(form, { columns, together: TOGETHER })
  const save = async () => {
    if (stored)
      await writeChanges(changes.columns(), (changed) => db.from('discounts').update(changed).eq('id', id).select('id'))
    else
      await changedRows(
        db
          .from('discounts')
          .upsert({ ...columns(form), id, business_id: BUSINESS_ID })
          .select('id'),
      )
  }
  return { id, save }
}

/** A new code has the id of its discount as well: each of them has one table. */
export function codeSaver(form: CodeForm, stored?: Discount): () => Promise<void> {
  const { id, save } = discountSaver(form, behindCodeColumns, stored)
  const code = stored?.code
  const changes = new Changes(form, { columns: codeColumns, together: TOGETHER })
  return async () => {
    await save()
    if (code) {
      await writeChanges(changes.columns(), (changed) =>
        db.from('discount_codes').update(changed).eq('id', code.id).select('id'),
      )
      return
    }
    const row = {
      ...codeColumns(form),
      id,
      business_id: BUSINESS_ID,
      discount_id: id,
      code: behindCodeColumns(form).name,
    }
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
