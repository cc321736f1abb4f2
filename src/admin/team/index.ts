import { providePageParts } from '../core/slots/page-parts.ts'
import { provideView } from '../core/views.ts'

export function install(): void {
  provideView('timesheets', async () => (await import('./timesheets/page.ts')).timesheetsView)
  provideView('mileage', async () => (await import('./mileage.ts')).mileageView)
  providePageParts(() => import('./page-parts.ts'))
}
