import { myEmployee } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { adminViews, type ConsoleView } from '../../shared/rules/settings/permissions.ts'
import { browserHistory } from '../../shared/shell/browser-history.ts'
import { type View, Views } from '../../shared/shell/views.ts'
import { goOnAt } from '../../shared/ui/layers/focus.ts'
import { isReachable } from '../../shared/ui/layers/opener.ts'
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

export const { provide: provideViews, active: activeView, redraw } = views
export const { readAgain } = views
export const { viewBefore, rememberView } = browserHistory({ active: activeView, open: switchView })

/** What had the focus as the views changed places. */
let waiting: Element | null = null

/** The navigation marks its entries here. */
export const whenSwitched = (tell: (view: ConsoleView) => void): void =>
  views.whenSwitched((view) => {
    const pressed = document.activeElement
    tell(view)
    // What stood in the view before is gone with it.
    if (!isReachable(pressed)) document.getElementById('content')?.focus({ preventScroll: true })
    waiting = document.activeElement
  })

/**
 * Whoever works by the keyboard goes on in the view that opened, and hears its name: not with the rest of the menu. In a
 * row of tabs the arrow keys lead on.
 */
export async function switchView(view: ConsoleView): Promise<void> {
  const before = activeView()
  await views.open(view)
  // Another one may stand in for it.
  const now = activeView()
  const isFree = waiting !== document.body && waiting?.role !== 'tab' && waiting === document.activeElement
  const heading = document.querySelector<HTMLElement>(`#view-${now} h1`)
  if (now !== before && isFree && isReachable(heading)) goOnAt(heading)
}

export const firstTeamView = () => TEAM_VIEWS.find(isOpenable)
