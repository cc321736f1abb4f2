/*
 * Lists what the person may add and runs the action that was picked, by its name.
 */
import { currentRole } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { screens } from '../../shared/business/screens.ts'
import { ADD_ACTIONS, addActionsFor } from './add-action-rules.ts'
import { switchView } from './views.ts'

/**
 * Without a role the list is empty.
 */
export const myAddActions = () => (currentRole() ? addActionsFor(currentRole(), currentPrefs.roles, screens) : [])

export async function runFabAction(name: string): Promise<void> {
  const chosen = ADD_ACTIONS.find(({ action }) => action === name)
  if (!chosen) return
  // Gift cards are made on their own view.
  if (name === 'giftcard') await switchView('giftcards')
  // Does nothing when no screen is registered under that opener.
  screens[chosen.opener]?.()
}
