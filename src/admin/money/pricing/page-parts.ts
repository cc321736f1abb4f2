/*
 * Registers, simply by being imported, the price block of a job and two cards on the customer's
 * profile.
 */
import { provideJobPrice } from '../../core/slots/job-price.ts'
import { provideProfileCard } from '../../core/slots/profile-cards.ts'
import { drawJobPrice } from './job-price.ts'
import { customerDiscounts } from './profile-discounts.ts'
import { storeCredit } from './store-credit.ts'

provideJobPrice(drawJobPrice)
provideProfileCard(customerDiscounts)
provideProfileCard(storeCredit)
