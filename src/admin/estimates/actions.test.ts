/*
 * Checks which actions an estimate offers, given its state and what the person may do. Each row of
 * the table is one test, with the allowed actions spelled as one string.
 */
import { expect, test } from 'vitest'
import { actionsFor } from './actions.ts'

const ALL = { mayChange: true, mayConvert: true, maySend: true }
/**
 * An estimate neither accepted online nor turned into a job; rows override what they need.
 */
const none = { accepted_at: null, converted_to_job_id: null }

// A set `accepted_at` blocks everything despite full rights, while acceptance without it still
// allows editing.
test.each([
  ['a draft', { ...none, status: 'Draft' }, ALL, 'edit convert send'],
  ['a sent one', { ...none, status: 'Sent' }, ALL, 'edit convert send'],
  ['a declined one', { ...none, status: 'Declined' }, ALL, 'edit convert'],
  ['one that became a job', { ...none, status: 'Accepted', converted_to_job_id: 'j' }, ALL, 'edit'],
  ['a conversion that broke off', { ...none, status: 'Accepted' }, ALL, 'edit convert'],
  ['one approved online', { status: 'Accepted', accepted_at: '2027-03-01', converted_to_job_id: 'j' }, ALL, ''],
  ['a draft, without jobs', { ...none, status: 'Draft' }, { ...ALL, mayConvert: false }, 'edit send'],
  ['a draft, only to read', { ...none, status: 'Draft' }, { mayChange: false, mayConvert: false, maySend: false }, ''],
])('%s', (_, estimate, person, expected) => {
  // The joined names follow the key order of the result, so reordering its keys breaks the
  // expectations. Nothing allowed gives an empty string.
  const allowed = Object.entries(actionsFor(estimate, person)).filter(([, may]) => may)
  expect(allowed.map(([action]) => action).join(' ')).toBe(expected)
})
