import { nothing } from 'lit-html'
import { changed } from '../../shared/business/store.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'
import { provideJobCard, SIDE } from '../core/job-page-cards.ts'
import { provideView } from '../core/views.ts'

let jobPay: typeof import('./job-pay.ts') | undefined

/** As a rule it is there before the first job page opens. */
const loadJobPay = onDemand(async () => {
  jobPay = await import('./job-pay.ts')
  changed()
})
/** Each page that opens may try it once. */
let isAskedFor = false

export function install(): void {
  provideView('mileage', async () => (await import('./mileage.ts')).mileageView)
  provideJobCard({
    order: SIDE + 5,
    draw(job) {
      if (!jobPay && !isAskedFor) void loadJobPay()
      isAskedFor = true
      return jobPay?.jobPayCard(job) ?? nothing
    },
    left() {
      isAskedFor = false
      jobPay?.leaveJobPay()
    },
  })
}
