import { onDemand } from '../core/on-demand.ts'
import { isManagerRole } from '../core/person.ts'
import { screens } from '../core/screens.ts'

const shopsPane = onDemand(() => import('./shops-pane.ts'))

export function install(): void {
  screens.openShops = async () => {
    if (isManagerRole()) (await shopsPane())?.openShops()
  }
}
