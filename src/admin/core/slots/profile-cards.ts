import type { nothing, TemplateResult } from 'lit-html'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'

type ProfileCard = (customer: CustomerRecord) => TemplateResult | typeof nothing

export const profileCards: ProfileCard[] = []

/** Puts a card on a customer's profile, above the recent jobs. It is drawn anew whenever the working set changed. */
export function provideProfileCard(card: ProfileCard): void {
  profileCards.push(card)
}
