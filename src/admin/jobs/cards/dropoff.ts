/*
 * Draws the card on the vehicle of a shop job from two parts, what was recorded and the buttons
 * for the next steps. Both are built from the same options, which join the shop job's defaults
 * with what this page adds. If neither part has anything to show, the card is left out.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { canDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { getPaymentStatus } from '../../../shared/rules/money/job-balance.ts'
import { recordedRows, type ShopJobOptions, stepButtons } from '../../../shared/schedule/dropoff-block.ts'
import { shopJobOptions } from '../../../shared/schedule/shop-job.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { readActivity } from './activity.ts'

/** The vehicle of a shop job: when it came, when it left, and what comes next. */
export function dropoffCard(job: JobRecord): TemplateResult | typeof nothing {
  // What stands after the spread wins over the job's own options. quietReady is true only while
  // money can still be collected here: the payment screen exists, the person may record payments
  // and the job isn't paid in full.
  const options: ShopJobOptions = {
    ...shopJobOptions(job),
    quietReady:
      screens.openCollectPayment !== undefined &&
      canDo('payments', 'create') &&
      getPaymentStatus(job) !== 'Paid in Full',
    // A marked step is followed by a new reading of the log, so that the activity card can show
    // it.
    onMarked: () => readActivity(job),
  }
  const recorded = recordedRows(options)
  const buttons = stepButtons(options)
  // Compared with nothing itself, because lit's marker is a symbol and would pass a truth test.
  if (recorded === nothing && buttons === nothing) return nothing
  return card({ title: 'Drop-off & pickup', level: 3 }, html`${recorded} ${buttons}`)
}
