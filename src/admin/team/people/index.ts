/*
 * Registers the employees view, whose code loads only on demand.
 */
import { provideView } from '../../core/views.ts'

export function install(): void {
  provideView('employees', async () => (await import('./list.ts')).peopleView)
}
