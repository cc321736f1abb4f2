import { expect, it } from 'vitest'
import { type InspectionRow, inspectionFromRow } from './from-row.ts'

// A completed inspection never changes, so what is wrong in it would keep its job from opening for good.
it.each([
  ['another form', { marks: 5, checklist: 'x', photos: { a: 1 } }, { marks: [], checklist: {}, photos: [] }],
  [
    'entries of another form',
    { marks: [null, 5, { id: 'm' }], checklist: {}, photos: [null, 5, 'a.jpg'] },
    { marks: [{ id: 'm' }], checklist: {}, photos: ['a.jpg'] },
  ],
])('reads past %s', (_, stored, shown) => {
  expect(inspectionFromRow({ phase: 'before', ...stored } as unknown as InspectionRow)).toMatchObject(shown)
})
