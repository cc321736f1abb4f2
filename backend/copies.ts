import { createHash, randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { PGlite } from '@electric-sql/pglite'
import { lock, unlock } from './lock.ts'

const COPIES = fileURLToPath(new URL('../.data/copies/', import.meta.url))

/** Changes whenever one of the files does. */
export function versionOf(files: Iterable<string>): string {
  const hash = createHash('sha256')
  for (const file of files) hash.update(readFileSync(file))
  return hash.digest('hex').slice(0, 16)
}

/** A source file with everything of this code base that it imports. */
export function withImports(file: string, found = new Set<string>()): Set<string> {
  if (found.has(file)) return found
  found.add(file)
  for (const [, path = ''] of readFileSync(file, 'utf8').matchAll(/ from '(\.[^']+)'/g))
    withImports(resolve(dirname(file), path), found)
  return found
}

/**
 * A database as a file that others open in a fraction of the time that making one takes. Of all who need it at once a
 * single one makes it; copies of older versions are cleared away.
 */
export async function keptCopy(kind: string, version: string, make: () => Promise<PGlite>): Promise<Blob> {
  const name = `${kind}-${version}`
  const file = join(COPIES, name)
  mkdirSync(COPIES, { recursive: true })
  while (!existsSync(file)) {
    if (lock(`${file}.lock`)) {
      await wait(100)
      continue
    }
    // Whoever finds the lock of a killed process may take it together with another.
    const unfinished = `${file}.${randomUUID()}`
    try {
      writeFileSync(unfinished, await dump(await make()))
      renameSync(unfinished, file)
    } finally {
      unlock(`${file}.lock`)
    }
    for (const old of readdirSync(COPIES))
      if (old.startsWith(`${kind}-`) && !old.startsWith(name)) rmSync(join(COPIES, old), { force: true })
  }
  return new Blob([readFileSync(file)])
}

async function dump(db: PGlite): Promise<Buffer> {
  try {
    return Buffer.from(await (await db.dumpDataDir('none')).arrayBuffer())
  } finally {
    await db.close()
  }
}
