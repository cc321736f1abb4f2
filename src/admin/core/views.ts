import { canAccessView } from '../../shared/business/person.ts'
import { browserHistory } from '../../shared/shell/browser-history.ts'
import { type View, Views } from '../../shared/shell/views.ts'

export type { View }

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

/** The views above which the team's tab bar stands, in the order in which they stand in for each other. */
export const TEAM_VIEWS: readonly ViewName[] = ['employees', 'schedule', 'timesheets', 'mileage']

const views: Views<ViewName> = new Views({
  titles: VIEW_TITLES,
  first: 'calendar',
  isAllowed: canAccessView,
  insteadOf: (name) => (name === 'employees' ? firstTeamView() : undefined),
})

export const { provide: provideView, active: activeView, open: switchView, isOpenable, redraw } = views
export const { returned, whenSwitched } = views
export const { viewBefore, rememberView } = browserHistory(views)
export const firstTeamView = () => TEAM_VIEWS.find(isOpenable)
