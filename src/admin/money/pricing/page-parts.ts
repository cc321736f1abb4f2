import { jobPrice } from '../../core/slots/job-price.ts'
import { profileCards } from '../../core/slots/profile-cards.ts'
import { drawJobPrice } from './job-price.ts'
import { customerDiscounts } from './profile-discounts.ts'
import { storeCredit } from './store-credit.ts'

jobPrice.draw = drawJobPrice
profileCards.push(customerDiscounts, storeCredit)
