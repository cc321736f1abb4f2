import { readFileSync, rmSync, writeFileSync } from 'node:fs'

/** Process ids come back after a restart of the machine: one in a file proves nothing about this process. */
const held = new Set<string>()

function isRunning(id: number): boolean {
  if (id === process.pid || !id) return false
  try {
    return process.kill(id, 0)
  } catch (error) {
    // Another user's process can't be signalled, but it is there.
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}

function holderOf(file: string): number {
  try {
    return Number(readFileSync(file, 'utf8'))
  } catch {
    return 0
  }
}

/**
 * Takes a lock file for this process, or names the process that holds it. Whoever was killed holds nothing any more.
 */
export function lock(file: string): { heldBy: number } | undefined {
  if (held.has(file)) return { heldBy: process.pid }
  try {
    writeFileSync(file, String(process.pid), { flag: 'wx' })
    held.add(file)
    return undefined
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
  const heldBy = holderOf(file)
  if (isRunning(heldBy)) return { heldBy }
  rmSync(file, { force: true })
  return lock(file)
}

export function unlock(file: string): void {
  if (held.delete(file)) rmSync(file, { force: true })
}
