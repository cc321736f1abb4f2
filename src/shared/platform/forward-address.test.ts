/*
 * Feeds `forwardAddress` plain, slash-heavy and backslash paths and compares the whole address, so
 * query and fragment must come through unchanged.
 */
import { expect, it } from 'vitest'
import { forwardAddress } from './forward-address.ts'

// For `/` the second replacement leaves an empty folder, which falls back to `/app`.
it.each([
  ['/', '/app/index.html?b=x#job=1'],
  ['/app///', '/app/index.html?b=x#job=1'],
  ['//evil.example//', '/evil.example/index.html?b=x#job=1'],
  ['/\\evil.example', '/evil.example/index.html?b=x#job=1'],
])('forwards %s within this site', (pathname, address) => {
  expect(forwardAddress({ pathname, search: '?b=x', hash: '#job=1' })).toBe(address)
})
