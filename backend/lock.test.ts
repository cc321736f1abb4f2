/*
 * Tries the lock file against a second process, a second copy of the module and a process id that
 * was given anew. Each test has a folder of its own, and `unlock` also clears the path from the
 * module's memory. An answer of undefined means that the lock was taken.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lock, unlock } from './lock.ts'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovrena-lock-'))
  file = join(folder, 'lock')
})
afterEach(() => {
  unlock(file)
  rmSync(folder, { recursive: true, force: true })
})

it('is held by one process until it ends, however it ends', async () => {
  const code = `import(${JSON.stringify(new URL('./lock.ts', import.meta.url).href)}).then(({ lock }) => {
    lock(${JSON.stringify(file)}); console.log('held'); setInterval(() => {}, 1000) })`
  const other = spawn(process.execPath, ['--import', 'tsx', '-e', code], { stdio: ['ignore', 'pipe', 'inherit'] })
  // Waits for "held"; otherwise this process could be first.
  await once(other.stdout, 'data')
  expect(lock(file)).toEqual({ heldBy: other.pid })
  // Leaves no time to tidy up, so the file stays and `lock` has to notice that its holder is gone.
  other.kill('SIGKILL')
  await once(other, 'exit')
  expect(lock(file)).toBeUndefined()
})

it('is held by one thread of a process', async () => {
  lock(file)
  // A thread has its own modules, and the process in common with the others.
  vi.resetModules()
  // The fresh copy remembers no lock, so it has to recognise the holder from the file: this
  // process id with the same beginning.
  const otherThread = await import('./lock.ts')
  expect(otherThread.lock(file)).toEqual({ heldBy: process.pid })
})

it('of a dead process holds nobody back when its id belongs to another one now', () => {
  lock(file)
  const [, began] = readFileSync(file, 'utf8').split(' ')
  // Otherwise the module would remember the lock and answer without reading the file.
  unlock(file)
  // The test's parent runs, but did not begin at that moment.
  writeFileSync(file, `${process.ppid} ${began}9`)
  expect(lock(file)).toBeUndefined()
})
