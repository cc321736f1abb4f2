import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Home } from '../schema/apply.ts'

/** What databases hold that were made and worked with by versions that landed, written by `scripts/former-version.ts`. */

export interface Part {
  home: Home | 'both'
  sql: string
}

const FOLDER = fileURLToPath(new URL('.', import.meta.url))

export const formerFile = (commit: string) => `${FOLDER}${commit}.sql`

export const formerVersions = () => readdirSync(FOLDER).flatMap((name) => /^(\w+)\.sql$/.exec(name)?.[1] ?? [])

export const textOfParts = (parts: Part[]) => parts.map(({ home, sql }) => `--- ${home}\n${sql.trim()}\n`).join('')

/** For one transaction. */
export function formerDatabase(commit: string, home: Home): string[] {
  const parts = readFileSync(formerFile(commit), 'utf8').split(/^--- (local|hosted|both)\n/m)
  return parts.filter((_, index) => index % 2 === 0 && ['both', home].includes(parts[index - 1] ?? ''))
}
