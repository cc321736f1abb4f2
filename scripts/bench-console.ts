/**
 * Enters a large business in Chromium and times what the console's own scripts take: from the stored session to the
 * drawn calendar, for each redraw, and for each keystroke in a search. The local database answers slower than a hosted
 * one, so the whole time of the entry is told but not judged.
 */

import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type CDPSession, chromium, type Page } from '@playwright/test'
import { openDatabase } from '../backend/database.ts'
import { seed } from '../backend/seed/index.ts'
import { serve } from '../backend/server/serve.ts'
import { createBackend } from '../backend/server/server.ts'
import { staticSite } from '../backend/static-site.ts'
import { installedChromium } from './chromium.ts'
import { growDemo, LARGE } from './large-business.ts'

const FRAME_MS = 16
const RUNS = 9
const TYPED = 'walker 12'
const SITE = '.data/site'

const folder = mkdtempSync(join(tmpdir(), 'tovrena-bench-'))
const db = await openDatabase({ folder })
await seed(db, 'demo')
await growDemo(db)
await db.close()

const server = createServer()
const origin = () => `http://localhost:${(server.address() as AddressInfo).port}`
const backend = createBackend({ folder, origin })
serve(server, backend, staticSite(SITE))
await backend.ready
await new Promise<void>((listening) => server.listen(0, listening))

const browser = await chromium.launch({ executablePath: installedChromium() })
try {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 }, timezoneId: 'America/New_York' })
  await bench(page)
} finally {
  await browser.close()
  server.close()
  server.closeAllConnections()
  await backend.close()
  rmSync(folder, { recursive: true, force: true })
}

async function bench(page: Page): Promise<void> {
  console.log(`${LARGE.jobs} jobs, ${LARGE.payments} payments, ${LARGE.customers} customers in Chromium`)
  page.setDefaultTimeout(120_000)
  const cdp = await page.context().newCDPSession(page)
  // Other work on the machine does not count.
  await cdp.send('Performance.enable', { timeDomain: 'threadTicks' })

  await page.goto(`${origin()}/app/`)
  await page.getByRole('textbox', { name: 'Email', exact: true }).fill('owner@example.com')
  await page.getByLabel('Password', { exact: true }).fill('demo-1234')
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
  const calendar = page.locator('#cal-kpis')
  await calendar.waitFor()

  const start = performance.now()
  await page.reload()
  await calendar.waitFor()
  const whole = performance.now() - start
  console.log(`     ${(await scriptMs(cdp)).toFixed(1).padStart(7)} ms  entry: scripts, of ${whole.toFixed(0)} ms`)
  await page.waitForLoadState('networkidle')

  // Finding a button by its name runs scripts of the test tool, so it is done before the clock starts.
  const find = (name: string) => page.getByRole('button', { name, exact: true }).first().elementHandle()
  const press = async (name: string) => (await find(name))?.evaluate(click)
  const measure = (name: string, act: (run: number) => Promise<void>) => time(page, cdp, name, act)
  const turns = async (name: string, ...buttons: string[]) => {
    const found = await Promise.all(buttons.map(find))
    await measure(name, async (run) => found[run % found.length]?.evaluate(click))
  }
  const typing = (name: string, field: string) =>
    measure(name, (run) => page.locator(field).press(TYPED.charAt(run % TYPED.length)))

  for (const view of ['Agenda', 'Week', 'Month', 'Day']) {
    await press(view)
    await turns(`calendar, ${view.toLowerCase()}: another period`, 'Previous period')
  }
  await turns('from the calendar to the jobs list and back', 'Jobs', 'Calendar')
  await typing('jobs list: a keystroke', '#jobs-search')
  await press('Analytics')
  await turns('analytics: another range', 'This year', 'This month')
  await page.setViewportSize({ width: 390, height: 844 })
  await press('Search customers and jobs')
  await typing('search for customers and jobs: a keystroke', '#shell-search-input')
}

function click(element: Node): void {
  ;(element as HTMLElement).click()
}

async function scriptMs(cdp: CDPSession): Promise<number> {
  const { metrics } = await cdp.send('Performance.getMetrics')
  return (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0) * 1000
}

async function time(page: Page, cdp: CDPSession, name: string, act: (run: number) => Promise<void>): Promise<void> {
  const times: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const before = await scriptMs(cdp)
    await act(run)
    await page.waitForTimeout(250)
    times.push((await scriptMs(cdp)) - before)
  }
  const ms = times.sort((a, b) => a - b)[RUNS >> 1]!
  console.log(`${ms > FRAME_MS ? 'SLOW' : ' ok '} ${ms.toFixed(1).padStart(7)} ms  ${name}`)
  if (ms > FRAME_MS) process.exitCode = 1
}
