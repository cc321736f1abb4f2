import { isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'
import { jobPrice } from '../core/job-price.ts'
import { profileCards } from '../core/profile-cards.ts'
import { adjustments, drawJobPrice } from './job-price.ts'
import { customerDiscounts } from './profile-discounts.ts'
import { storeCredit } from './store-credit.ts'

const preferences = onDemand(() => import('./price-preferences.ts'))

/** What changes the price of a job: discounts, fees, tax and referrals; and the customers' store credit. */
export function install(): void {
  jobPrice.draw = drawJobPrice
  profileCards.push(customerDiscounts, storeCredit)
  screens.returnCredit = async (jobId, paymentId) => (await adjustments())?.returnToCredit(jobId, paymentId)
  screens.openPricePreferences = async () => {
    if (isOwnerRole()) (await preferences())?.openPricePreferences()
  }
}
