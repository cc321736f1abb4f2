/*
 * Registers the activity view by name, with its code imported on demand.
 */
import { provideView } from '../core/views.ts'

export function install(): void {
  provideView('activity', async () => (await import('./view.ts')).activityView)
}
