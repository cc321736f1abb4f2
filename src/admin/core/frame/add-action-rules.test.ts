/*
 * Runs stored permission changes through the real merge and compares the names of the add actions
 * that come out. A row holds its title, the role, the stored changes, the screens that exist and
 * the expected names.
 */
import { expect, test } from 'vitest'
import type { Screens } from '../../../shared/business/screens.ts'
import { merge } from '../../../shared/rules/settings/permissions.ts'
import { addActionsFor } from './add-action-rules.ts'

const open = () => undefined
const everything: Partial<Screens> = {
  openNewJob: open,
  openNewEstimate: open,
  openNewEvent: open,
  openNewCustomer: open,
  openPaymentPicker: open,
  openNewGiftCard: open,
}
/**
 * Listed in the order of ADD_ACTIONS, because toEqual compares the order as well as the content.
 */
const all = ['quote-job', 'proposal', 'event', 'customer', 'payment', 'giftcard']

test.each([
  ['the Owner creates everything', 'Owner', {}, everything, all],
  ['so does a Manager by default', 'Manager', {}, everything, all],
  [
    'a group that is switched off takes its action along',
    'Manager',
    { Manager: { giftcards: { view: false }, events: { create: false } } },
    everything,
    ['quote-job', 'proposal', 'customer', 'payment'],
  ],
  [
    'events belong to Owner and Managers whatever the matrix says',
    'Technician',
    { Technician: { events: { create: true } } },
    everything,
    ['payment'],
  ],
  [
    'payments are taken for jobs that the role sees',
    'Manager',
    { Manager: { jobs: { view: false } } },
    everything,
    ['proposal', 'event', 'customer', 'giftcard'],
  ],
  ['an area that is not there offers nothing', 'Owner', {}, { openNewJob: open }, ['quote-job']],
])('%s', (_, role, stored, screens, actions) => {
  // Only the names are compared, so labels and icons may change without touching this table. An
  // empty stored object leaves the defaults of merge in force.
  expect(addActionsFor(role, merge(stored), screens).map(({ action }) => action)).toEqual(actions)
})
