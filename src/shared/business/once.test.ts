import { expect, it, vi } from 'vitest'
import { once } from './once.ts'

vi.mock('./backend.ts', () => ({}))

/** What a back end has by id; the answers of as many writes get lost as it is told. */
class Shelf {
  readonly rows = new Map<string, string>()
  lost = 0

  readonly put = (name: string, form?: string) =>
    once(
      ['customer', name],
      async (id) => {
        this.rows.set(id, name)
        if (this.lost-- > 0) throw new TypeError('Failed to fetch')
        return id
      },
      form,
    ).catch(() => 'no answer')
}

it('keeps one record through lost answers, a form opened anew and a correction there', async () => {
  const shelf = new Shelf()
  shelf.lost = 2
  await shelf.put('Jon', 'first form')
  await shelf.put('Jon', 'second form')
  expect(await shelf.put('John', 'second form')).toBe('first form')
  expect([...shelf.rows]).toEqual([['first form', 'John']])
  // Now it is known what became of it, and the same name is somebody else's.
  expect(await shelf.put('Jon', 'third form')).toBe('third form')
  expect(shelf.rows.size).toBe(2)
})
