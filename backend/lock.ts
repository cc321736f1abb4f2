import { execFileSync } from 'node:child_process'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'

const held = new Set<string>()

interface Holder {
  id: number
  /** When the process began, as the system tells it: ids are given anew, moments are not. */
  began: string
}

function beganAt(id: number): string {
  try {
    if (process.platform !== 'linux')
      return execFileSync('ps', ['-o', 'lstart=', '-p', String(id)], {
        env: { ...process.env, LC_ALL: 'C', TZ: 'UTC' },
      })
        .toString()
        .trim()
    const stat = readFileSync(`/proc/${id}/stat`, 'utf8')
    // The second field is the program's name in brackets, which may hold anything; the moment is the 22nd.
    return stat.slice(stat.lastIndexOf(')') + 2).split(' ')[19] ?? ''
  } catch {
    return ''
  }
}

function isRunning({ id, began }: Holder): boolean {
  if (!id) return false
  // Another thread of this process, unless the id was an earlier one's: containers give the same ones anew.
  if (id === process.pid) return !!began && began === beganAt(id)
  try {
    process.kill(id, 0)
  } catch (error) {
    // Another user's process can't be signalled, but it is there.
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') return false
  }
  const now = beganAt(id)
  return !began || !now || began === now
}

function holderOf(file: string): Holder {
  try {
    const [id, ...began] = readFileSync(file, 'utf8').split(' ')
    return { id: Number(id), began: began.join(' ') }
  } catch {
    return { id: 0, began: '' }
  }
}

/**
 * Takes a lock file for this thread, or names the process that holds it. Whoever was killed holds nothing any more.
 */
export function lock(file: string): { heldBy: number } | undefined {
  if (held.has(file)) return { heldBy: process.pid }
  try {
    writeFileSync(file, `${process.pid} ${beganAt(process.pid)}`, { flag: 'wx' })
    held.add(file)
    return undefined
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
  }
  const holder = holderOf(file)
  if (isRunning(holder)) return { heldBy: holder.id }
  rmSync(file, { force: true })
  return lock(file)
}

export function unlock(file: string): void {
  if (held.delete(file)) rmSync(file, { force: true })
}
