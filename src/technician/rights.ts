import { currentRole } from '../shared/business/person.ts'
import { currentPrefs } from '../shared/business/preferences.ts'
import { techFlags } from '../shared/rules/settings/permissions.ts'

/** What the signed-in person's role may do in this app. */
export const rights = () => techFlags(currentPrefs.roles, currentRole())
