/*
 * Runs actionsFor over a table of card states and persons and compares the allowed actions, joined
 * by spaces, with one string. That string follows the key order of the returned object, so moving
 * a key there breaks these cases though no right has changed.
 */
import { expect, test } from 'vitest'
import { actionsFor } from './actions.ts'

const unused = { status: 'Unused', source: 'internal', uses: 0 } as const
const yes = (): boolean => true
const no = (): boolean => false
const owner = { isManager: true, may: yes }

// Sending asks for a manager but for no update right, which is why 'only to look at' still expects
// it.
test.each([
  ['a new card', unused, owner, 'edit send adjust void delete'],
  ['one that was used', { ...unused, status: 'Partially used', uses: 1 }, owner, 'edit send adjust void'],
  ['one that was sold', { ...unused, source: 'online' }, owner, 'edit send adjust refund void'],
  ['nothing left', { ...unused, status: 'Used', uses: 1 }, owner, 'edit adjust void'],
  ['an expired one', { ...unused, status: 'Expired' }, owner, 'edit send adjust void delete'],
  ['a void one', { ...unused, source: 'online', status: 'Void', uses: 1 }, owner, 'edit'],
  ['only to look at', { ...unused, source: 'online' }, { isManager: true, may: no }, 'send'],
  ['no manager', { ...unused, source: 'online' }, { isManager: false, may: yes }, 'edit'],
] as const)('%s', (_, card, person, expected) => {
  const allowed = Object.entries(actionsFor(card, person)).filter(([, may]) => may)
  expect(allowed.map(([action]) => action).join(' ')).toBe(expected)
})
