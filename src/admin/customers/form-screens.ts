import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'

const form = onDemand(() => import('./form.ts'))

/** The one form for new and known customers. */
export function install(): void {
  screens.openNewCustomer = async () => (await form())?.openNewCustomer()
  screens.openEditCustomer = async (id) => (await form())?.openEditCustomer(id)
}
