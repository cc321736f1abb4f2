/*
 * Connects gift cards to the admin app: opening the form for a new one, alerts for unseen sales
 * and, after entry, following the sales.
 */
import { screens } from '../../../shared/business/screens.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'
import { whenEntered } from '../../core/entry.ts'
import { provideAlerts } from '../../core/slots/alerts.ts'
import { followSales, newSales, saleAlerts } from './sales.ts'

/**
 * Imported on demand; if that yields nothing, the optional call below does nothing.
 */
const form = onDemand(() => import('./form.ts'))

/** Gift cards: given, sold, used up, and what becomes of their money. */
export function install(): void {
  screens.openNewGiftCard = async () => (await form())?.openGiftCardForm()
  provideAlerts({
    id: 'gift-sales',
    title: 'New Gift Card Sales',
    view: 'giftcards',
    ids: () => newSales().map(({ id }) => id),
    cards: saleAlerts,
  })
  whenEntered(followSales)
}
