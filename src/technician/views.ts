import { browserHistory } from '../shared/shell/browser-history.ts'
import type { ShellEntry } from '../shared/shell/options.ts'
import { Views } from '../shared/shell/views.ts'
import { rights } from './rights.ts'

/** The app's views, each with its entry in a menu. Only what the role may open is shown. */

export const SECTIONS = [
  { view: 'today', label: 'Today', icon: 'cal' },
  { view: 'alljobs', label: 'Jobs', icon: 'jobs' },
  { view: 'customers', label: 'Customers', icon: 'users' },
  { view: 'payments', label: 'Payments', icon: 'card' },
] as const satisfies ShellEntry[]

export const MANAGE = [
  { view: 'mypay', label: 'My pay', icon: 'receipt' },
  { view: 'profile', label: 'My profile', icon: 'user' },
] as const satisfies ShellEntry[]

const ENTRIES = [...SECTIONS, ...MANAGE]

export type ViewName = (typeof ENTRIES)[number]['view']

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

export const views = new Views<ViewName>({
  titles: Object.fromEntries(ENTRIES.map(({ view, label }) => [view, label])) as Record<ViewName, string>,
  first: 'today',
  isOpenable: canSeeView,
  insteadOf: () => 'today',
})
export const { viewBefore, rememberView } = browserHistory(views)
