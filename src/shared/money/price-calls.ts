/*
 * Changes what a job costs, or who referred its customer, through database functions. Every
 * function here hands `writeMoney` a pair: `send` makes the call, and `find` looks for its result
 * when the answer was lost. The ids of new lines come from the caller, so a repeated call can be
 * recognised by them. A refusal reaches the caller as a `MoneyError`.
 */
import { jobLine, telling } from '../business/activity-log.ts'
import { db } from '../business/backend.ts'
import { formatValue, normalizeCode } from '../rules/money/discount.ts'
import type { Fee } from '../rules/money/fees.ts'
import { num } from '../rules/values/cents.ts'
import { objectOf } from '../rules/values/stored.ts'
import { codeError, type ManualDiscount } from './discount-form.ts'
import { jobOf } from './money-calls.ts'
import { ask, MoneyError, writeMoney } from './write.ts'

/** What changes the price of a job. The database works out every amount; `id` becomes the id of the new line. */

type New<Values> = Values & { id: string }

/**
 * The database's own answer is dropped, but `writeMoney` takes undefined for a missing answer. So
 * a request that didn't throw must give a value.
 */
const done = async (request: Parameters<typeof ask>[0]) => {
  await ask(request)
  return true
}

export async function addDiscount(jobId: string, { id, name, kind, value }: New<ManualDiscount>): Promise<void> {
  // `find` compares with these values, not with the typed ones: a name stored without its outer
  // spaces would otherwise never match.
  const line = { p_job: jobId, p_name: name.trim(), p_kind: kind ?? null, p_value: num(value), p_id: id }
  const told = `Discount added — ${line.p_name} (${formatValue({ kind, value })})`
  await writeMoney(jobId, {
    send: () => done(telling(db.rpc('job_discount_add_manual', line), jobLine(jobOf(jobId), told, id))),
    find: (job) =>
      job.discounts.some(
        (one) => one.id === id && one.name === line.p_name && one.kind === line.p_kind && one.value === line.p_value,
      ) || undefined,
  })
}

/** Answers with the amount that the code takes off. */
export function applyCode(jobId: string, { id, code: typed }: New<{ code: string }>): Promise<number> {
  const code = normalizeCode(typed)
  return writeMoney(jobId, {
    send: async () => {
      const answer = objectOf(await ask(db.rpc('job_discount_apply_code', { p_job: jobId, p_code: code, p_id: id })))
      // A code that is turned down comes as an ordinary answer, not as a database error, so `ask`
      // lets it pass. It counts as answered: nothing was taken off.
      if (answer.ok !== true) throw new MoneyError(codeError(answer.error), true)
      return num(answer.amount)
    },
    find: (job) => job.discounts.find((discount) => discount.id === id)?.amount,
  })
}

/** Adds the automatic discounts of the job's customer that it lacks. Once money came in on a job, its price stays. */
export async function applyCustomerDiscounts(jobId: string, { id }: { id: string }): Promise<void> {
  const line = jobLine(jobOf(jobId), 'Customer discounts applied', id)
  await writeMoney(jobId, {
    send: () => done(telling(db.rpc('job_apply_auto_discounts', { p_job: jobId }), line)),
    // Nothing in the job is taken as proof of this call, so a lost answer can't be settled by
    // reading the job again.
    find: () => undefined,
  })
}

export async function removeDiscount(jobId: string, lineId: string, reason: string): Promise<void> {
  await writeMoney(jobId, {
    send: () => done(db.rpc('job_discount_remove', { p_line: lineId, p_reason: reason })),
    // `every` also holds for an empty list, so a job whose last discount went counts as done.
    // False becomes undefined, which means "not there yet".
    find: (job) => job.discounts.every(({ id }) => id !== lineId) || undefined,
  })
}

export async function addFee(jobId: string, { id, name, mode, value }: New<Fee>): Promise<void> {
  const line = { p_job: jobId, p_name: name.trim(), p_mode: mode, p_value: value, p_id: id }
  await writeMoney(jobId, {
    send: () => done(db.rpc('job_charge_add', line)),
    find: (job) =>
      job.charges.some(
        (one) => one.id === id && one.name === line.p_name && one.mode === mode && one.value === value,
      ) || undefined,
  })
}

export async function removeFee(jobId: string, lineId: string, reason: string): Promise<void> {
  await writeMoney(jobId, {
    send: () => done(db.rpc('job_charge_remove', { p_line: lineId, p_reason: reason })),
    find: (job) => job.charges.every(({ id }) => id !== lineId) || undefined,
  })
}

/** A rate in percent; null takes the tax off the job. */
export async function setTax(jobId: string, rate: number | null): Promise<void> {
  await writeMoney(jobId, {
    send: () => done(db.rpc('job_tax_set', { p_job: jobId, p_rate: rate })),
    // A job without a tax line gives null, which matches a rate of null. A line with 0 gives 0 and
    // doesn't, so "no tax" and "0 percent" stay apart.
    find: (job) => (job.charges.find(({ kind }) => kind === 'tax')?.value ?? null) === rate || undefined,
  })
}

export async function setReferrer(jobId: string, customerId: string): Promise<void> {
  await writeMoney<boolean>(jobId, {
    send: () => done(db.rpc('job_referral_set', { p_job: jobId, p_referrer: customerId })),
    // The job doesn't say who sent its customer.
    find: async (job) => {
      const referrals = db.from('customer_referrals').select('id').eq('referrer_customer_id', customerId)
      // A cancelled referral is no proof of this write. A failed query has no data and so counts
      // as not found.
      const { data } = await referrals.eq('referred_customer_id', job.customerId ?? '').neq('status', 'cancelled')
      return Boolean(data?.length) || undefined
    },
  })
}
