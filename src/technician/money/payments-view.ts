/*
 * Draws the payments page from the jobs in the store: two sums, the list of today's jobs and the
 * payment history. Everything is worked out again at each draw, and no state is kept between
 * draws. The sums and the first list go by the day of the job, while the history takes in the
 * payments of all jobs in JOBS. A job's button hands its id to the collecting screen, if one is
 * installed.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { JOBS } from '../../shared/business/store.ts'
import { unseen } from '../../shared/business/unseen.ts'
import { balanceDue, getPaymentStatus, totalPaid } from '../../shared/rules/money/job-balance.ts'
import { round2 } from '../../shared/rules/values/cents.ts'
import type { View } from '../../shared/shell/views.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { stats } from '../../shared/ui/lists/stat.ts'
import { deviceToday } from '../day.ts'
import { formatCurrency, formatShortDate } from '../format.ts'
import { rights } from '../rights.ts'
import { statusBadge } from '../schedule/cards.ts'
import { screens } from '../screens.ts'

/** What came in for today's jobs and what is still due, and the payments of all jobs that are here. */
export const paymentsView: View = {
  follows: null,
  draw(host) {
    const jobs = jobsOn(deviceToday(), JOBS)
    // Adds up today's jobs unless a narrower list is given. Rounding comes after adding, so 0.1
    // and 0.2 show as 0.3.
    const sumOf = (amount: (job: JobRecord) => number, of = jobs) =>
      formatCurrency(round2(of.reduce((sum, job) => sum + amount(job), 0)))
    // These jobs stay in the outstanding sum, and the note only says how much of it is theirs:
    // with 300 due, 80 of it on cancelled jobs, the value is 300 and the note names 80.
    const cancelled = jobs.filter((job) => job.status === 'Cancelled' && balanceDue(job) > 0)
    const history = paymentHistory(JOBS)
    render(
      html`<div class="stack-3"><h1 class="sr-only">Payments</h1>
        ${stats([
          { label: "Today's Revenue", value: html`<span id="pay-today-revenue">${sumOf(totalPaid)}</span>` },
          {
            label: 'Outstanding',
            value: html`<span id="pay-outstanding">${sumOf(balanceDue)}</span>`,
            note: cancelled.length > 0 && `${sumOf(balanceDue, cancelled)} on cancelled jobs`,
          },
        ])}
        ${card(
          { id: 'payments-jobs-list', title: 'Jobs' },
          jobs.length
            ? rows(jobs.map(jobRow))
            : emptyState({ icon: 'jobs', title: unseen('jobs') || 'No jobs today.' }),
        )}
        ${card(
          { id: 'payments-history-list', title: 'Payment History' },
          history.length
            ? rows(history.map(paymentRow))
            : emptyState({ icon: 'card', title: unseen('payments') || 'No payments recorded yet.' }),
        )}</div>`,
      host,
    )
  },
}

/**
 * Compares exact milliseconds, so a job's date must carry the same time of day as the given day.
 * Undated jobs are left out even if their date happens to match.
 */
const jobsOn = <Job extends Pick<JobRecord, 'date' | 'undated'>>(day: Date, jobs: readonly Job[]) =>
  jobs.filter((job) => !job.undated && job.date.getTime() === day.getTime())

/** Newest first; those of one day as they came in. */
function paymentHistory<Job extends Pick<JobRecord, 'payments'>>(jobs: readonly Job[]) {
  // Each payment is paired with its job, because the row needs the job's number and customer.
  const all = jobs.flatMap((job) => job.payments.map((payment) => ({ job, payment })))
  // Sorting in place is harmless to the store, since flatMap has built a new array. The sort is
  // stable, so equal dates keep the order of the jobs and of the payments within them.
  return all.sort((a, b) => b.payment.date.getTime() - a.payment.date.getTime())
}

const nameOf = ({ jobNumber, customer }: JobRecord, between: string) => `#${jobNumber}${between}${customer.name}`

function jobRow(job: JobRecord): TemplateResult {
  // Undefined until an install function has set it, and then the button is drawn disabled.
  const { openCollectPayment } = screens
  // The button needs all three: an installed screen, the right to all payment methods and
  // something still due.
  const mayCollect = openCollectPayment && rights().allPaymentMethods && balanceDue(job) > 0
  const isCancelled = job.status === 'Cancelled'
  return row({
    title: nameOf(job, ' — '),
    sub: html`${isCancelled ? statusBadge(job.status) : nothing} ${formatCurrency(job.total)} · ${getPaymentStatus(job)}`,
    group: nameOf(job, ' — '),
    actions: html`<button
      type="button"
      class="btn"
      ?disabled=${!mayCollect}
      @click=${() => openCollectPayment?.(job.id)}
    >
      Collect Payment
    </button>`,
  })
}

/**
 * An empty part is dropped before joining, so that no separator stands alone.
 */
const paymentRow = ({ job, payment }: ReturnType<typeof paymentHistory<JobRecord>>[number]) =>
  row({
    title: `${formatCurrency(payment.amount)} — ${payment.label}`,
    sub: [nameOf(job, ' '), payment.method, formatShortDate(payment.date)].filter(Boolean).join(' · '),
  })
