import type { TemplateResult } from 'lit-html'
import { findJob } from '../shared/business/store.ts'
import { balanceDue } from '../shared/rules/money/job-balance.ts'
import { num } from '../shared/rules/values/cents.ts'
import { noticeBar } from '../shared/ui/layers/notice.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { busyClick } from '../shared/ui/page/busy.ts'
import { confirm } from '../shared/ui/sheet/edit-sheet/confirm.ts'
import { countAgain, forgetTaken } from './collected.ts'
import { formatCurrency } from './format.ts'
import { passedOn, type RefusedMoney, refusedMoney, sendAgain } from './unsent.ts'

/**
 * Payments that the back end refused: the right to them was missing, or somebody else has the job by now. They can be sent
 * again, or the office records them.
 */
export const refusedNotices = (ofJob?: string): TemplateResult[] =>
  refusedMoney()
    .filter(({ jobId }) => !ofJob || jobId === ofJob)
    .map(notice)

const notice = (money: RefusedMoney) =>
  noticeBar({
    tone: 'danger',
    text: noteToOffice(money),
    actions: [
      { label: 'Send again', onPress: busyClick(() => sendMoneyAgain(money)) },
      { label: 'I told them', onPress: () => toldOffice(money) },
    ],
  })

const nameOf = ({ row, about }: RefusedMoney) =>
  `${formatCurrency(num(row.amount))} ${row.payment_type === 'Tip' ? 'tip' : row.payment_method} for job #${about?.jobNumber ?? ''}`

export const noteToOffice = (money: RefusedMoney) =>
  `${nameOf(money)} was not saved: ${money.reason} Tell the office, so that it is recorded.`

export async function sendMoneyAgain(money: RefusedMoney): Promise<void> {
  if (!(await isStillDue(money))) return
  const outcome = await sendAgain(money)
  if (outcome === 'kept') countAgain(money.jobId)
  if (outcome === 'stored') showToast(`${nameOf(money)} was saved.`, 'success')
}

/** It may have been recorded in another way meanwhile, such as by a second Collect Payment. */
async function isStillDue({ jobId, row }: RefusedMoney): Promise<boolean> {
  const due = balanceDue(findJob(jobId) ?? { total: row.amount })
  if (row.payment_type === 'Tip' || due >= num(row.amount)) return true
  return confirm({
    title: `Only ${formatCurrency(due)} is due by now`,
    message: 'This payment may have been recorded already.',
    confirmLabel: 'Send again',
  })
}

export function toldOffice({ id, jobId }: RefusedMoney): void {
  forgetTaken(jobId, id)
  passedOn(id)
}
