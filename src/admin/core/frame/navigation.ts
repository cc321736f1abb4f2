import { screens } from '../../../shared/business/screens.ts'
import type { ConsoleView } from '../../../shared/rules/settings/permissions.ts'
import type { ShellEntry } from '../../../shared/shell/options.ts'
import { hasPane, type PaneKey } from '../slots/panes.ts'
import { VIEW_TITLES } from '../view-titles.ts'
import { activeView, firstTeamView, isOpenable, switchView, TEAM_VIEWS, viewBefore } from '../views.ts'

/** The entries of all menus and where they lead. Only what the role may open is shown. */

/** A view, or a shortcut to a part of one. */
type Destination = ConsoleView | 'virtualshop'

interface Entry extends ShellEntry {
  view: Destination
}

type Menu = 'sections' | 'manage' | 'foot'

/** The menu that leads to each, in the order of its entries; null where none does. */
const MENUS: Record<Destination, [menu: Menu, icon: Entry['icon']] | null> = {
  calendar: ['sections', 'cal'],
  jobs: ['sections', 'jobs'],
  proposals: ['sections', 'estimate'],
  customers: ['sections', 'users'],
  payments: ['sections', 'card'],
  employees: ['manage', 'team'],
  // Tabs above the employees.
  schedule: null,
  timesheets: null,
  mileage: null,
  products: ['manage', 'tag'],
  virtualshop: ['manage', 'shop'],
  giftcards: ['manage', 'gift'],
  discounts: ['manage', 'discount'],
  campaigns: ['manage', 'megaphone'],
  activity: ['manage', 'activity'],
  analytics: ['manage', 'chart'],
  preferences: ['manage', 'filter'],
  settings: ['foot', 'settings'],
}

function entriesOf(menu: Menu): readonly Entry[] {
  return (Object.keys(MENUS) as Destination[]).flatMap((view) => {
    const [found, icon] = MENUS[view] ?? []
    if (!icon || found !== menu) return []
    return { view, label: view === 'virtualshop' ? 'Virtual Shop' : VIEW_TITLES[view], icon }
  })
}

export const SECTIONS = entriesOf('sections')
export const MANAGE = entriesOf('manage')
export const FOOT = entriesOf('foot')

/** Somebody without the team list still reaches the first team view that they may open. */
const canSeeTeam = () => firstTeamView() !== undefined

const canOpenPane = (key: PaneKey) => isOpenable('preferences') && hasPane(key)

export function canGoTo(view: string): boolean {
  if (view === 'employees') return canSeeTeam()
  if (view === 'virtualshop') return canOpenPane('shop')
  return isOpenable(view as ConsoleView)
}

export function goToView(view: string): void {
  if (view !== 'virtualshop') void switchView(view as ConsoleView)
  else if (canOpenPane('shop')) screens.openPreferences?.('shop')
}

/** What the business card opens, for those who may change it. */
export function businessInfoOpener(): (() => void) | undefined {
  return canOpenPane('business') ? () => screens.openPreferences?.('business') : undefined
}

/** The entry that stands for a view: all team views stand under "Employees". */
export const entryOf = (view: ConsoleView): ConsoleView => (TEAM_VIEWS.includes(view) ? 'employees' : view)
export const isCurrent = (view: string) => view === entryOf(activeView())

/** Where people arrive: the view that they reloaded, else the calendar, else the first section that is there for them. */
export function openFirstView(): void {
  const before = viewBefore()
  if (before && isOpenable(before)) return void switchView(before)
  const first = [...SECTIONS, ...MANAGE, ...FOOT].find((entry) => entry.view !== 'virtualshop' && canGoTo(entry.view))
  if (first) goToView(first.view)
}
