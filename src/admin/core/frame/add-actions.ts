/*
 * Builds the desktop's add button and carries out a picked action, for that button and for the
 * shell alike. The offer is worked out anew from role, preferences and screens at each call.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentRole } from '../../../shared/business/person.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { screens } from '../../../shared/business/screens.ts'
import { menuButton } from '../../../shared/ui/layers/menu-button.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { switchView } from '../views.ts'
import { ADD_ACTIONS, addActionsFor } from './add-action-rules.ts'

/**
 * An empty role gets an empty list, without asking the permission rules.
 */
export const myAddActions = () => (currentRole() ? addActionsFor(currentRole(), currentPrefs.roles, screens) : [])

export async function runFabAction(name: string): Promise<void> {
  const chosen = ADD_ACTIONS.find(({ action }) => action === name)
  if (!chosen) return
  // Gift cards are made on their own view.
  if (name === 'giftcard') await switchView('giftcards')
  // The opener is read at the time of the pick and after any switch of view; if the area has
  // registered none, nothing opens.
  screens[chosen.opener]?.()
}

/** Stands in the desktop's bar, where it covers nothing. */
export function addButton(): TemplateResult | typeof nothing {
  const actions = myAddActions()
  if (actions.length === 0) return nothing
  return menuButton({
    id: 'fab-main',
    className: 'btn-primary fr-add',
    label: 'Create new',
    content: html`${icon('plus')}<span>Create new</span>`,
    items: actions.map(({ action, label, icon }) => ({ label, icon, onPick: () => void runFabAction(action) })),
  })
}
