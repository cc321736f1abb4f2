/*
 * Sets `screens.openEvent`, which loads the sheet's module before it opens the event.
 */
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { screens } from '../screens.ts'

const eventSheet = onDemand(() => import('./event-sheet.ts'))

export function install(): void {
  screens.openEvent = async (id) => (await eventSheet())?.openEvent(id)
}
