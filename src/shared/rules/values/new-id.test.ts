/*
 * Checks the ids that `newId` puts together from random bytes where `crypto.randomUUID` is
 * missing.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { newId } from './new-id.ts'

afterEach(() => vi.unstubAllGlobals())

it('makes ids that the database takes, also on a page without a secure connection', () => {
  const { crypto } = globalThis
  // Leaving out `randomUUID` forces the fallback; the bytes still come from the real `crypto`,
  // kept above.
  vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array<ArrayBuffer>) => crypto.getRandomValues(bytes) })
  const [one, other] = [newId(), newId()]
  expect(one).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
  expect(other).not.toBe(one)
})
