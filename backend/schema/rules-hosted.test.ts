import { vi } from 'vitest'

// The same row rules, where a hosted project's default grants were at work before.
vi.mock('../database.ts', async () => {
  const { deployedProject } = await import('../real-postgres/project.ts')
  return { openDatabase: deployedProject }
})

await import('./rules.test.ts')
