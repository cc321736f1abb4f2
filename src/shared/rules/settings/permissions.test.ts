/*
 * Pins down the rights model: the built-in defaults, how stored settings are merged over them, how
 * one switch moves others, and what the answers of can, the views, tabs and labels come to. Most
 * cases start from DEFAULTS or from a matrix that merge builds out of a few overrides, so a change
 * to the defaults shows up in several tests.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaPerms from './permissions.ts'

/**
 * Flattens a role to "group.action" strings in the order of GROUPS, with unshown actions after the
 * shown ones of their group; the joined texts below depend on that order.
 */
const granted = (groups: TovrenaPerms.RoleGroups) =>
  Object.entries(groups).flatMap(([group, actions]) =>
    Object.keys(actions)
      .filter((action) => actions[action])
      .map((action) => `${group}.${action}`),
  )

it('starts from the built-in rights', () => {
  const { Manager, Technician, Contractor } = TovrenaPerms.DEFAULTS
  // 25 shown and 4 unshown rights, less assigned_only, which restricts rather than allows. A new
  // right changes this count.
  expect(granted(TovrenaPerms.OWNER)).toHaveLength(28)
  expect(granted(Manager).filter((right) => /delete|misc/.test(right))).toEqual(['misc.pricing'])
  expect(granted(Manager)).toHaveLength(21)
  expect(granted(Technician).join(' ')).toBe(
    'jobs.view events.view messages.view payments.view payments.create giftcards.view misc.assigned_only',
  )
  expect(granted(Contractor).join(' ')).toBe('jobs.view events.view messages.view misc.assigned_only')
})

describe('merge', () => {
  // Only real booleans override a default, so 'no' and 0 are ignored just like values of the wrong
  // shape.
  it.each([undefined, 'text', [true], { Manager: 1 }, { Manager: { jobs: { view: 'no', create: 0 } } }])(
    'of %o gives the defaults',
    (stored) => expect(TovrenaPerms.merge(stored)).toEqual(TovrenaPerms.DEFAULTS),
  )
  it('takes everything away in a group that may not be seen, and leaves the defaults alone', () => {
    // normalizeRole changes its argument in place, so this copy shows that merge worked on fresh
    // objects.
    const before = structuredClone(TovrenaPerms.DEFAULTS)
    const matrix = TovrenaPerms.merge({ Technician: { payments: { view: false, create: true } } })
    expect(matrix.Technician.payments).toEqual({ view: false, create: false, update: false })
    expect(TovrenaPerms.DEFAULTS).toEqual(before)
  })
})

it('takes the rest of a group with its view, and gives the view with any other right', () => {
  const { Manager } = TovrenaPerms.DEFAULTS
  const blind = TovrenaPerms.withRight(Manager, 'payments', 'view', false)
  expect(blind.payments).toEqual({ view: false, create: false, update: false })
  // Giving update brings view back, but create stays off: what was taken along with the view isn't
  // remembered.
  expect(TovrenaPerms.withRight(blind, 'payments', 'update', true).payments).toEqual({
    view: true,
    create: false,
    update: true,
  })
  // misc has no view of its own, so none may be added to it here.
  expect(TovrenaPerms.withRight(Manager, 'misc', 'assigned_only', true)).toEqual({
    ...Manager,
    misc: { ...Manager.misc, assigned_only: true },
  })
})

// An empty role counts as the Owner, and an unknown one gets the Contractor's rights, so Intern
// sees no payments while 'constructor' may view jobs. As an action, 'constructor' must be refused,
// since only own properties count as rights.
it.each([
  ['Manager', 'jobs', 'delete', true],
  ['Contractor', 'misc', 'assigned_only', false],
  ['Owner', 'misc', 'assigned_only', false],
  ['', 'jobs', 'update', true],
  ['Intern', 'payments', 'view', false],
  ['constructor', 'jobs', 'view', true],
  ['Owner', 'jobs', 'constructor', false],
])('%o may in %s %s: %o', (role, group, action, expected) => {
  const matrix = TovrenaPerms.merge({
    Manager: { jobs: { delete: true } },
    Contractor: { misc: { assigned_only: false } },
  })
  expect(TovrenaPerms.can(matrix, role, group as 'jobs', action as 'view')).toBe(expected)
})

it('opens views by right, and money only with pricing', () => {
  const matrix = TovrenaPerms.merge({ Manager: { misc: { pricing: false }, giftcards: { view: false } } })
  // Analytics falls away with pricing and giftcards with its view; employees, schedule and
  // preferences are the Owner's alone.
  expect(TovrenaPerms.adminViews(matrix, 'Manager').join(' ')).toBe(
    'calendar jobs proposals customers payments products discounts campaigns timesheets mileage activity settings',
  )
  // Without a matrix the defaults apply. The Technician holds giftcards.view, but that view also
  // needs the Manager role.
  expect(TovrenaPerms.adminViews(null, 'Technician')).toEqual(['calendar', 'jobs', 'payments'])
  expect(TovrenaPerms.adminViews(matrix, 'Owner')).toHaveLength(17)
  // The payments tab is absent although payments.view is given, because the tab needs pricing as
  // well.
  expect(TovrenaPerms.techFlags(null, 'Technician').tabs).toEqual(['today', 'alljobs', 'profile'])
  expect(TovrenaPerms.canMessages(null, 'Technician')).toEqual({ view: true, send: false, assignedOnly: true })
})

// A label of the group's own wins; otherwise the usual label gets the group's name appended,
// except in misc.
it.each([
  ['payments', 'view', 'Can view payments'],
  ['payments', 'update', 'Can refund and send invoices'],
  ['messages', 'send', 'Can send messages to customers'],
  ['misc', 'pricing', 'Can view pricing'],
  ['events', 'delete', 'Can delete events'],
])('%s %s is labelled %o', (group, action, label) => expect(TovrenaPerms.actionLabel(group, action)).toBe(label))
