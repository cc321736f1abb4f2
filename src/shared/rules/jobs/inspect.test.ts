/*
 * Covers the inspection rules: which gaps keep a record from being completed, which job step waits
 * for an inspection, how marks are coloured, and how two diverged copies of a record are joined.
 * The cases start from a finished or a shared base record and change one thing or a few, so a
 * failure points at the rule concerned.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaInspect from './inspect.ts'

const CHECKLIST = 'Answer every checklist item.'
const NOTE = 'Add a note to each issue.'
const MARK_PHOTO = 'Every damage mark needs a photo.'
const PHOTO = 'Add at least one photo of the vehicle.'
const SIGN = 'The customer needs to sign, or mark "Customer not present".'
const WAIT = 'Wait for the photos to finish uploading.'

describe('what is missing', () => {
  const checklist = Object.fromEntries(TovrenaInspect.CHECKLIST.map(({ key }) => [key, { ok: true }]))
  // Any non-empty text passes as a signature here, because the gaps only ask whether there is one.
  const done = { ...TovrenaInspect.empty('before'), checklist, photos: ['b/j/before/1.jpg'], signature_png: 'data:' }
  const mark = (photo: string | null) => ({ id: 'm1', x: 0, y: 0, type: 'dent', note: '', photo })
  // Messages are compared in order, the checklist first and the uploads last. A pending photo
  // counts as present but unfinished, so it brings the waiting message and not the one about a
  // missing photo; a failed one waits as well.
  it.each([
    ['an empty record', TovrenaInspect.empty('before'), [CHECKLIST, PHOTO, SIGN]],
    ['no lists at all', {}, [CHECKLIST, PHOTO, SIGN]],
    ['a finished one', done, []],
    ['an absent customer', { ...done, customer_present: false, signature_png: null }, []],
    ['a blank note', { ...done, checklist: { ...checklist, odor: { ok: false, note: '   ' } } }, [NOTE]],
    ['a short note', { ...done, checklist: { ...checklist, odor: { ok: false, note: 'x' } } }, []],
    ['a mark without photo', { ...done, marks: [mark(null)] }, [MARK_PHOTO]],
    ['a mark still uploading', { ...done, marks: [mark('pending:a')] }, [WAIT]],
    ['a failed photo', { ...done, photos: ['failed:a'] }, [WAIT]],
  ])('%s', (_, record, messages) => expect(TovrenaInspect.problems(record)).toEqual(messages))
})

// Once a "before" record exists, old photos no longer help: 1 and 1 still wait for "after".
// Without one, a started job needs old photos on both sides, so 1 and 0 gives 'legacy', unless the
// switch is off.
describe('the gate', () => {
  it.each([
    ['Confirmed', false, false, 0, 0, 'before', 'ok'],
    ['Pending', false, false, 0, 0, 'before', 'ok'],
    ['Quote', true, false, 0, 0, 'ok', 'ok'],
    ['In Progress', true, false, 1, 1, 'ok', 'after'],
    ['In Progress', true, true, 0, 0, 'ok', 'ok'],
    ['In Progress', false, false, 1, 0, 'ok', 'legacy'],
    ['In Progress', false, true, 1, 1, 'ok', 'ok'],
    ['Completed', false, false, 0, 0, 'ok', 'ok'],
    ['', false, false, 0, 0, 'ok', 'ok'],
  ])(
    '%s, before %o, after %o, old photos %i and %i: start %s, complete %s',
    (status, hasBefore, hasAfter, legacyBefore, legacyAfter, start, complete) => {
      const job = { status, hasBefore, hasAfter, legacyBefore, legacyAfter }
      expect(TovrenaInspect.gate(job, true)).toEqual({ start, complete })
      expect(TovrenaInspect.gate(job, false)).toEqual({ start: 'ok', complete: 'ok' })
    },
  )
})

// 'constructor' is a name that every plain object inherits, so a lookup without an own-key check
// would return a function instead of a colour.
it('draws unknown mark types as "other"', () => {
  expect(['dent', 'chip', 'constructor', null].map(TovrenaInspect.markColor)).toEqual([
    '#ef476f',
    '#4e8cff',
    '#4e8cff',
    '#4e8cff',
  ])
})

describe('a record that two devices went on with', () => {
  const { empty, joined } = TovrenaInspect
  const mark = (id: string, note = '') => ({ id, x: 0, y: 0, type: 'dent', note, photo: `${id}.jpg` })
  // The common starting point: a difference from it counts as a change by that side.
  const found = {
    ...empty('before'),
    marks: [mark('a'), mark('b')],
    photos: ['1', '2'],
    checklist: { odor: { ok: true } },
  }

  // Mark `a` and photo '1' were taken out here and stay out, though the stored record still has
  // them. Mark `b` gets the note from here and the type from there, so changes join field by
  // field. Additions from here come after the stored ones.
  it('keeps what each of them added, changed and took out', () => {
    const own = { ...found, marks: [mark('b', 'Deep'), mark('own')], photos: ['2', '3'], signed_name: 'Nora' }
    const stored = {
      ...found,
      marks: [mark('a'), { ...mark('b'), type: 'stain' }, mark('theirs')],
      photos: ['1', '2', '4'],
      checklist: { odor: { ok: false, note: 'Smoke' }, paint: { ok: true } },
    }
    expect(joined(stored, own, found)).toEqual({
      ...stored,
      marks: [{ ...mark('b', 'Deep'), type: 'stain' }, mark('theirs'), mark('own')],
      photos: ['2', '4', '3'],
      signed_name: 'Nora',
    })
  })

  // Presence and signature travel as a pair. In the first two calls the signature is new since
  // `found` and wins from either side; in the third it was already there, so noting the customer's
  // absence is a deliberate change and counts.
  it('keeps a signature, though somebody else noted that nobody was there', () => {
    const signed = { ...found, signature_png: 'data:' }
    expect(joined(signed, { ...found, customer_present: false }, found)).toEqual(signed)
    expect(joined({ ...found, customer_present: false }, signed, found)).toEqual(signed)
    expect(joined(signed, { ...found, customer_present: false }, signed)).toMatchObject({ customer_present: false })
  })
})
