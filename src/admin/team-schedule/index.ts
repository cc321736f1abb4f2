/*
 * Registers the schedule view through a loader that imports its code on demand.
 */
import { provideView } from '../core/views.ts'

export function install(): void {
  provideView('schedule', async () => (await import('./schedule-view.ts')).scheduleView)
}
