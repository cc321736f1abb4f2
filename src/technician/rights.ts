import { currentRole } from '../shared/business/person.ts'
import { currentPrefs } from '../shared/business/preferences.ts'
import { techFlags } from '../shared/rules/settings/permissions.ts'
import type { ViewName } from './views.ts'

/** What the signed-in person's role may do in this app. */
export const rights = () => techFlags(currentPrefs.roles, currentRole())

/** The others are there for a role that has their tab. */
const IS_OPEN_TO_ALL: Record<ViewName, boolean> = {
  today: true,
  alljobs: false,
  customers: false,
  payments: false,
  mypay: true,
  profile: true,
}

export const canSeeView = (view: ViewName) => IS_OPEN_TO_ALL[view] || rights().tabs.includes(view)
