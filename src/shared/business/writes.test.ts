import { expect, it } from 'vitest'
import { Records } from './collections.ts'
import { Writes } from './writes.ts'

it('reads a record again after its last write, also when that one was refused', async () => {
  const done: string[] = []
  const writes = new Writes(new Records(), async (id) => {
    done.push(`read ${id}`)
    return { id }
  })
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

it.each([
  ['stored', () => 'stored', { answer: 'stored' }],
  ['not there yet', () => undefined, { told: 'No answer. It may have been saved.' }],
  [
    'not to be read',
    () => Promise.reject(new Error('Failed to fetch')),
    { told: 'No answer. It may have been saved.' },
  ],
])('a write without an answer that is %s ends as what is known', async (_, find, expected) => {
  const writes = new Writes(new Records(), async (id) => ({ id }))
  const lost = () => Promise.reject(new TypeError('Failed to fetch'))
  const told = writes.run('job', lost, find).then(
    (answer) => ({ answer }),
    (error) => ({ told: error.message }),
  )
  expect(await told).toEqual(expected)
})
