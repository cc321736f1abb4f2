import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'

const customerCard = onDemand(() => import('./customer-card.ts'))
const vehicles = onDemand(() => import('../../shared/vehicles/screen.ts'))

export function install(): void {
  screens.openCustomer = async (id) => (await customerCard())?.openCustomer(id)
  screens.openVehicle = async (options) => (await vehicles())?.openVehicle(options) ?? []
}
