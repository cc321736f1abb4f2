/*
 * Runs sample errors through `isRefusal` and `isUndone` together, since both read the same
 * classification. The expected pairs stand for its three outcomes: true and true for a final no,
 * false and true for nothing done but worth another try, false and false for an unknown result.
 */
import { expect, it } from 'vitest'
import { isRefusal, isUndone } from './refusals.ts'

// The storage's own number goes before the status: 400 with '429' means later, though 400 alone
// would be a refusal. 'AccessDenied' is no number, so there the status 403 decides.
it.each([
  ['a rule of the database', { code: '42501' }, true, true],
  ['a text for the person', { code: 'P0001' }, true, true],
  ['a database out of reach', { code: 'PGRST001' }, false, false],
  ['a connection that broke', { code: '57P01' }, false, false],
  ['an answer that took too long', { code: '57014' }, false, true],
  ['a session that ended', { code: 'PGRST303' }, false, true],
  ['a fault of the server', { code: 'XX000' }, false, true],
  ['no network', { code: '' }, false, false],
  ['a request that was given up', new DOMException('', 'AbortError'), false, false],
  ['an outage', { status: 503, error: { code: 'PGRST000' } }, false, false],
  ['a database that takes nothing for now', { status: 405, error: { code: '25006' } }, false, true],
  ['a refusal in a successful answer', { status: 200 }, true, true],
  ['a busy storage', { status: 400, statusCode: '429' }, false, true],
  ['a file locked by another request', { status: 400, statusCode: '423' }, false, true],
  ['a broken storage', { status: 400, statusCode: '500' }, false, false],
  ['a storage out of reach', {}, false, false],
  ['too large a file', { status: 400, statusCode: '413' }, true, true],
  ['a file without the right to it', { status: 403, statusCode: 'AccessDenied' }, true, true],
])('%s', (_, error, refused, undone) => {
  expect({ refused: isRefusal(error), undone: isUndone(error) }).toEqual({ refused, undone })
})
