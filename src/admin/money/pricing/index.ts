import { screens } from '../../../shared/business/screens.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'
import { providePageParts } from '../../core/slots/page-parts.ts'
import { providePane } from '../../core/slots/panes.ts'

const adjustments = onDemand(() => import('./adjustments.ts'))

/** What changes the price of a job: discounts, fees, tax and referrals; and the customers' store credit. */
export function install(): void {
  providePageParts(() => import('./page-parts.ts'))
  screens.returnCredit = async (jobId, paymentId) => (await adjustments())?.returnToCredit(jobId, paymentId)
  providePane('adjust', async () => (await import('./price-preferences.ts')).pricePane)
}
