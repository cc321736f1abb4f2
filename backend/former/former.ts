import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { gunzipSync, gzipSync } from 'node:zlib'
import type { Home } from '../schema/apply.ts'

/**
 * What databases hold that were made and worked with by versions that landed: the schema and the rows of each in one
 * file, written by `scripts/former-version.ts`. `gzip -dc FILE` shows it.
 */

export interface Part {
  home: Home | 'both'
  sql: string
}

const FOLDER = fileURLToPath(new URL('.', import.meta.url))

const fileOf = (commit: string) => `${FOLDER}${commit}.sql.gz`

export const formerVersions = () => readdirSync(FOLDER).flatMap((name) => /^(\w+)\.sql\.gz$/.exec(name)?.[1] ?? [])

/** Answers the file. */
export function keepFormer(commit: string, parts: Part[]): string {
  const text = parts.map(({ home, sql }) => `--- ${home}\n${sql.trim()}\n`).join('')
  writeFileSync(fileOf(commit), gzipSync(text, { level: 9 }))
  return fileOf(commit)
}

/** For one transaction. */
export function formerDatabase(commit: string, home: Home): string[] {
  const parts = gunzipSync(readFileSync(fileOf(commit)))
    .toString()
    .split(/^--- (local|hosted|both)\n/m)
  return parts.filter((_, index) => index % 2 === 0 && ['both', home].includes(parts[index - 1] ?? ''))
}
