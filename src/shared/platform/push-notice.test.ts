/*
 * Runs tables of notices through `targetOf` and `itemOf` and compares the whole result. Where an
 * address leads off the site or can't be read, the notice must fall back to its thread.
 */
import { expect, test } from 'vitest'
import { itemOf, type Notice, targetOf } from './push-notice.ts'

const openPage = { href: 'https://go.example/admin/?b=b1', businessId: 'b1' }

// With `b2` against the open `b1`, the thread moves into the address as `mc`, and `searchParams`
// writes the space in `t 1` as `+`. The row with dot segments stays on the same origin but
// resolves to a path that begins with two slashes, so only the check of the path catches it.
test.each<[string, Notice, ReturnType<typeof targetOf>]>([
  ['same app and business', { url: '/admin/?b=B1', thread: 't1' }, { thread: 't1' }],
  ['no business named', { url: '/admin/', thread: 't1' }, { thread: 't1' }],
  ['another business', { url: '/admin/?b=b2', thread: 't 1' }, { address: '/admin/?b=b2&mc=t+1' }],
  ['another app', { url: '/technician/?b=b1', thread: 't1' }, { address: '/technician/?b=b1&mc=t1' }],
  ['another page without thread', { url: '/technician/?b=b1#x' }, { address: '/technician/?b=b1#x' }],
  ['overdue job', { url: '/admin/?b=b1#job=7' }, { address: '/admin/?b=b1#job=7' }],
  ['no address', { thread: 't1' }, { thread: 't1' }],
  ['full address', { url: 'https://evil.example/admin/', thread: 't1' }, { thread: 't1' }],
  ['two slashes', { url: '//evil.example/', thread: 't1' }, { thread: 't1' }],
  ['backslash', { url: '/\\evil.example/', thread: 't1' }, { thread: 't1' }],
  ['hidden tab', { url: '/\t/evil.example/', thread: 't1' }, { thread: 't1' }],
  ['two slashes after dot segments', { url: '/x/..//evil.example/', thread: 't1' }, { thread: 't1' }],
  ['unreadable', { url: '/\\[', thread: 't1' }, { thread: 't1' }],
])('a notice opens where it belongs: %s', (_, notice, target) => {
  expect(targetOf(notice, openPage)).toEqual(target)
})

// A usable `entity` and `id` win over the thread. Otherwise all that follows the second colon is
// the id, so `a:b` stays whole and an empty rest gives null.
test.each<[Notice, ReturnType<typeof itemOf>]>([
  [
    { entity: 'job', id: 'j1', thread: 'assign:event:e1' },
    { entity: 'job', id: 'j1' },
  ],
  [{ thread: 'assign:event:42' }, { entity: 'event', id: '42' }],
  [{ thread: 'assign:job:a:b' }, { entity: 'job', id: 'a:b' }],
  [{ entity: 'job', id: '' }, null],
  [{ entity: 'customer', id: 'c1' }, null],
  [{ thread: 'assign:job:' }, null],
  [{ thread: '+15550100' }, null],
])('the item of a notice %o', (notice, item) => {
  expect(itemOf(notice)).toEqual(item)
})
