import { myEmployee } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { adminViews, type ConsoleView } from '../../shared/rules/settings/permissions.ts'
import { browserHistory } from '../../shared/shell/browser-history.ts'
import { type View, Views } from '../../shared/shell/views.ts'
import { VIEW_TITLES } from './view-titles.ts'

/** Which views there are, and who may open them, says `VIEW_NEEDS` in src/shared/rules/settings/permissions.ts. */

export type { View }

/** The views above which the team's tab bar stands, in the order in which they stand in for each other. */
export const TEAM_VIEWS: readonly ConsoleView[] = ['employees', 'schedule', 'timesheets', 'mileage']

export function isOpenable(view: ConsoleView): boolean {
  const person = myEmployee()
  return person !== null && adminViews(currentPrefs.roles, person.role).includes(view)
}

const views: Views<ConsoleView> = new Views({
  titles: VIEW_TITLES,
  first: 'calendar',
  isOpenable,
  insteadOf: (name) => (name === 'employees' ? firstTeamView() : undefined),
})

export const { provide: provideViews, active: activeView, open: switchView, redraw } = views
export const { readAgain, whenSwitched } = views
export const { viewBefore, rememberView } = browserHistory(views)
export const firstTeamView = () => TEAM_VIEWS.find(isOpenable)
