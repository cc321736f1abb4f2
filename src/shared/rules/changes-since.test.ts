import { expect, test } from 'vitest'
import { changesSince, listChangesSince } from './changes-since.ts'

test('only changed columns are written, with those that belong to them, and again after a failed save', () => {
  const stored = { id: 'd1', name: 'Regulars', kind: 'percent', value: 10, note: null }
  const changes = changesSince<Omit<typeof stored, 'id'>>(stored, [['kind', 'value']])
  const { id: _, ...opened } = stored
  expect(changes(opened)).toEqual({})
  expect(changes({ ...opened, value: 15 })).toEqual({ kind: 'percent', value: 15 })
  expect(changes({ ...opened, name: 'Friends' })).toEqual({ name: 'Friends', kind: 'percent', value: 10 })
})

test('an entry that a failed save may have added or removed is put right', () => {
  const changes = listChangesSince(['nora', 'victor'])
  expect(changes(['victor', 'grace'])).toEqual({ added: ['grace'], removed: ['nora'] })
  expect(changes(['nora', 'victor'])).toEqual({ added: ['nora'], removed: ['grace'] })
})
