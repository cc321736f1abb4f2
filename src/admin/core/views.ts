import { canAccessView } from '../../shared/business/person.ts'
import { dataState, onChange } from '../../shared/business/store.ts'
import { onDemand } from '../../shared/ui/on-demand.ts'

/** The console shows one view at a time. Views load when they are first opened and draw only while they are shown. */

export type ViewName =
  | 'calendar'
  | 'jobs'
  | 'proposals'
  | 'customers'
  | 'payments'
  | 'employees'
  | 'schedule'
  | 'timesheets'
  | 'mileage'
  | 'products'
  | 'giftcards'
  | 'discounts'
  | 'campaigns'
  | 'activity'
  | 'analytics'
  | 'preferences'
  | 'settings'

export interface View {
  /** Draws the whole view into its section; called again whenever the working set changed. */
  draw(host: HTMLElement): void
  /** Called each time the person comes to the view, before it is drawn. */
  opened?(): void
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
  if (view && dataState.now === 'ready') view.draw(sectionOf(active))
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
