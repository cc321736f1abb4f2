/*
 * Checks what a record shows while several writes to the same field are under way and some are
 * refused. One helper starts all the writes at once, lets them finish in order and returns the
 * stage that is left; the table gives the choices and the expected end.
 */
import { expect, it } from 'vitest'
import { ShownAhead } from './shown-ahead.ts'

interface Customer {
  id: string
  stage: string
}

/** Chooses stages one after the other while the answers are on their way, and then answers them in order. */
async function choose(...choices: [stage: string, isRefused: boolean][]): Promise<string> {
  const customer: Customer = { id: 'c', stage: 'lead' }
  const ahead = new ShownAhead<Customer>((record, fields) => Object.assign(record, fields))
  let turn = Promise.resolve()
  const writes = choices.map(([stage, isRefused]) => {
    const before = turn
    const write = ahead.whileWriting(customer, { stage }, async (isStored) => {
      await before
      if (isRefused) throw new Error('refused')
      isStored()
    })
    // Holds before any write was answered, because the new value is shown before the first await.
    expect(customer.stage).toBe(stage)
    // Swallows the refusal, so that the next write still gets its turn and Promise.all does not
    // reject.
    turn = write.catch(() => undefined)
    return turn
  })
  await Promise.all(writes)
  return customer.stage
}

// In the third case "new" is stored first and becomes the value to return to, so refusing
// "existing" ends at "new", not "lead". In the last, the refusal of "new" finds "existing" on the
// record and leaves it alone.
it.each([
  ['stays when it is stored', [['new', false]], 'new'],
  ['goes back when it is refused', [['new', true]], 'lead'],
  [
    'goes back to the choice that was stored meanwhile',
    [
      ['new', false],
      ['existing', true],
    ],
    'new',
  ],
  [
    'goes back to the first value when all are refused',
    [
      ['new', true],
      ['existing', true],
    ],
    'lead',
  ],
  [
    'keeps a later choice',
    [
      ['new', true],
      ['existing', false],
    ],
    'existing',
  ],
] as [string, [string, boolean][], string][])('a choice %s', async (_, choices, stage) => {
  expect(await choose(...choices)).toBe(stage)
})
