import { browserHistory } from '../shared/shell/browser-history.ts'
import type { ShellEntry } from '../shared/shell/options.ts'
import { Views } from '../shared/shell/views.ts'
import { canSeeView } from './rights.ts'

/** The app's views, and the menus that lead to them. Only what the role may open and what is there is shown. */

const TITLES = {
  today: 'Today',
  alljobs: 'Jobs',
  customers: 'Customers',
  payments: 'Payments',
  mypay: 'My pay',
  profile: 'My profile',
} as const

export type ViewName = keyof typeof TITLES

export const views = new Views<ViewName>({
  titles: TITLES,
  first: 'today',
  isAllowed: canSeeView,
  insteadOf: () => 'today',
})
export const { viewBefore, rememberView } = browserHistory(views)

const entry = (view: ViewName, icon: ShellEntry['icon']): ShellEntry => ({ view, label: TITLES[view], icon })

export const SECTIONS = [
  entry('today', 'cal'),
  entry('alljobs', 'jobs'),
  entry('customers', 'users'),
  entry('payments', 'card'),
]
export const MANAGE = [entry('mypay', 'receipt'), entry('profile', 'user')]
