/*
 * Registers the analytics view by name, with its code imported on demand.
 */
import { provideView } from '../core/views.ts'

export function install(): void {
  provideView('analytics', async () => (await import('./view.ts')).analyticsView)
}
