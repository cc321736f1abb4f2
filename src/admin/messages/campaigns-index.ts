/*
 * Offers the campaigns view and the texting sheet to the rest of the app, importing either only on
 * demand; the sheet opens for the owner role alone.
 */
import { isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'
import { provideView } from '../core/views.ts'

const textingSheet = onDemand(() => import('./texting-sheet.ts'))

export function install(): void {
  provideView('campaigns', async () => (await import('./campaigns.ts')).campaignsView)
  screens.openTexting = async () => {
    if (isOwnerRole()) (await textingSheet())?.openTextingSheet()
  }
}
