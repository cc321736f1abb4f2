import { onDemand } from '../core/on-demand.ts'
import { screens } from '../core/screens.ts'

const customerCard = onDemand(() => import('./customer-card.ts'))

export function install(): void {
  screens.openCustomer = async (id) => (await customerCard())?.openCustomer(id)
}
