import { isManagerRole } from '../core/person.ts'
import { screens } from '../core/screens.ts'

export function install(): void {
  screens.openShops = async () => {
    if (isManagerRole()) (await import('./shops-pane.ts')).openShops()
  }
}
