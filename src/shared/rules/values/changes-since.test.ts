/*
 * Plays through an edit that stays open while others store the same record, and checks what the
 * form shows and what a save would write. A test usually changes the form, hands `take` the record
 * as read again, and then compares the form, `columns`, `list` or `lineChange`. The order of calls
 * matters, because `columns` also remembers what it returned as possibly stored. Where its result
 * is dropped, it stands for a save whose answer was lost or is still to come; `stored` is the
 * answer that ends this state.
 */
import { describe, expect, it } from 'vitest'
import { Changes } from './changes-since.ts'
import { ListChanges } from './followers.ts'

const stored = { name: 'Regulars', kind: 'percent', value: 10, note: '', people: ['nora', 'victor'] }

/**
 * The copy is shallow: fields can be set without touching `stored`, but `people` is still the
 * shared array, so tests put a new array in its place instead of changing it.
 */
const edit = () => new Changes({ ...stored }, { together: [['kind', 'value']], lists: ['people'] })

describe('an edit', () => {
  it('writes only what was changed, with what belongs to it', () => {
    const changes = edit()
    expect([changes.isDirty, changes.columns()]).toEqual([false, {}])
    changes.form.value = 15
    // Only `value` differs from what was found; `kind` is added by its `together` group, so that
    // 15 is never stored beside a unit somebody else chose.
    expect([changes.isDirty, changes.columns()]).toEqual([true, { kind: 'percent', value: 15 }])
  })

  it('lets untouched fields follow what somebody else stored, and keeps the others', () => {
    const changes = edit()
    changes.form.value = 15
    // The answer is true because `name` changed on the form. `kind` is held back along with
    // `value`, or the form would show 15 as a fixed amount.
    expect(changes.take({ ...stored, kind: 'fixed', value: 20, name: 'Friends' })).toBe(true)
    expect(changes.form).toMatchObject({ name: 'Friends', kind: 'percent', value: 15 })
    expect(changes.columns()).toEqual({ kind: 'percent', value: 15 })
  })

  it('puts back a value that a lost save may have stored, also after the record was read with or without it', () => {
    // The lost save may have reached the record or not, so the next reading finds either 'wrong'
    // or the empty note.
    for (const note of ['wrong', '']) {
      const changes = edit()
      changes.form.note = 'wrong'
      changes.columns()
      changes.take({ ...stored, note })
      changes.form.note = ''
      changes.take({ ...stored, note: 'wrong' })
      // The note equals what was first found, so a plain comparison would write nothing and leave
      // 'wrong' in the record. It is written because `columns` returned it once before.
      expect(changes.columns()).toEqual({ note: '' })
    }
  })

  it('begins anew once everything is stored', () => {
    const changes = edit()
    changes.form.name = 'Friends'
    changes.form.people = ['nora']
    changes.columns()
    changes.list('people')
    // What was sent becomes the new starting point, and the followers are built anew from it.
    // Without that, 'Friends' and the removal of victor would count as changes with every later
    // save.
    changes.stored()
    expect([changes.columns(), changes.list('people')]).toEqual([{}, { added: [], removed: [] }])
    changes.take({ ...stored, name: 'Family', people: ['victor'] })
    expect(changes.form).toMatchObject({ name: 'Family', people: ['victor'] })
  })

  it.each([{}, { inParts: true }])('leaves alone what others stored before its answer came, %o', (parts) => {
    const changes = new Changes({ name: '', note: '', people: ['nora'] }, { ...parts, lists: ['people'] })
    changes.form.name = 'Friends'
    changes.columns()
    // This reading comes between the save and its answer. The note of the others has to enter the
    // sent copy too, or `stored` would go back to an empty note and take 'theirs' for a change
    // made here.
    changes.take({ name: 'Friends', note: 'theirs', people: ['nora', 'sam'] })
    changes.stored()
    expect([changes.isDirty, changes.columns()]).toEqual([false, {}])
    expect(changes.list('people')).toEqual({ added: [], removed: [] })
  })

  it('follows the parts of a field, where two people may each change some', () => {
    const found = { days: ['Mon', 'Tue'], hours: { from: 7, to: 18 } }
    const changes = new Changes(structuredClone(found), { inParts: true })
    changes.take(found)
    changes.form.days = ['Tue']
    changes.form.hours = { ...changes.form.hours, from: 8 }
    expect(changes.columns()).toEqual(changes.form)
    changes.take({ days: ['Tue', 'Sun'], hours: { from: 8, to: 20 } })
    expect(changes.form).toEqual({ days: ['Tue', 'Sun'], hours: { from: 8, to: 20 } })
    // The first save may have been stored or not: what is put back now counts.
    changes.form.hours = { ...changes.form.hours, from: 7 }
    // `from` is back at the 7 that was found first, yet the record holds 8 from the earlier save.
    // The try that was remembered makes 7 count as a change, while `to` still follows the others
    // to 21.
    changes.take({ days: ['Tue', 'Sun'], hours: { from: 8, to: 21 } })
    expect(changes.columns()).toEqual({ days: ['Tue', 'Sun'], hours: { from: 7, to: 21 } })
  })

  it('knows an amount that cannot be read from an empty one', () => {
    const changes = new Changes<{ cents: number | null }>({ cents: null })
    // NaN stands for an amount that can't be read. A comparison by JSON text would miss it, since
    // NaN and null are both written as null there.
    changes.form.cents = Number.NaN
    expect(changes.isDirty).toBe(true)
  })
})

describe('a list', () => {
  it('is changed by its entries, so that two people may change it', () => {
    const changes = edit()
    changes.form.people = ['victor', 'grace']
    changes.take({ ...stored, people: ['nora', 'victor', 'sam'] })
    // Stored entries come first in their stored order, without nora, who was taken off here;
    // grace, who was added here, goes to the end.
    expect(changes.form.people).toEqual(['victor', 'sam', 'grace'])
    expect([changes.list('people'), changes.columns()]).toEqual([{ added: ['grace'], removed: ['nora'] }, {}])
  })

  it('still changes what somebody else changed meanwhile, because a change may reach more than this record', () => {
    const changes = new ListChanges(['nora', 'victor'])
    const shown = changes.take(['nora', 'grace'], ['nora', 'grace'])
    // Record and form agree by now, so comparing them gives nothing. `take` noted grace and victor
    // as touched when it found that others had done the same.
    expect(changes.of(shown)).toEqual({ added: ['grace'], removed: ['victor'] })
  })

  it('puts right what a failed save may have added or removed', () => {
    const changes = new ListChanges(['nora', 'victor'])
    // Called for its effect: nora and grace count as written from here on, whatever the record
    // turns out to hold.
    changes.of(['victor', 'grace'])
    expect(changes.take(['nora', 'victor'], ['victor', 'grace'])).toEqual(['victor', 'nora'])
    expect(changes.of(['nora', 'victor'])).toEqual({ added: ['nora'], removed: ['grace'] })
  })
})

it('a list that is stored in one column takes part in what others did, and is put right after a lost answer', () => {
  // The list is left out of `columns` by its field name only. Under the column name `staff` it is
  // written as a whole, with the entries of both people.
  const columns = ({ people }: typeof stored) => ({ staff: people })
  const changes = new Changes({ ...stored }, { columns, lists: ['people'] })
  changes.form.people = ['nora', 'victor', 'grace']
  changes.take({ ...stored, people: ['nora', 'victor', 'sam'] })
  expect(changes.columns()).toEqual({ staff: ['nora', 'victor', 'sam', 'grace'] })
  changes.form.people = ['nora', 'victor', 'sam']
  changes.take({ ...stored, people: ['nora', 'victor', 'sam', 'grace'] })
  expect(changes.columns()).toEqual({ staff: ['nora', 'victor', 'sam'] })
})

describe('lines', () => {
  const wash = { id: 'a', name: 'Wash', price: 40 }
  const wax = { id: 'b', name: 'Wax', price: 60 }
  // The lines are copied one by one because tests set prices directly on them, which would
  // otherwise change `wash` and `wax` for the tests that follow.
  const lines = () => new Changes({ lines: [{ ...wash }, { ...wax }] }, { lines: ['lines'] })

  it('are changed field by field, and go and come one by one', () => {
    const changes = lines()
    const polish = { id: 'c', name: 'Polish', price: 90 }
    const seal = { id: 'd', name: 'Seal', price: 20 }
    changes.form.lines = [{ ...wash, price: 45 }, polish]
    // Somebody else renamed the first line and added seal, while here its price was changed, wax
    // removed and polish added. None of these touch the same field, so all of them stay.
    changes.take({ lines: [{ ...wash, name: 'Hand wash' }, wax, seal] })
    const merged = [{ id: 'a', name: 'Hand wash', price: 45 }, seal, polish]
    expect(changes.columns()).toEqual({ lines: merged })
    expect(changes.lineChange('lines')).toEqual({ changed: [{ id: 'a', price: 45 }, polish], removed: ['b'] })
  })

  it('stay away when somebody else removed them, unless they were changed here', () => {
    const changes = lines()
    changes.form.lines[1]!.price = 65
    changes.take({ lines: [] })
    // The untouched line goes with the removal. The changed one comes back whole, with its name,
    // as there is no stored line left to add a price to.
    expect(changes.form.lines).toEqual([{ ...wax, price: 65 }])
  })

  it('get their former price back after a lost answer, also before anybody read them again', () => {
    const changes = lines()
    changes.form.lines[0]!.price = 4
    changes.columns()
    changes.form.lines[0]!.price = wash.price
    const putBack = { changed: [{ id: 'a', price: wash.price }], removed: [] }
    // The form equals what was found, but the price of 4 may be stored, so the lines are written
    // all the same.
    expect(changes.columns()).toEqual({ lines: [wash, wax] })
    expect(changes.lineChange('lines')).toEqual(putBack)
    changes.take({ lines: [{ ...wash, price: 4 }, wax] })
    expect(changes.form.lines[0]!.price).toBe(wash.price)
    expect(changes.lineChange('lines')).toEqual(putBack)
  })

  it('are put right after a lost answer', () => {
    const changes = lines()
    changes.form.lines = [{ ...wash, price: 4 }, wax, { id: 'c', name: 'Polsh', price: 90 }]
    const sent = structuredClone(changes.form.lines)
    changes.columns()
    changes.take({ lines: sent })
    // Leaving out line 'c' has to count as a removal: its id was written before, so the next
    // `take` drops it although the record still holds it.
    changes.form.lines = [wash, wax]
    changes.take({ lines: sent })
    expect(changes.columns()).toEqual({ lines: [wash, wax] })
  })
})

it('notes of two people both stay', () => {
  const changes = new Changes({ notes: 'Two dogs.' }, { notes: ['notes'] })
  changes.form.notes = 'Two dogs. Gate'
  // With `true` the person is still typing, so the text stays as it is and the follower keeps its
  // old starting point. The later `take` can then still join both additions.
  changes.take({ notes: 'Two dogs. Call first.' }, true)
  expect(changes.form.notes).toBe('Two dogs. Gate')
  changes.form.notes = 'Two dogs. Gate 4.'
  changes.take({ notes: 'Two dogs. Call first.' })
  expect(changes.columns()).toEqual({ notes: 'Two dogs. Call first.\nGate 4.' })
  changes.take({ notes: 'Two dogs. Call first.\nGate 4.' })
  changes.form.notes = 'Two dogs. Call first.'
  changes.take({ notes: 'Two dogs. Call first.\nGate 4.' })
  // The stored text is one that was sent from here, so its last line isn't taken for somebody
  // else's and can be deleted again.
  expect(changes.columns()).toEqual({ notes: 'Two dogs. Call first.' })
})

it('notes whose answer got lost follow what others correct in them afterwards', () => {
  const changes = new Changes({ notes: '' }, { notes: ['notes'] })
  changes.form.notes = 'Gate 1234. Dog'
  changes.columns()
  changes.take({ notes: 'Gate 1234. Dog' })
  // The notes were read back and not typed in since, so a text that was never sent from here is a
  // correction. It replaces the form's text instead of being joined to it.
  changes.take({ notes: 'Gate 1243. Dog' })
  expect(changes.columns()).toEqual({ notes: 'Gate 1243. Dog' })
})
