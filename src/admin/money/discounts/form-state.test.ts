/*
 * Checks the rules of the discount forms without a database or a sheet. Each test starts from an
 * empty or stored form, spreads a few changes over it, and hands it to the error functions or to
 * the functions that build columns. The error tests compare just the ids of the fields that
 * complain, so the wording of messages can change freely.
 */
import { expect, test } from 'vitest'
import { CATALOG_SERVICES } from '../../../shared/business/store.ts'
import type { Row } from '../../../shared/platform/database.ts'
import type { Discount } from './discounts.ts'
import { codeColumns, codeErrors, codeForm, ruleColumns, ruleErrors, ruleForm } from './form-state.ts'

const nora = { id: 'c1', full_name: 'Nora Whitfield', business_name: null, email: null, phone: null }
/**
 * The error functions return a key for each field they check, with an empty string where nothing
 * is wrong. The ids come out in the order of those keys, so an expected list with two ids has to
 * keep that order.
 */
const wrongIn = (errors: Record<string, string>) => Object.keys(errors).filter((id) => errors[id])

// The last column lists the fields expected to complain. An empty usesPerCustomer is refused,
// while an empty maxUses means no limit; that is why '2.4' and '' in one row give two errors.
test.each([
  ['for everybody', {}, []],
  ['typed loosely', { name: ' summer 10 ' }, []],
  ['too short', { name: 'abc' }, ['dc-code']],
  ['one that is there', { name: 'spring10' }, ['dc-code']],
  ['for one, but whom?', { scope: 'individual' as const }, ['dc-customer']],
  ['for one customer', { scope: 'individual' as const, customers: [nora] }, []],
  ['worth nothing', { value: null }, ['dc-value']],
  ['that nobody can use', { maxUses: '0' }, ['dc-maxUses']],
  ['for a whole city', { maxUses: '250000' }, []],
  ['used by halves', { maxUses: '2.4', usesPerCustomer: '' }, ['dc-maxUses', 'dc-usesPerCustomer']],
  ['over before it begins', { from: '2027-03-02', until: '2027-03-01' }, ['dc-until']],
])('a code %s', (_, change, wrong) => {
  // An empty form has no name and a null value, which would be errors of their own. Both are
  // filled in first, and change is spread last so that a row can spoil them again.
  const form = { ...codeForm(), name: 'SUMMER', value: 10, ...change }
  expect(wrongIn(codeErrors(form, ['SPRING10']))).toEqual(wrong)
})

test('an automatic discount refuses a domain that nobody could have', () => {
  const form = { ...ruleForm(), name: 'Neighbours', value: 10 }
  expect(wrongIn(ruleErrors({ ...form, domains: '@acme.test, globex.test' }))).toEqual([])
  expect(wrongIn(ruleErrors({ ...form, domains: 'acme' }))).toEqual(['dc-domains'])
})

// The last column says whether services are asked for. A discount stored with an empty list may
// stay so while it stays active, but one stored with ['s1'] and now left with none may not: the
// exception looks at what was stored.
test.each([
  ['one for selected services asks for some', {}, undefined, true],
  ['one that is switched off may wait for them', { isActive: false }, undefined, false],
  ['one that was stored without any can be edited', {}, { is_active: true, service_ids: [] }, false],
  ['one that loses its last service asks for another', {}, { is_active: true, service_ids: ['s1'] }, true],
  ['one that is switched on asks for some', {}, { is_active: false, service_ids: [] }, true],
  ['one whose service is there', { serviceIds: ['s1'] }, { is_active: true, service_ids: ['s1'] }, false],
  [
    'one whose service was deleted asks for another',
    { serviceIds: ['gone'] },
    { is_active: true, service_ids: ['gone'] },
    true,
  ],
])('%s', (_, change, stored, asks) => {
  // The array is shared with the code under test, so it is refilled in place. Left empty, it would
  // make every service id count as there, and the row with 'gone' would no longer ask for another.
  CATALOG_SERVICES.splice(0, Infinity, { id: 's1' } as Row<'business_services'>)
  const form = { ...ruleForm(), name: 'Polish', value: 10, appliesTo: 'services' as const, ...change }
  const before = stored && ({ applies_to: 'services', ...stored } as Discount)
  expect(wrongIn(ruleErrors(form, before))).toEqual(asks ? ['dc-services'] : [])
})

test.each([
  ['that stays on', true, true, false],
  ['that stays off', false, false, false],
  ['that is switched on', false, true, true],
])('a stored code for no service %s', (_, is_active, isActive, asks) => {
  // What stands behind a code is always active.
  const behind = { applies_to: 'services', service_ids: [] as string[], is_active: true }
  // The two is_active values differ on purpose. Switching on is judged by the code's own flag: in
  // the last row it goes from false to true, which would go unnoticed if the active row behind it
  // were compared.
  const stored = { ...behind, code: { code: 'POLISH', is_active } } as Discount
  const form = { ...codeForm(stored), value: 10, isActive }
  expect(wrongIn(codeErrors(form, [], stored))).toEqual(asks ? ['dc-services'] : [])
})

test('a code is used as often as its form says', () => {
  expect(codeColumns({ ...codeForm(), maxUses: '' })).toMatchObject({ max_uses: null, max_uses_per_customer: 1 })
  expect(codeColumns({ ...codeForm(), maxUses: '40' })).toMatchObject({ max_uses: 40 })
})

test('what a choice rules out is not written', () => {
  // The customer stays in the form while the scope is 'group', so somebody who switches back still
  // finds the choice. Only the columns drop it.
  expect(codeColumns({ ...codeForm(), customers: [nora] })).toMatchObject({ scope: 'group', customer_id: null })
  expect(ruleColumns({ ...ruleForm(), serviceIds: ['s1'] })).toMatchObject({ applies_to: 'all', service_ids: [] })
})
