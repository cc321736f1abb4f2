import { isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { followMessages, openMessageCenter } from '../../shared/messages/index.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'
import { whenEntered } from '../core/entry.ts'
import { showUnreadMessages } from '../core/frame.ts'
import { provideView } from '../core/views.ts'

const textingSheet = onDemand(() => import('./texting-sheet.ts'))

export function install(): void {
  screens.openMessageCenter = openMessageCenter
  whenEntered(() => followMessages(showUnreadMessages))
  provideView('campaigns', async () => (await import('./campaigns.ts')).campaignsView)
  screens.openTexting = async () => {
    if (isOwnerRole()) (await textingSheet())?.openTextingSheet()
  }
}
