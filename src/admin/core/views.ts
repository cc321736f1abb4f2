import { render } from 'lit-html'
import { canAccessView } from '../../shared/business/person.ts'
import { isRestMissing, waitForRest } from '../../shared/business/rest.ts'
import { dataState, onChange } from '../../shared/business/store.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'

/** The console shows one view at a time. Views load when they are first opened and draw only while they are shown. */

/** Every view with the name that menus and the window's title give it. */
export const VIEW_TITLES = {
  calendar: 'Calendar',
  jobs: 'Jobs',
  proposals: 'Proposals',
  customers: 'Customers',
  payments: 'Payments',
  employees: 'Employees',
  schedule: 'Schedule',
  timesheets: 'Timesheets',
  mileage: 'Mileage',
  products: 'Products & Services',
  giftcards: 'eGift Cards',
  discounts: 'Discounts',
  campaigns: 'Campaigns',
  activity: 'Activity',
  analytics: 'Analytics',
  preferences: 'Preferences',
  settings: 'Settings',
} as const

export type ViewName = keyof typeof VIEW_TITLES

export interface View {
  /** Draws the whole view into its section; called again whenever the working set changed. */
  draw(host: HTMLElement): void
  /** Called each time the person comes to the view, before it is drawn. */
  opened?(): void
  /** Says nothing right before all jobs and customers are there: until then people read that they are on their way. */
  needsAll?: true
}

/** The views above which the team's tab bar stands, in the order in which they stand in for each other. */
export const TEAM_VIEWS: readonly ViewName[] = ['employees', 'schedule', 'timesheets', 'mileage']

const loaders = new Map<ViewName, () => Promise<View | undefined>>()
const loaded = new Map<ViewName, View>()
let active: ViewName = 'calendar'
let onSwitch: (view: ViewName) => void = () => undefined

/** Each area says how its views are loaded. A view that nobody provides belongs to an area that is not there yet. */
export function provideView(name: ViewName, load: () => Promise<View>): void {
  loaders.set(name, onDemand(load))
}

export const activeView = () => active
export const isOpenable = (name: ViewName) => loaders.has(name) && canAccessView(name)
export const firstTeamView = () => TEAM_VIEWS.find(isOpenable)

/** The navigation marks its entries here. */
export function whenSwitched(tell: (view: ViewName) => void): void {
  onSwitch = tell
}

/** Goes to a view; one that the role may not open is ignored, whoever asks for it. */
export async function switchView(name: ViewName): Promise<void> {
  const target = name === 'employees' && !isOpenable(name) ? firstTeamView() : name
  if (!target || !isOpenable(target)) return
  active = target
  for (const section of document.querySelectorAll<HTMLElement>('[data-view-section]')) {
    section.hidden = section.dataset.viewSection !== target
  }
  onSwitch(target)
  const view = loaded.get(target) ?? (await loaders.get(target)?.())
  if (!view) return
  loaded.set(target, view)
  if (active !== target) return
  view.opened?.()
  redraw()
}

/** Draws what is on the screen. The views are hidden until the working set is there. */
export function redraw(): void {
  const view = loaded.get(active)
  if (!view || dataState.now !== 'ready') return
  const section = sectionOf(active)
  if (view.needsAll && isRestMissing()) render(waitForRest(VIEW_TITLES[active]), section)
  else view.draw(section)
}

onChange(redraw)

function sectionOf(name: ViewName): HTMLElement {
  const found = document.getElementById(`view-${name}`)
  if (found) return found
  const section = document.createElement('section')
  section.id = `view-${name}`
  section.className = 'view'
  section.dataset.viewSection = name
  document.getElementById('views')?.append(section)
  return section
}
