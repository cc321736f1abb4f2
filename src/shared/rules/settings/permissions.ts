import { objectOf } from '../values/stored.ts'

/**
 * What each role may do. The Owner may do everything; the business sets the rest. Pages hide and disable by this.
 * Decided in the database, too: backend/schema/tables/02-rights.sql. Pay has no right of its own: every Manager sees it,
 * as the rules for rows in tables/20-people.sql and tables/55-time-pay.sql say. Neither have private events, see
 * tables/45-events-shops.sql, and chats of the team, see tables/70-messages.sql. How a right is added:
 * docs/small-additions.md.
 */

export const ROLES = ['Manager', 'Technician', 'Contractor'] as const
export type EditableRole = (typeof ROLES)[number]

/** The rights of one role: group, action, allowed. */
export type RoleGroups = Record<string, Record<string, boolean>>
export type PermissionMatrix = Record<EditableRole, RoleGroups>
type MatrixLike = Partial<PermissionMatrix> | null | undefined

/** The rights that the Owner gives, as the settings show them. */
export const GROUPS = [
  { key: 'jobs', label: 'Jobs', actions: ['view', 'create', 'update'] },
  { key: 'events', label: 'Events', actions: ['view', 'create', 'delete'] },
  { key: 'customers', label: 'Customers', actions: ['view', 'create', 'update'] },
  { key: 'messages', label: 'Messages', actions: ['view', 'send'] },
  { key: 'proposals', label: 'Proposals', actions: ['view', 'create', 'update'] },
  { key: 'payments', label: 'Payments', actions: ['view', 'create', 'update'] },
  { key: 'giftcards', label: 'eGift Cards', actions: ['view', 'create', 'update', 'delete'] },
  { key: 'misc', label: 'Miscellaneous', actions: ['pricing', 'revenue', 'timesheet_revenue', 'assigned_only'] },
] as const

/** Rights that settings may hold, too. The Owner is shown no switch for them. */
const UNSHOWN = { jobs: ['delete'], events: ['update'], customers: ['delete'], proposals: ['delete'] } as const

type ShownGroup = (typeof GROUPS)[number]
export type RightGroup = ShownGroup['key']
export type ActionIn<G extends RightGroup> =
  | Extract<ShownGroup, { key: G }>['actions'][number]
  | (G extends keyof typeof UNSHOWN ? (typeof UNSHOWN)[G][number] : never)
/** Every right there is, such as "jobs.view". */
export type Right = { [G in RightGroup]: `${G}.${ActionIn<G>}` }[RightGroup]

const unshownIn: Partial<Record<RightGroup, readonly string[]>> = UNSHOWN

function rights(allowed: (group: string, action: string) => boolean): RoleGroups {
  return Object.fromEntries(
    GROUPS.map(({ key, actions }) => [
      key,
      Object.fromEntries([...actions, ...(unshownIn[key] ?? [])].map((action) => [action, allowed(key, action)])),
    ]),
  )
}

const only = (...granted: Right[]) => rights((group, action) => granted.some((right) => right === `${group}.${action}`))

export const OWNER: RoleGroups = rights((_, action) => action !== 'assigned_only')

export const DEFAULTS: PermissionMatrix = {
  Manager: rights((group, action) => (group === 'misc' ? action === 'pricing' : action !== 'delete')),
  Technician: only(
    'jobs.view',
    'events.view',
    'messages.view',
    'payments.view',
    'payments.create',
    'giftcards.view',
    'misc.assigned_only',
  ),
  Contractor: only('jobs.view', 'events.view', 'messages.view', 'misc.assigned_only'),
}

type UsualAction = 'view' | 'create' | 'update' | 'delete'
export const ACTION_LABEL: Record<UsualAction | ActionIn<'misc'>, string> = {
  view: 'Can view',
  create: 'Can create',
  update: 'Can update',
  delete: 'Can delete',
  pricing: 'Can view pricing',
  revenue: 'Can view revenue totals in the calendar',
  timesheet_revenue: 'Can view revenue in Timesheets',
  assigned_only: 'Can only view jobs assigned to them',
}
export const PAY_LABEL = {
  create: 'Can collect payments',
  update: 'Can refund and send invoices',
}
export const MSG_LABEL = {
  view: 'Can view customer conversations',
  send: 'Can send messages to customers',
}

/** A group has labels of its own at least for what isn't done elsewhere. */
type OwnLabels = {
  [G in Exclude<RightGroup, 'misc'> as [Exclude<ActionIn<G>, UsualAction>] extends [never] ? never : G]: Record<
    Exclude<ActionIn<G>, UsualAction>,
    string
  >
} & { [G in RightGroup]?: Partial<Record<ActionIn<G>, string>> }
const OWN_LABELS = { payments: PAY_LABEL, messages: MSG_LABEL } satisfies OwnLabels

export function actionLabel(group: string, action: string): string {
  const own = ownValue(ownValue(OWN_LABELS, group), action)
  const usual = String(ownValue(ACTION_LABEL, action) ?? '')
  return typeof own === 'string' ? own : group === 'misc' ? usual : `${usual} ${group}`
}

const ownValue = (value: unknown, key: string): unknown =>
  Object.hasOwn(objectOf(value), key) ? objectOf(value)[key] : undefined

/** Whoever may not see a group may do nothing in it. Changes the given rights. */
export function normalizeRole(groups: RoleGroups): RoleGroups {
  for (const [group, actions] of Object.entries(groups)) {
    if (group === 'misc' || actions.view) continue
    for (const action of Object.keys(actions)) actions[action] = false
  }
  return groups
}

/** A role's rights after one was given or taken. Whoever may do something in a group may see it. */
export function withRight(given: RoleGroups, group: string, action: string, on: boolean): RoleGroups {
  const groups = structuredClone(given)
  const actions = groups[group] ?? {}
  actions[action] = on
  if (on && group !== 'misc') actions.view = true
  return normalizeRole(groups)
}

/** The complete matrix from whatever is stored: what is missing or no boolean keeps its default. */
export function merge(stored?: unknown): PermissionMatrix {
  const mergedRole = (name: EditableRole) =>
    normalizeRole(
      rights((group, action) => {
        const value = ownValue(ownValue(ownValue(stored, name), group), action)
        return typeof value === 'boolean' ? value : Boolean(DEFAULTS[name][group]?.[action])
      }),
    )
  return {
    Manager: mergedRole('Manager'),
    Technician: mergedRole('Technician'),
    Contractor: mergedRole('Contractor'),
  }
}

const isOwner = (roleName: string | null | undefined) => !roleName || roleName === 'Owner'

/** The rights of one role. A role that nobody knows gets a Contractor's, never more. */
export function role(matrix: MatrixLike, roleName: string | null | undefined): RoleGroups {
  if (isOwner(roleName)) return OWNER
  const given: MatrixLike = matrix ?? DEFAULTS
  const known = ROLES.find((name) => name === roleName)
  return (known && given[known]) ?? given.Contractor ?? DEFAULTS.Contractor
}

export function can<G extends RightGroup>(
  matrix: MatrixLike,
  roleName: string | null | undefined,
  group: G,
  action: ActionIn<G>,
): boolean {
  return isGiven(role(matrix, roleName), `${group}.${action}`)
}

function isGiven(groups: RoleGroups, right: string): boolean {
  const [group = '', action = ''] = right.split('.')
  return ownValue(ownValue(groups, group), action) === true
}

type RoleOrRight = 'Owner' | EditableRole | Right
/** Several are given where one of them is enough. */
type Need = RoleOrRight | readonly RoleOrRight[]

const meets = (matrix: MatrixLike, roleName: string | null | undefined, needs: readonly Need[]) =>
  isOwner(roleName) ||
  needs.every((need) => [need].flat().some((each) => each === roleName || isGiven(role(matrix, roleName), each)))

/**
 * What writes to several tables, or is told to customers, takes the right to all of it. The rules for rows, the procedures
 * and the server functions ask for the same; buttons, menus and links of both apps ask here.
 */
const ACTION_NEEDS = {
  newJob: ['jobs.create'],
  newEstimate: ['proposals.create'],
  newCustomer: ['customers.create'],
  newGiftCard: ['Manager', 'giftcards.create'],
  /** Money is taken for a job that the person sees. */
  recordPayment: ['payments.create', 'jobs.view'],
  convertRequest: ['Manager', 'jobs.create'],
  convertRequestOfNewCustomer: ['Manager', 'jobs.create', 'customers.create'],
  convertEstimate: ['proposals.update', 'jobs.create'],
  convertEstimateOfNewCustomer: ['proposals.update', 'jobs.create', 'customers.create'],
  /** Its link is stored with it. */
  sendEstimate: ['proposals.update'],
  saveVehicle: [['customers.create', 'customers.update', 'jobs.create', 'jobs.update']],
  /** With words of the sender's own. Whoever collects a payment may ask for it without. */
  sendInvoice: ['payments.update'],
  /** Also to change one: roles have no switch of their own for that. */
  saveEvent: ['Manager', 'events.create'],
  /** Also by an earlier end of their series. */
  deleteEvents: ['Manager', 'events.delete'],
} satisfies Record<string, readonly Need[]>
export type Action = keyof typeof ACTION_NEEDS

export const mayDo = (matrix: MatrixLike, roleName: string | null | undefined, action: Action) =>
  meets(matrix, roleName, ACTION_NEEDS[action])

/** The console's views, and what opens each. The Owner may open all. */
const VIEW_NEEDS = {
  calendar: [],
  jobs: ['jobs.view'],
  proposals: ['proposals.view'],
  customers: ['customers.view'],
  payments: ['payments.view'],
  employees: ['Owner'],
  schedule: ['Owner'],
  products: ['Manager'],
  giftcards: ['Manager', 'giftcards.view'],
  discounts: ['Manager'],
  campaigns: ['Manager'],
  timesheets: ['Manager'],
  mileage: ['Manager'],
  activity: ['Manager'],
  // Analytics is all money.
  analytics: ['Manager', 'misc.pricing'],
  preferences: ['Owner'],
  settings: ['Manager'],
} satisfies Record<string, readonly Need[]>
export type ConsoleView = keyof typeof VIEW_NEEDS

/** The console views that a role may open. */
export function adminViews(matrix: MatrixLike, roleName: string | null | undefined): ConsoleView[] {
  const views = Object.keys(VIEW_NEEDS) as ConsoleView[]
  return views.filter((view) => meets(matrix, roleName, VIEW_NEEDS[view]))
}

/** What the Team app offers a role. */
export function techFlags(matrix: MatrixLike, roleName: string | null | undefined) {
  const may = <G extends RightGroup>(group: G, action: ActionIn<G>) => can(matrix, roleName, group, action)
  const pricing = may('misc', 'pricing')
  const tabs = ['today', 'alljobs']
  if (may('customers', 'view')) tabs.push('customers')
  if (may('payments', 'view') && pricing) tabs.push('payments')
  tabs.push('profile')
  return {
    viewJobs: may('jobs', 'view'),
    seeAllJobs: !may('misc', 'assigned_only'),
    editJobs: may('jobs', 'update'),
    reassign: may('jobs', 'update'),
    allPaymentMethods: may('payments', 'create'),
    refunds: may('payments', 'update'),
    manageCustomers: may('customers', 'create') || may('customers', 'update'),
    deleteCustomers: may('customers', 'delete'),
    viewFinancials: pricing,
    tabs,
  }
}

export function canMessages(matrix: MatrixLike, roleName: string | null | undefined) {
  const view = can(matrix, roleName, 'messages', 'view')
  return {
    view,
    send: view && can(matrix, roleName, 'messages', 'send'),
    assignedOnly: can(matrix, roleName, 'misc', 'assigned_only'),
  }
}
