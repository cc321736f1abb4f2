import { isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'
import { providePane } from '../core/panes.ts'
import { provideView } from '../core/views.ts'

const hub = onDemand(() => import('./hub.ts'))

export function install(): void {
  provideView('preferences', async () => (await import('./hub.ts')).preferencesView)
  screens.openPreferences = async (section) => {
    if (isOwnerRole()) await (await hub())?.openPreferences(section)
  }
  providePane('locale', async () => (await import('./panes/locale.ts')).localePane)
  providePane('team', async () => (await import('./panes/team.ts')).teamPane)
}
