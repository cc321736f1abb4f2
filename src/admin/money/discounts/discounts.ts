/*
 * Reads the business's discounts and joins each one with what it gave so far. The `discounts` list
 * reads through `read`, which fetches the stored rows and the usage at the same time. `fromRow`
 * flattens the nested rows into a `Discount`, and `read` then fills in `given`. Usage may fail
 * without losing the list, whereas a failure to read the discounts themselves is passed on.
 */
import { db } from '../../../shared/business/backend.ts'
import { OwnRows } from '../../../shared/business/own-rows.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import { changed } from '../../../shared/business/store.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { NothingChanged, readAll, rowsOf } from '../../../shared/platform/rows.ts'
import { num } from '../../../shared/rules/values/cents.ts'
import { byCreation } from '../../../shared/rules/values/text.ts'

/** The business's discounts, newest first: automatic ones, and those behind a code. */

export type DiscountCustomer = Pick<CustomerRecord, 'id' | 'full_name' | 'business_name' | 'email' | 'phone'>

/**
 * The customer is null when the code isn't tied to one.
 */
export type Code = Row<'discount_codes'> & { customers: DiscountCustomer | null }

/** What a discount did so far. */
export interface Given {
  /** Jobs that carry it, without cancelled ones. */
  jobs: number
  /**
   * Sum of the discount amounts on those jobs.
   */
  total: number
  /** How often its code counts as used. */
  uses: number
}

export interface Discount extends Row<'discounts'> {
  /** Who gets it by themselves. */
  customers: DiscountCustomer[]
  domains: string[]
  /**
   * Null for a discount that works without a code.
   */
  code: Code | null
  /** Null while nobody knows. */
  given: Given | null
}

/**
 * What `byCreation` needs to sort the linked rows.
 */
type Made = Pick<Row<'discounts'>, 'id' | 'created_at'>

/**
 * The shape in which the query returns a discount, with its linked rows still nested.
 */
type StoredDiscount = Row<'discounts'> & {
  discount_customers: (Made & { customers: DiscountCustomer | null })[]
  discount_domains: (Made & { domain: string })[]
  discount_codes: Code[]
}

const PERSON = 'customers(id,full_name,business_name,email,phone)'

/**
 * The page size is infinite, so the list isn't cut into pages.
 */
export const discounts = new OwnRows<Discount>({ read, pageRows: Number.POSITIVE_INFINITY, redraw: changed })

/**
 * A function and not a shared query, as each caller adds its own filter, order or range.
 */
const stored = () =>
  db
    .from('discounts')
    .select(
      `*,discount_customers(id,created_at,${PERSON}),discount_domains(id,created_at,domain),discount_codes(*,${PERSON})`,
    )

/**
 * The second order by id settles rows with the same creation time; otherwise a row could be
 * skipped or read twice between two ranges. If the usage couldn't be read, `given` stays null,
 * which is not the same as zero.
 */
async function read(): Promise<Discount[]> {
  const [rows, givenTo] = await Promise.all([
    readAll<StoredDiscount>((from, to) =>
      stored().order('created_at', { ascending: false }).order('id').range(from, to),
    ),
    readGiven(),
  ])
  return rows.map(fromRow).map((discount) => ({
    ...discount,
    given: givenTo?.(discount.id, discount.code?.id) ?? null,
  }))
}

/** As it is now, without what it gave. */
export async function readDiscount(id: string): Promise<Discount> {
  // No row means that the discount is gone or can't be seen, and this is reported as an error
  // instead of an empty result.
  const [row] = rowsOf<StoredDiscount>(await stored().eq('id', id))
  if (!row) throw new NothingChanged()
  return fromRow(row)
}

/**
 * Customers and domains come out in the order `byCreation` gives. A link whose customer is null is
 * dropped, and the first code, if there is one, is taken as the discount's code.
 */
const fromRow = ({ discount_customers, discount_domains, discount_codes, ...row }: StoredDiscount): Discount => ({
  ...row,
  customers: discount_customers.sort(byCreation).flatMap(({ customers }) => customers ?? []),
  domains: discount_domains.sort(byCreation).map(({ domain }) => domain),
  code: discount_codes[0] ?? null,
  given: null,
})

/**
 * One discount on one job, with just enough of the job to tell whether it was cancelled.
 */
interface JobLine {
  discount_id: string | null
  amount: number
  jobs: { status: string | null } | null
}

/** Null when any of it can't be read: a discount that seems unused could be deleted. */
async function readGiven(): Promise<((discountId: string, codeId?: string) => Given) | null> {
  const lines = readAll<JobLine>((from, to) =>
    db
      .from('job_discounts')
      .select('discount_id,amount,jobs(status)')
      .not('discount_id', 'is', null)
      .order('id')
      .range(from, to),
  )
  // Uses that were released again have a `released_at` and don't count.
  const openUses = readAll((from, to) =>
    db.from('discount_code_uses').select('code_id').is('released_at', null).order('id').range(from, to),
  )
  // Both reads are already running here, and waiting for them inside the `try` lets a failure of
  // either end in null.
  try {
    const [all, used] = await Promise.all([lines, openUses])
    const given = new Map<string, { jobs: number; total: number }>()
    for (const { discount_id, amount, jobs } of all) {
      // Cancelled jobs are left out. Lines of 10 and 15.5 on active jobs and 20 on a cancelled one
      // give 2 jobs and a total of 25.5.
      if (!discount_id || jobs?.status === 'Cancelled') continue
      const before = given.get(discount_id) ?? { jobs: 0, total: 0 }
      given.set(discount_id, { jobs: before.jobs + 1, total: before.total + num(amount) })
    }
    const uses = new Map<string, number>()
    for (const { code_id } of used) uses.set(code_id, (uses.get(code_id) ?? 0) + 1)
    // The maps are filled once, and each discount is looked up in them. One that is missing was
    // read as unused, so it gets zeros and not null.
    return (discountId, codeId = '') => ({
      ...(given.get(discountId) ?? { jobs: 0, total: 0 }),
      uses: uses.get(codeId) ?? 0,
    })
  } catch (error) {
    console.warn('[discounts] uses not read:', error)
    return null
  }
}
