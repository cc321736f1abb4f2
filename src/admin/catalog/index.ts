import { providePane } from '../core/slots/panes.ts'
import { provideView } from '../core/views.ts'

export function install(): void {
  provideView('products', async () => (await import('./view.ts')).productsView)
  providePane('vehicles', async () => (await import('./vehicle-types.ts')).vehiclesPane)
}
