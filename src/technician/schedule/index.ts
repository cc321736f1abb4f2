import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { screens } from '../screens.ts'
import { views } from '../views.ts'
import { jobsView } from './jobs-view.ts'
import { todayView } from './today-view.ts'

const eventSheet = onDemand(() => import('./event-sheet.ts'))

export function install(): void {
  views.provide('today', async () => todayView)
  views.provide('alljobs', async () => jobsView)
  screens.openEvent = async (id) => (await eventSheet())?.openEvent(id)
}
