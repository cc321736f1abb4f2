import { provideView } from '../core/views.ts'

export function install(): void {
  provideView('products', async () => (await import('./view.ts')).productsView)
}
