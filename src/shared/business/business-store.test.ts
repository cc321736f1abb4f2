/*
 * Runs two stores for different businesses over one shared set of values, to show that their keys
 * do not collide and that a key without a business is handed over once.
 */
import { expect, it, vi } from 'vitest'
import { BusinessStore } from './business-store.ts'

// The store's module builds its own instance from this id while it is being imported.
vi.mock('./backend.ts', () => ({ BUSINESS_ID: 'demo' }))

function storage(values: Record<string, string>): Storage {
  return {
    getItem: (key: string) => values[key] ?? null,
    setItem: (key: string, value: string) => {
      values[key] = value
    },
    removeItem: (key: string) => {
      delete values[key]
    },
  } as unknown as Storage
}

it('keeps businesses apart, and what was kept before there were several goes to the first that asks', () => {
  const values = { 'tovrena.seen': '7' }
  const [demo, harbor] = ['demo', 'harbor'].map((business) => new BusinessStore(() => storage(values), business))
  // The order matters: demo asks first and moves the bare key to its own name, so harbor finds
  // nothing.
  expect([demo!.get('tovrena.seen'), harbor!.get('tovrena.seen')]).toEqual(['7', null])
  harbor!.setJson('tovrena.seen', 9)
  expect([demo!.getJson('tovrena.seen'), harbor!.getJson('tovrena.seen')]).toEqual([7, 9])
  demo!.remove('tovrena.seen')
  expect(demo!.get('tovrena.seen')).toBeNull()
})
