import type { TemplateResult } from 'lit-html'
import { num } from '../shared/rules/values/cents.ts'
import { noticeBar } from '../shared/ui/layers/notice.ts'
import { forgetTaken } from './collected.ts'
import { formatCurrency } from './format.ts'
import { passedOn, type RefusedMoney, refusedMoney } from './unsent.ts'

/** Payments that the office has to record, because the back end refused them: on a job that somebody else has by now. */
export const refusedNotices = (): TemplateResult[] => refusedMoney().map(notice)

const notice = (money: RefusedMoney) =>
  noticeBar({
    tone: 'danger',
    text: noteToOffice(money),
    action: { label: 'I told them', onPress: () => toldOffice(money) },
  })

export function noteToOffice({ row, about, reason }: RefusedMoney): string {
  const amount = `${formatCurrency(num(row.amount))} ${row.payment_type === 'Tip' ? 'tip' : row.payment_method}`
  return `${amount} for job #${about?.jobNumber ?? ''} was not saved: ${reason} Tell the office, so that it is recorded.`
}

export function toldOffice({ id, jobId }: RefusedMoney): void {
  forgetTaken(jobId, id)
  passedOn(id)
}
