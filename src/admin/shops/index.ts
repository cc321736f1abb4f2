import { isManagerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'

const shopsPane = onDemand(() => import('./shops-pane.ts'))

export function install(): void {
  screens.openShops = async () => {
    if (isManagerRole()) (await shopsPane())?.openShops()
  }
}
