/*
 * Checks what an edit writes when others may store changes meanwhile and a save may fail halfway.
 * Each case changes the form, may take in a newer record, and then reads the columns or list
 * entries to write.
 */
import { describe, expect, it } from 'vitest'
import { Changes, ListChanges } from './changes-since.ts'

const stored = { name: 'Regulars', kind: 'percent', value: 10, note: '', people: ['nora', 'victor'] }

/**
 * The copy is shallow and `people` remains one shared array, so tests assign a new list instead of
 * changing it in place.
 */
const edit = () => new Changes({ ...stored }, { together: [['kind', 'value']], lists: ['people'] })

describe('an edit', () => {
  it('writes only what was changed, with what belongs to it', () => {
    const changes = edit()
    expect([changes.isDirty, changes.columns()]).toEqual([false, {}])
    changes.form.value = 15
    expect([changes.isDirty, changes.columns()]).toEqual([true, { kind: 'percent', value: 15 }])
  })

  // Kind stays "percent" though nobody touched it here, because it belongs to the changed value:
  // 15 with the other person's "fixed" would mean something else.
  it('lets untouched fields follow what somebody else stored, and keeps the others', () => {
    const changes = edit()
    changes.form.value = 15
    expect(changes.take({ ...stored, kind: 'fixed', value: 20, name: 'Friends' })).toBe(true)
    expect(changes.form).toMatchObject({ name: 'Friends', kind: 'percent', value: 15 })
    expect(changes.columns()).toEqual({ kind: 'percent', value: 15 })
  })

  it('puts back a value that a lost save may have stored, also after the record was read with or without it', () => {
    for (const note of ['wrong', '']) {
      const changes = edit()
      changes.form.note = 'wrong'
      // Asking for the columns counts as sending them, so the note must be written from now on,
      // even when it equals the record again.
      changes.columns()
      changes.take({ ...stored, note })
      changes.form.note = ''
      changes.take({ ...stored, note: 'wrong' })
      expect(changes.columns()).toEqual({ note: '' })
    }
  })

  it('begins anew once everything is stored', () => {
    const changes = edit()
    changes.form.name = 'Friends'
    changes.form.people = ['nora']
    changes.columns()
    changes.list('people')
    changes.stored()
    expect([changes.columns(), changes.list('people')]).toEqual([{}, { added: [], removed: [] }])
    changes.take({ ...stored, name: 'Family', people: ['victor'] })
    expect(changes.form).toMatchObject({ name: 'Family', people: ['victor'] })
  })

  // JSON turns NaN into null, so a comparison by JSON text alone would miss this change.
  it('knows an amount that cannot be read from an empty one', () => {
    const changes = new Changes<{ cents: number | null }>({ cents: null })
    changes.form.cents = Number.NaN
    expect(changes.isDirty).toBe(true)
  })
})

describe('a list', () => {
  it('is changed by its entries, so that two people may change it', () => {
    const changes = edit()
    changes.form.people = ['victor', 'grace']
    changes.take({ ...stored, people: ['nora', 'victor', 'sam'] })
    // The other person's order comes first, without nora and with sam; grace is appended.
    expect(changes.form.people).toEqual(['victor', 'sam', 'grace'])
    expect([changes.list('people'), changes.columns()]).toEqual([{ added: ['grace'], removed: ['nora'] }, {}])
  })

  it('puts right what a failed save may have added or removed', () => {
    const changes = new ListChanges(['nora', 'victor'])
    changes.of(['victor', 'grace'])
    // The first save may have added grace and removed nora. With the old list wanted again, both
    // are reversed, and both stay among the changes to send.
    expect(changes.take(['nora', 'victor'], ['victor', 'grace'])).toEqual(['victor', 'nora'])
    expect(changes.of(['nora', 'victor'])).toEqual({ added: ['nora'], removed: ['grace'] })
  })
})
