import { expect, it } from 'vitest'
import { Records } from './collections.ts'
import { Writes } from './writes.ts'

it('reads a record again after its last write, also when that one was refused', async () => {
  const done: string[] = []
  const writes = new Writes(new Records(), async (id) => done.push(`read ${id}`))
  const write = (name: string, error?: Error) =>
    writes.run('job', async () => {
      done.push(name)
      if (error) throw error
    })
  const price = write('price')
  const refused = write('discount', new Error('This code was used up.'))
  await price
  await expect(refused).rejects.toThrow('used up')
  expect(done).toEqual(['price', 'discount', 'read job'])
})
