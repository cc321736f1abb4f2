import { screens } from '../core/screens.ts'

export function install(): void {
  screens.openCustomer = async (id) => (await import('./customer-card.ts')).openCustomer(id)
}
