/*
 * Decides which add actions are offered, from one table that ties each button to the permission it
 * needs and the screen opener it calls. Role, matrix and screens come in as arguments, so the rule
 * can be tested without a page or a signed-in person. Filtering keeps the order of the table,
 * which is therefore the order of the menus.
 */
import type { Screens } from '../../../shared/business/screens.ts'
import * as TovrenaPerms from '../../../shared/rules/settings/permissions.ts'
import type { ShellAction } from '../../../shared/shell/options.ts'

/** What the Add buttons of the desktop and of the phone shell create, and who may. */

type Opener =
  'openNewJob' | 'openNewEstimate' | 'openNewEvent' | 'openNewCustomer' | 'openPaymentPicker' | 'openNewGiftCard'

interface AddAction extends ShellAction {
  needs: TovrenaPerms.Action
  opener: Opener
}

export const ADD_ACTIONS: readonly AddAction[] = [
  { action: 'quote-job', label: 'Quote / Job', icon: 'jobs', needs: 'newJob', opener: 'openNewJob' },
  { action: 'proposal', label: 'Proposal', icon: 'estimate', needs: 'newEstimate', opener: 'openNewEstimate' },
  { action: 'event', label: 'Event', icon: 'cal', needs: 'saveEvent', opener: 'openNewEvent' },
  { action: 'customer', label: 'Customer', icon: 'users', needs: 'newCustomer', opener: 'openNewCustomer' },
  { action: 'payment', label: 'Payment', icon: 'card', needs: 'recordPayment', opener: 'openPaymentPicker' },
  { action: 'giftcard', label: 'eGift Card', icon: 'gift', needs: 'newGiftCard', opener: 'openNewGiftCard' },
]

/** The actions that a role may use and whose screens are there. */
export function addActionsFor(
  role: string,
  matrix: TovrenaPerms.PermissionMatrix,
  available: Partial<Screens>,
): ShellAction[] {
  // Both conditions must hold. With only openNewJob present, an Owner gets quote-job alone, as the
  // other rows fail before mayDo is asked.
  return ADD_ACTIONS.filter(
    ({ needs, opener }) => available[opener] !== undefined && TovrenaPerms.mayDo(matrix, role, needs),
  )
}
