/*
 * Searches the text of the project for paths of files and fails with those that lead nowhere, each
 * beside the file that names it. One listing of five folders serves both as the places to search
 * and as what exists.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

const ROOT = new URL('../', import.meta.url)
const FOLDERS = ['src', 'backend', 'scripts', 'tests', 'docs']

/**
 * Windows separates with backslashes; turned into slashes, the paths compare equal to those in the
 * text.
 */
const files = FOLDERS.flatMap((folder) =>
  readdirSync(new URL(folder, ROOT), { recursive: true, encoding: 'utf8' }).map(
    (path) => `${folder}/${path.replaceAll('\\', '/')}`,
  ),
)
const textOf = (file: string) => readFileSync(new URL(file, ROOT), 'utf8')

/** Each path that stands there, and the file that names it. */
const named = (where: RegExp, path: RegExp) =>
  files
    .filter((file) => where.test(file) && !file.startsWith('backend/former/'))
    .flatMap((file) => [...textOf(file).matchAll(path)].map(([, found = '']) => ({ file, found })))

it('comments send nobody to a file that has moved', () => {
  const pointers = named(/\.(ts|sql|css)$/, /\b((?:src|backend|scripts|docs)\/[\w./-]+\.(?:ts|sql|css|md))\b/g)
  // Without this, a pattern that finds nothing would pass with an empty list.
  expect(pointers.length).toBeGreaterThan(50)
  expect(pointers.filter(({ found }) => !files.includes(found))).toEqual([])
})

it('the guides name files that are there', () => {
  const pointers = named(/^docs\/.*\.md$/, /`((?:[\w.-]+\/)+[\w.-]+\.(?:ts|sql|css))`/g)
  // Some paths begin in the folder that their table is about.
  const isThere = (path: string) => files.some((file) => `/${file}`.endsWith(`/${path}`))
  expect(pointers.length).toBeGreaterThan(50)
  expect(pointers.filter(({ found }) => !isThere(found))).toEqual([])
})
