/*
 * Runs the whole system and asks it over HTTP for a source file, a folder without its slash and a
 * kept data file.
 */
import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect, it } from 'vitest'
import { RunningSystem } from '../tests/running-system.ts'

it('serves the sources, and nothing of the kept data', async () => {
  const system = await RunningSystem.start({ pages: [] })
  try {
    const status = async (path: string) => (await fetch(system.url + path)).status
    expect(await status('/admin/main.ts')).toBe(200)
    // Without the last slash the page would look for its files beside its folder.
    expect((await fetch(`${system.url}/admin?b=demo`)).url).toBe(`${system.url}/admin/?b=demo`)
    const copies = fileURLToPath(new URL('../.data/copies/', import.meta.url))
    const file = `/@fs${copies}${readdirSync(copies)[0]}`
    // Vite handles these queries in different ways, so each form has to be refused by itself.
    expect(await Promise.all(['', '?raw', '?url', '?import&raw'].map((query) => status(file + query)))).toEqual([
      403, 403, 403, 403,
    ])
  } finally {
    await system.stop()
  }
})
