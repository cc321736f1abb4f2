import { screens } from '../core/screens.ts'
import { provideView } from '../core/views.ts'

/** The job page and the one way to change a job's status. */
export function install(): void {
  screens.openJob = async (id, section) => (await import('./job-page.ts')).openJob(id, section)
  screens.openStatusPicker = async (id) => (await import('./status-picker.ts')).openStatusPicker(id)
  provideView('jobs', async () => (await import('./jobs-list.ts')).jobsView)
  screens.openJobsOf = async (customerId) => (await import('./jobs-list.ts')).openJobsOf(customerId)
}
