import { screens } from '../../shared/business/screens.ts'
import { followMessages, openMessageCenter } from '../../shared/messages/index.ts'
import { whenEntered } from '../core/entry.ts'
import { showUnreadMessages } from '../core/own-status.ts'
import { providePane } from '../core/slots/panes.ts'
import { provideView } from '../core/views.ts'

export function install(): void {
  screens.openMessageCenter = openMessageCenter
  whenEntered(() => followMessages(showUnreadMessages))
  provideView('campaigns', async () => (await import('./campaigns.ts')).campaignsView)
  providePane('sms', async () => (await import('./texting.ts')).textingPane)
}
