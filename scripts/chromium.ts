import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { chromium } from '@playwright/test'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** The first of the given programs that this machine has. */
export function onPath(...names: string[]): string | undefined {
  return (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find(existsSync)
}

function playwrightsOwn(): string | undefined {
  const path = chromium.executablePath()
  return existsSync(path) ? path : undefined
}

const run = (command: string, args: string[]) => spawnSync(command, args, { stdio: 'inherit' }).status === 0

/** Does nothing where there is no apt, or no right to use it. */
export function installWithApt(...packages: string[]): void {
  const isRoot = process.getuid?.() === 0
  const hasApt = spawnSync('apt-get', ['--version']).status === 0
  if (isRoot && hasApt && run('apt-get', ['update', '-qq'])) run('apt-get', ['install', '-y', '-qq', ...packages])
}

/** The browser for the journeys: a setting, or one on the machine. */
export function installedChromium(): string | undefined {
  return process.env.CHROMIUM || onPath(...NAMES) || playwrightsOwn()
}

const SHELL = 'chromium-headless-shell'

/** The same browser without its window, bars and tabs, where the machine has that: each journey takes a fifth less. */
export const lightChromium = () => process.env.CHROMIUM || onPath(SHELL) || installedChromium()

/** Installs a browser where there is none. */
export function ensureChromium(): void {
  // Only some systems have it as a package.
  if (!process.env.CHROMIUM && !onPath(SHELL)) installWithApt(SHELL)
  if (installedChromium()) return

  console.log('There is no Chromium on this machine; installing one.')
  installWithApt('chromium')
  if (!onPath(...NAMES)) execFileSync('npx', ['playwright', 'install', 'chromium'], { stdio: 'inherit' })
  if (!installedChromium()) throw new Error('No Chromium could be installed. Name one in the setting CHROMIUM.')
}
