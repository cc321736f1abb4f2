/*
 * Checks that a numeric `statusCode` outranks `status`, and that only lasting 4xx codes count as a
 * refusal.
 */
import { expect, it } from 'vitest'
import { isRefused } from './storage-errors.ts'

// "AccessDenied" is not a number, so that case falls back to the status 403.
it.each([
  ['busy', { status: 400, statusCode: '429' }, false],
  ['locked by another request', { status: 400, statusCode: '423' }, false],
  ['broken', { status: 400, statusCode: '500' }, false],
  ['out of reach', {}, false],
  ['asked for too large a file', { status: 400, statusCode: '413' }, true],
  ['asked without the right', { status: 403, statusCode: 'AccessDenied' }, true],
])('a storage that is %s', (_, error, refused) => {
  expect(isRefused({ message: '', ...error })).toBe(refused)
})
