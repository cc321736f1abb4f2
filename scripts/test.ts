/*
 * Runs each command in turn and ends the process at the first failure, so the browsers are only
 * seen to, and the journeys only run, once the steps before them have passed.
 */
import { spawnSync } from 'node:child_process'
import { ensureChromium } from './chromium.ts'
import { ensureWebKit, hasWebKit } from './webkit.ts'

/** Everything that has to hold before a change may land. Stops at the first step that fails. */
const STEPS: [name: string, command: string][] = [
  ['Types', 'tsc --noEmit'],
  ['Lint and format', 'biome check --error-on-warnings .'],
  ['Row types are current', 'tsx scripts/row-types.ts --check'],
  ['Units', 'vitest run'],
  ['Build', 'npm run build'],
  ['Build for journeys', 'vite build --mode journeys'],
]

function run(name: string, command: string): void {
  const start = Date.now()
  console.log(`\n── ${name}: ${command}`)
  const { status } = spawnSync(command, { shell: true, stdio: 'inherit' })
  if (status !== 0) {
    console.error(`\n${name} failed.`)
    // A command killed by a signal has the status null, which must still end as a failure: null ||
    // 1 is 1.
    process.exit(status || 1)
  }
  console.log(`── ${name}: ${((Date.now() - start) / 1000).toFixed(1)} s`)
}

for (const [name, command] of STEPS) run(name, command)
ensureChromium()
ensureWebKit()
run('Journeys', 'playwright test')
if (!hasWebKit()) {
  console.log("\nNot tried in Safari's engine: this machine lacks it. Debian has it as webkit2gtk-driver and xvfb.")
}
