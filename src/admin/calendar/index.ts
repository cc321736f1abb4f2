import { provideView } from '../core/views.ts'
import { calendarView } from './calendar-view.ts'

/** The first thing that people see, so it comes with the page. */
export function install(): void {
  provideView('calendar', async () => calendarView)
}
