/*
 * Puts the functions that open customers and vehicles into the shared screens, and fetches their
 * modules on demand.
 */
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { loadPageParts } from '../core/slots/page-parts.ts'

const profile = onDemand(async () => {
  // The page parts have to be there before the profile's module is loaded, so the two are not
  // fetched side by side.
  await loadPageParts()
  return import('./profile/profile.ts')
})
const form = onDemand(() => import('./form.ts'))
const vehicles = onDemand(() => import('../../shared/vehicles/screen.ts'))

export function install(): void {
  screens.openCustomer = async (id) => (await profile())?.openCustomer(id)
  screens.openNewCustomer = async (prefill) => (await form())?.openNewCustomer(prefill)
  screens.openEditCustomer = async (id) => (await form())?.openEditCustomer(id)
  screens.openVehicle = async (options) => (await vehicles())?.openVehicle(options) ?? []
}
