/*
 * Connects messaging to the admin: the message center for other areas, the following of messages
 * once somebody has entered, and the texting pane, imported when needed.
 */
import { screens } from '../../shared/business/screens.ts'
import { followMessages, openMessageCenter } from '../../shared/messages/index.ts'
import { whenEntered } from '../core/entry.ts'
import { showUnreadMessages } from '../core/own-status.ts'
import { providePane } from '../core/slots/panes.ts'

export function install(): void {
  screens.openMessageCenter = openMessageCenter
  whenEntered(() => followMessages(showUnreadMessages))
  providePane('sms', async () => (await import('./texting.ts')).textingPane)
}
