/*
 * Registers the shops pane and the opener of the shops sheet, loading their code on first need.
 */
import { isOwnerOrManager } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { providePane } from '../core/slots/panes.ts'

const shopsSheet = onDemand(() => import('./shops-pane.ts'))

export function install(): void {
  providePane('shops', async () => (await import('./shops-pane.ts')).shopsPane)
  screens.openShops = async () => {
    // For anyone else the call ends quietly, before any code is loaded.
    if (isOwnerOrManager()) (await shopsSheet())?.openShops()
  }
}
