/*
 * Reads an estimate by the token in its link and carries out the customer's answer. Reading and
 * answering share one condition for what is still open, so an estimate that can't be answered
 * isn't shown as if it could. An answer locks the estimate's row, then either declines it or turns
 * it into a job and takes the deposit. All of that is one transaction: if the deposit fails, the
 * job, the new customer and the acceptance are undone with it.
 */
import type { Transaction } from '@electric-sql/pglite'
import { type BookRow, serviceAddressFor } from '../../../src/shared/rules/customers/address-book.ts'
import {
  type EstimateRow,
  includedTotal,
  items,
  priceOf,
  taxOnTop,
} from '../../../src/shared/rules/invoices/estimates.ts'
import { isSignature } from '../../../src/shared/rules/invoices/signature.ts'
import { lastName } from '../../../src/shared/rules/jobs/job.ts'
import { mergeTax } from '../../../src/shared/rules/settings/prefs-price.ts'
import { num } from '../../../src/shared/rules/values/cents.ts'
import { listOf } from '../../../src/shared/rules/values/stored.ts'
import { usd } from '../../../src/shared/rules/values/usd.ts'
import { type Call, Refusal } from '../../functions/call.ts'
import { businessOf } from '../../functions/lib/business.ts'
import { dollars, text } from '../../functions/lib/fields.ts'
import type { Job } from '../../functions/lib/jobs.ts'
import { type Database, find, rowOf } from '../../functions/lib/rows.ts'
import { payByCard } from '../../functions/lib/square.ts'

/** What a customer answers on the page that an estimate's link opens. */

interface Estimate extends EstimateRow {
  id: string
  business_id: string
  /**
   * Null for an estimate written for somebody who is no customer yet; approval then creates one
   * from the name, phone, mail and address below.
   */
  customer_id: string | null
  customer_name: string
  customer_phone: string | null
  customer_email: string | null
  proposal_number: string
  service_address: string | null
  /**
   * Compared with the version that the page sends back, to notice changes made while it stood
   * open.
   */
  version: number
}

/**
 * The last valid day still counts, by the business's own date, and an estimate without a date
 * doesn't run out. The token must be the first parameter wherever this is used.
 */
const OPEN_ESTIMATE = `public_token = $1 and status not in ('Accepted', 'Declined') and accepted_at is null
  and converted_to_job_id is null and (valid_until is null or valid_until >= app.today(business_id))`

const ANSWERED = 'This estimate can no longer be answered.'

/** What the page asks the customer to approve. */
export async function estimateToAnswer(db: Database, token: string): Promise<Estimate & { total: string }> {
  // When nothing open is found, a second look without the conditions tells a closed estimate (400)
  // from an unknown token (404).
  const [row] = await find<Estimate>(db, 'proposals', OPEN_ESTIMATE, [token])
  if (!row) {
    const [known] = await find(db, 'proposals', 'public_token = $1', [token])
    throw known ? new Refusal(400, ANSWERED) : new Refusal(404, 'There is no such estimate.')
  }
  const { tax_prefs } = await businessOf(db, row.business_id)
  // The total is text for display, with the tax that comes on top put into words; it isn't meant
  // for arithmetic.
  return { ...row, total: `${usd(includedTotal(row))}${taxOnTop(row, mergeTax(tax_prefs))}` }
}

export async function estimatePage(call: Call) {
  const token = text(call.body.token)
  const { decision } = call.body
  if (decision !== 'accept' && decision !== 'decline') throw new Refusal(400, '"decision" is accept or decline.')
  // A signature is optional, but one that is sent has to be readable.
  const signature = text(call.body.signature) || null
  if (signature && !isSignature(signature)) throw new Refusal(400, 'The signature could not be read.')
  // "$50" is no number, and would be an approval without the deposit.
  const deposit = dollars(call.body.deposit || 0)
  if (deposit === null) throw new Refusal(400, 'Enter an amount.')
  return call.db.transaction(async (tx) => {
    // The lock makes a second answer wait for the first. Once that is committed, the conditions no
    // longer hold for the row, so the second finds nothing and is refused.
    const [row] = await find<Estimate>(tx, 'proposals', `${OPEN_ESTIMATE} for update`, [token])
    if (!row) throw new Refusal(400, ANSWERED)
    // Nobody approves prices that they have not seen.
    if (call.body.version !== undefined && num(call.body.version) !== row.version) {
      throw new Refusal(400, 'This estimate has changed since you opened it. Reload the page.')
    }
    // Returns before the deposit, so a decline charges nothing even if the request carried an
    // amount.
    if (decision === 'decline') {
      await tx.query(
        `update proposals set status = 'Declined', declined_at = now(), decline_reason = $2 where id = $1`,
        [row.id, text(call.body.reason) || null],
      )
      return {}
    }
    const answer = await approve(tx, row, listOf(call.body.options).map(text), signature)
    // Last, so that nothing is charged for an approval that fails; a declined card takes the approval back.
    await payDeposit(call, tx, row, deposit)
    return answer
  })
}

/**
 * What was approved becomes a job without a date, priced as the customer saw it. The job and a new customer take the
 * estimate's id, as they do when the console converts it, so that there is never a second one.
 */
async function approve(tx: Transaction, row: Estimate, options: string[], signature: string | null) {
  // Required lines stay whatever was sent. With A required, B and C optional and options C and X,
  // the lines are A and C.
  const lines = items(row).filter((line) => !line.optional || options.includes(line.id))
  // Taken from the lines rather than from the request, so an id that the estimate doesn't have is
  // never stored as a choice.
  const chosen = lines.filter((line) => line.optional).map((line) => line.id)
  const total = priceOf(row, lines)
  // Has to come before the job, which stores the customer's id.
  const customer = row.customer_id ?? (await newCustomer(tx, row))
  const [known] = await find<BookRow>(tx, 'customers', 'id = $1', [customer])
  await tx.query(
    `insert into jobs (id, business_id, customer_id, service_address, source) values ($1, $2, $3, $4, 'team')`,
    [row.id, row.business_id, customer, serviceAddressFor(known ?? {}, row.service_address || undefined)],
  )
  // The join finds the pair only because the job was just inserted under the estimate's id.
  await tx.query(
    'select app.fill_job_from_estimate(jobs, proposals, $2) from jobs join proposals using (id) where id = $1',
    [row.id, chosen],
  )
  // Setting the status, accepted_at and converted_to_job_id closes the estimate for OPEN_ESTIMATE,
  // so the same link can't approve it twice.
  await tx.query(
    `update proposals set status = 'Accepted', accepted_at = now(), accepted_total = $2, selected_options = $3,
      converted_to_job_id = id, customer_id = $4, signature_png = $5 where id = $1`,
    [row.id, total, JSON.stringify(chosen), customer, signature],
  )
  const line = `Job created from proposal ${row.proposal_number}, which its customer approved online`
  await tx.query(`select app.log_job($1, 'created', $2)`, [row.id, line])
  return { jobId: row.id, total }
}

async function payDeposit(call: Call, tx: Transaction, { id, business_id }: Estimate, deposit: number): Promise<void> {
  if (deposit <= 0) return
  // Reads the job rather than the estimate, so approve must have filled it earlier in this
  // transaction. A deposit equal to the total is allowed.
  const { total } = await rowOf<Job>(tx, 'jobs', id)
  if (deposit > total) throw new Refusal(400, `The deposit can't be more than the total of ${usd(total)}.`)
  await tx.query('update proposals set deposit_amount = $2 where id = $1', [id, deposit])
  await tx.query('update jobs set deposit = $2 where id = $1', [id, deposit])
  // Charged only after the limit is checked and both rows have taken the deposit, so a failure
  // there comes before any charge.
  const paymentId = await payByCard(call, await businessOf(tx, business_id))
  await tx.query('select app.record_card_charge($1, $2, $3)', [id, paymentId, deposit])
  // Whatever share of the price it is.
  await tx.query(`update payments set payment_type = 'Deposit' where job_id = $1`, [id])
  await tx.query(`select app.log_job($1, 'payment', $2)`, [id, `Deposit of ${usd(deposit)} paid online`])
}

async function newCustomer(tx: Transaction, row: Estimate): Promise<string | undefined> {
  // The update on conflict writes the old name back and changes nothing. It is there because "do
  // nothing" would return no id for an existing row. Where that row belongs to another business,
  // nothing is returned and the result is undefined.
  const { rows } = await tx.query<{ id: string }>(
    // One that stands was left by a conversion that broke off.
    `insert into customers as c (id, business_id, full_name, last_name, phone, email, address)
      values ($1, $2, $3, $4, $5, $6, $7)
      on conflict (id) do update set full_name = c.full_name where c.business_id = excluded.business_id returning id`,
    [
      row.id,
      row.business_id,
      row.customer_name,
      lastName(row.customer_name) || null,
      row.customer_phone,
      row.customer_email,
      row.service_address,
    ],
  )
  return rows[0]?.id
}
