import type { Screens } from '../../../shared/business/screens.ts'
import * as TovrenaPerms from '../../../shared/rules/settings/permissions.ts'
import type { ShellAction } from '../../../shared/shell/options.ts'

/** What the Add buttons of the desktop and of the phone shell create, and who may. */

type Opener =
  'openNewJob' | 'openNewEstimate' | 'openNewEvent' | 'openNewCustomer' | 'openPaymentPicker' | 'openNewGiftCard'

interface AddAction extends ShellAction {
  /** The group of records in which the role must be allowed to create. */
  group: string
  opener: Opener
}

export const ADD_ACTIONS: readonly AddAction[] = [
  { action: 'quote-job', label: 'Quote / Job', icon: 'jobs', group: 'jobs', opener: 'openNewJob' },
  { action: 'proposal', label: 'Proposal', icon: 'estimate', group: 'proposals', opener: 'openNewEstimate' },
  { action: 'event', label: 'Event', icon: 'cal', group: 'events', opener: 'openNewEvent' },
  { action: 'customer', label: 'Customer', icon: 'users', group: 'customers', opener: 'openNewCustomer' },
  { action: 'payment', label: 'Payment', icon: 'card', group: 'payments', opener: 'openPaymentPicker' },
  { action: 'giftcard', label: 'eGift Card', icon: 'gift', group: 'giftcards', opener: 'openNewGiftCard' },
]

/** The actions that a role may use and whose screens are there. */
export function addActionsFor(
  role: string,
  matrix: TovrenaPerms.PermissionMatrix,
  available: Partial<Screens>,
): ShellAction[] {
  return ADD_ACTIONS.filter(
    ({ action, group, opener }) =>
      available[opener] !== undefined &&
      TovrenaPerms.can(matrix, role, group, 'create') &&
      (action !== 'event' || role === 'Owner' || role === 'Manager'),
  )
}
