/*
 * Checks how `merged` joins a person's version with what others stored meanwhile. The table covers
 * keys, nested objects and lists with one version made; the two tests after it add a save whose
 * end is unknown, and lists known by another field than `id`.
 */
import { expect, it } from 'vitest'
import { merged } from './merged.ts'

const entry = (id: string, text: string) => ({ id, text })

it.each([
  ['another key', { a: 1, b: 1 }, { a: 2, b: 1 }, { a: 1, b: 2 }, { a: 2, b: 2 }],
  ['the same key', { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }],
  ['a key deeper down', { a: { b: 1, c: 1 } }, { a: { b: 2, c: 1 } }, { a: { b: 1, c: 2 } }, { a: { b: 2, c: 2 } }],
  ['a key that is new', {}, { a: 1 }, { b: 1 }, { a: 1, b: 1 }],
  [
    'the other half of an amount',
    { is: { kind: 'fixed', value: 20 } },
    { is: { kind: 'percent', value: 20 } },
    { is: { kind: 'fixed', value: 90 } },
    { is: { kind: 'percent', value: 20 } },
  ],
  ['other days', ['Mon', 'Tue'], ['Tue', 'Wed'], ['Mon', 'Tue', 'Sun'], ['Tue', 'Sun', 'Wed']],
  ['the order', ['a', 'b', 'c'], ['a', 'c'], ['c', 'b', 'a'], ['c', 'a']],
  ['an entry while I changed the order', ['a', 'b'], ['b', 'a'], ['a', 'b', 'c'], ['b', 'a', 'c']],
  [
    'the texts of other entries',
    [entry('1', 'a'), entry('2', 'a')],
    [entry('1', 'b'), entry('2', 'a'), entry('3', 'b')],
    [entry('1', 'a'), entry('2', 'c')],
    [entry('1', 'b'), entry('2', 'c'), entry('3', 'b')],
  ],
  ['an entry that I changed: it was taken away', [entry('1', 'a')], [entry('1', 'b')], [], [entry('1', 'b')]],
  ['one of several, and I took all', ['a'], [], ['a', 'b'], []],
  ['a list without names', [{}, {}], [{}], [{}, {}, {}], [{}]],
])('somebody else changed %s', (_, found, mine, now, expected) => {
  expect(merged<unknown>(mine, { found, now, made: [mine] })).toEqual(expected)
})

it('what a lost save may have stored stays as the person put it back', () => {
  const found = { days: ['Mon'], from: 7, to: 18 }
  // `from` went from 7 to 8 in this save and back to 7 on the screen. Without `sent` among the
  // versions made, it would count as left alone, and the stored 8 would win.
  const sent = { days: ['Mon', 'Sun'], from: 8, to: 18 }
  const now = { ...sent, to: 20 }
  expect(merged(found, { found, now, made: [found, sent] })).toEqual({ days: ['Mon'], from: 7, to: 20 })
})

it('entries are known by what the form says, so that they keep their place when they get another name', () => {
  const found = {
    types: [
      { place: 1, name: 'Car' },
      { place: 2, name: 'Van' },
    ],
  }
  const mine = {
    types: [
      { place: 1, name: 'Sedan' },
      { place: 2, name: 'Van' },
    ],
  }
  const now = {
    types: [
      { place: 1, name: 'Car' },
      { place: 2, name: 'Bus' },
    ],
  }
  // Without `place` the entries would have no name to be known by, and my whole list would win,
  // "Van" included.
  expect(merged(mine, { found, now, made: [mine] }, { types: 'place' })).toEqual({
    types: [
      { place: 1, name: 'Sedan' },
      { place: 2, name: 'Bus' },
    ],
  })
})
