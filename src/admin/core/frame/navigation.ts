import { screens } from '../../../shared/business/screens.ts'
import type { ShellEntry } from '../../../shared/shell/options.ts'
import { hasPane, type PaneKey } from '../slots/panes.ts'
import {
  activeView,
  firstTeamView,
  isOpenable,
  switchView,
  TEAM_VIEWS,
  VIEW_TITLES,
  type ViewName,
  viewBefore,
} from '../views.ts'

/** The entries of all menus and where they lead. Only what the role may open and what is there is shown. */

/** A view, or a shortcut to a part of one. */
type Destination = ViewName | 'virtualshop'

interface Entry extends ShellEntry {
  view: Destination
}

const entry = (view: ViewName, icon: Entry['icon']): Entry => ({ view, label: VIEW_TITLES[view], icon })

export const SECTIONS: readonly Entry[] = [
  entry('calendar', 'cal'),
  entry('jobs', 'jobs'),
  entry('proposals', 'estimate'),
  entry('customers', 'users'),
  entry('payments', 'card'),
]

export const MANAGE: readonly Entry[] = [
  entry('employees', 'team'),
  entry('products', 'tag'),
  { view: 'virtualshop', label: 'Virtual Shop', icon: 'shop' },
  entry('giftcards', 'gift'),
  entry('discounts', 'discount'),
  entry('campaigns', 'megaphone'),
  entry('activity', 'activity'),
  entry('analytics', 'chart'),
  entry('preferences', 'filter'),
]

export const FOOT: readonly Entry[] = [entry('settings', 'settings')]

export const TEAM_TABS: readonly { view: ViewName; label: string }[] = [
  { view: 'employees', label: 'Team' },
  { view: 'schedule', label: 'Schedule' },
  { view: 'timesheets', label: 'Timesheets' },
  { view: 'mileage', label: 'Mileage' },
]

/** Somebody without the team list still reaches the first team view that they may open. */
export const canSeeTeam = () => firstTeamView() !== undefined

const canOpenPane = (key: PaneKey) => isOpenable('preferences') && hasPane(key)

export function canGoTo(view: string): boolean {
  if (view === 'employees') return canSeeTeam()
  if (view === 'virtualshop') return canOpenPane('shop')
  return isOpenable(view as ViewName)
}

export function goToView(view: string): void {
  if (view !== 'virtualshop') void switchView(view as ViewName)
  else if (canOpenPane('shop')) screens.openPreferences?.('shop')
}

/** What the business card opens, for those who may change it. */
export function businessInfoOpener(): (() => void) | undefined {
  return canOpenPane('business') ? () => screens.openPreferences?.('business') : undefined
}

/** The entry that stands for a view: all team views stand under "Employees". */
export const entryOf = (view: ViewName): ViewName => (TEAM_VIEWS.includes(view) ? 'employees' : view)
export const isCurrent = (view: string) => view === entryOf(activeView())

/** Where people arrive: the view that they reloaded, else the calendar, else the first section that is there for them. */
export function openFirstView(): void {
  const before = viewBefore()
  if (before && isOpenable(before)) return void switchView(before)
  const first = [...SECTIONS, ...MANAGE, ...FOOT].find((entry) => entry.view !== 'virtualshop' && canGoTo(entry.view))
  if (first) goToView(first.view)
}
