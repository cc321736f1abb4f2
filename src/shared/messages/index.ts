import { canDo } from '../business/person.ts'
import { isTeamKey } from '../rules/messages/conversations.ts'
import { onDemand } from '../ui/layers/on-demand.ts'

export { followMessages } from './unread.ts'

const center = onDemand(() => import('./center.ts'))

/** Opens the message center, on a conversation if one is named. Conversations with customers need the right to see them. */
export function openMessageCenter(thread?: string): boolean {
  if (thread && !isTeamKey(thread) && !canDo('messages', 'view')) return false
  void center().then((loaded) => loaded?.open({ thread }))
  return true
}
