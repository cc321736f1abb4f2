import { isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'
import { providePageParts } from '../core/page-parts.ts'

const adjustments = onDemand(() => import('./adjustments.ts'))
const preferences = onDemand(() => import('./price-preferences.ts'))

/** What changes the price of a job: discounts, fees, tax and referrals; and the customers' store credit. */
export function install(): void {
  providePageParts(() => import('./page-parts.ts'))
  screens.returnCredit = async (jobId, paymentId) => (await adjustments())?.returnToCredit(jobId, paymentId)
  screens.openPricePreferences = async () => {
    if (isOwnerRole()) (await preferences())?.openPricePreferences()
  }
}
