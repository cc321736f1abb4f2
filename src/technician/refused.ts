import type { TemplateResult } from 'lit-html'
import { num } from '../shared/rules/values/cents.ts'
import { noticeBar } from '../shared/ui/layers/notice.ts'
import { formatCurrency } from './format.ts'
import { forgetTaken } from './taken.ts'
import { passedOn, type RefusedMoney, refusedMoney } from './unsent.ts'

/** Payments that the office has to record, because the back end refused them: on a job that somebody else has by now. */
export const refusedNotices = (): TemplateResult[] => refusedMoney().map(notice)

function notice({ id, jobId, row, about, reason }: RefusedMoney): TemplateResult {
  const amount = `${formatCurrency(num(row.amount))} ${row.payment_type === 'Tip' ? 'tip' : row.payment_method}`
  return noticeBar({
    tone: 'danger',
    text: `${amount} for job #${about?.jobNumber ?? ''} was not saved: ${reason} Tell the office, so that it is recorded.`,
    action: {
      label: 'I told them',
      onPress: () => {
        forgetTaken(jobId, id)
        passedOn(id)
      },
    },
  })
}
