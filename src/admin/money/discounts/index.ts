/*
 * Registers the discounts view with a loader that imports its module when called.
 */
import { provideView } from '../../core/views.ts'

export function install(): void {
  provideView('discounts', async () => (await import('./view.ts')).discountsView)
}
