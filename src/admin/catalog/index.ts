/*
 * Registers the vehicles pane with a loader that imports its module when called.
 */
import { providePane } from '../core/slots/panes.ts'

export function install(): void {
  providePane('vehicles', async () => (await import('./vehicle-types.ts')).vehiclesPane)
}
