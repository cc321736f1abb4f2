/**
 * Enters a large business in Chromium and prints what people wait for beside the figures to reach. A word picks what
 * is measured by its name: `npm run bench -- phone`, `freeze`, `timesheets`, `redraws`, `rules`.
 */

import { readAll } from '../src/shared/platform/rows.ts'
import { ownerClient } from '../tests/owner-client.ts'
import type { RunningSystem } from '../tests/running-system.ts'
import { type Device, type Entered, median, Owner, tap, workOf } from './bench-page.ts'
import { benchRedraws } from './bench-redraws.ts'
import { businessOf, HUGE, LARGE, type Size, SMALL, TEAM_OF_40 } from './large-business.ts'

const RUNS = 5
const PHONE: Device = { phone: true, slower: 4, fast3G: true }

interface Bench {
  system: RunningSystem
  owner: Owner
}

/**
 * One row of the report. `reach` is an upper limit in `unit`, held against the quickest run. '×'
 * stands for a ratio of two times taken on the same machine, 'ms' for a plain time. `size` picks
 * the business to measure in, and figures of one size share it.
 */
interface Figure {
  name: string
  size: Size
  reach: number
  unit: 'ms' | '×'
  /** One value for each run. */
  measure: (bench: Bench) => Promise<number[]>
}

/**
 * The runs follow one another, as two at once would share the processor and slow each other down.
 */
async function runs(measure: () => Promise<number>, count = RUNS): Promise<number[]> {
  const values: number[] = []
  for (let run = 0; run < count; run++) values.push(await measure())
  return values
}

const drawn = (owner: Owner, device: Device) => runs(() => owner.enter(device, async ({ drawnMs }) => drawnMs))

/** What the calendar's jobs are made of, read table by table as it stands. */
async function readFlat({ url }: RunningSystem): Promise<number[]> {
  const db = await ownerClient(url)
  const tables = ['jobs', 'job_items', 'job_vehicles', 'job_addons', 'job_discounts', 'job_charges']
  const money = ['payments', 'invoices', 'customers', 'vehicles']
  return runs(async () => {
    const start = performance.now()
    // All ten tables are asked for at once, so this takes about as long as the slowest of them and
    // not as long as their sum. Ordering by `id` after `created_at` lets the ranges fit together
    // where several rows share a time.
    await Promise.all(
      [...tables, ...money].map((table) =>
        readAll((from, to) => db.from(table).select('*').order('created_at').order('id').range(from, to)),
      ),
    )
    return performance.now() - start
  })
}

/**
 * The longest time without an answer to the person, from the moment the first jobs are there, against one drawing of the
 * same calendar: machines differ in both alike.
 */
const longestFreeze = (owner: Owner) =>
  runs(() =>
    owner.enter({ slower: 4 }, async (entered) => {
      const { page, rested } = entered
      await rested()
      const longest = await page.evaluate(() => {
        const answers = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
        const first = Math.min(
          ...answers.filter(({ name }) => /\/rest\/v1\/jobs/.test(name)).map((it) => it.responseStart),
        )
        // A freeze that was under way when the first answer about jobs began counts from that
        // answer: one from 900 to 1300 ms with the answer at 1000 gives 300. One that was over by
        // then gives a negative number and loses to any later one.
        return Math.max(...window.bench.freezes.map(({ start, ms }) => start + ms - Math.max(start, first)))
      })
      const button = await page.getByRole('button', { name: 'Previous period' }).elementHandle()
      // Three presses, each with a second for the work that follows, and their median stands for
      // one drawing. A freeze of 300 ms against drawings of 400 gives 0.75, within the reach of 1.
      const drawings = await runs(async () => (await workOf(entered, () => button?.evaluate(tap), 1000)).wholeMs, 3)
      return longest / median(drawings)
    }),
  )

/** Ten seconds after a page began, the browser tidies its memory, whatever the page does. */
const TIDIED_MS = 12_000

const openingJobs = (owner: Owner) =>
  runs(() =>
    owner.enter({ slower: 4 }, async (entered) => {
      await entered.rested()
      // `performance.now()` counts from the start of this page's load, so the time spent on
      // `rested` is already part of the twelve seconds.
      await entered.page.waitForFunction((ms) => performance.now() > ms, TIDIED_MS)
      const button = await entered.page.getByRole('button', { name: 'Jobs', exact: true }).first().elementHandle()
      return (await workOf(entered, () => button?.evaluate(tap), 2000)).wholeMs
    }),
  )

/** Opens the timesheets of a team of 40. */
const timesheets = <T>(owner: Owner, use: (entered: Entered) => Promise<T>) =>
  owner.enter({}, async (entered) => {
    await entered.rested()
    await entered.page.getByRole('button', { name: 'Employees', exact: true }).first().click()
    await entered.page.getByRole('tab', { name: 'Timesheets' }).click()
    await entered.page.locator('.ts-card').first().waitFor()
    return use(entered)
  })

/** From the press to the drawn cards of the week before, against the slowest of its reads. */
const turningWeeks = (owner: Owner) =>
  runs(() =>
    timesheets(owner, async ({ page, rested }) => {
      await rested()
      const button = await page.getByRole('button', { name: 'Previous week' }).elementHandle()
      return page.evaluate(async (button) => {
        // Reads from before the press are dropped, or one of them could be taken for the slowest
        // below.
        performance.clearResourceTimings()
        const start = performance.now()
        ;(button as HTMLElement).click()
        // One frame passes before the first look; after that the page is looked at once a frame
        // until a card stands there.
        do await new Promise(requestAnimationFrame)
        while (!document.querySelector('.ts-card'))
        const reads = performance.getEntriesByType('resource')
        // Cards after 300 ms with a slowest read of 200 give 1.5: a slow answer lengthens both, so
        // what remains is the page's own share.
        return (performance.now() - start) / Math.max(...reads.map(({ duration }) => duration))
      }, button)
    }),
  )

/**
 * Enters a single time and takes its nine values from taps on one card head in the same page.
 * Resting after the turn of the week keeps the work of its reads out of the first value.
 */
const redrawingWeek = (owner: Owner) =>
  timesheets(owner, async (entered) => {
    await entered.page.getByRole('button', { name: 'Previous week' }).click()
    await entered.rested()
    const card = await entered.page.locator('.ts-head').first().elementHandle()
    return runs(async () => (await workOf(entered, () => card?.evaluate(tap))).scriptMs, 9)
  })

const FIGURES: Figure[] = [
  {
    name: 'stored session to drawn calendar, against the same rows read flat',
    size: LARGE,
    reach: 2,
    unit: '×',
    // The quickest flat read is the one divisor for all entries: 900 and 1200 ms against 500 give
    // 1.8 and 2.4. It is read after the entries, so the two don't load the system together.
    measure: async ({ system, owner }) => {
      const entered = await drawn(owner, {})
      const flat = Math.min(...(await readFlat(system)))
      return entered.map((ms) => ms / flat)
    },
  },
  {
    name: 'cold on a phone (fast 3G, 4 × slower processor): drawn calendar',
    size: LARGE,
    reach: 5000,
    unit: 'ms',
    measure: ({ owner }) => drawn(owner, PHONE),
  },
  {
    name: 'the same phone with few jobs',
    size: SMALL,
    reach: 2500,
    unit: 'ms',
    measure: ({ owner }) => drawn(owner, PHONE),
  },
  {
    name: 'longest freeze while jobs arrive, against one drawing of the calendar, 4 × slower processor',
    size: HUGE,
    reach: 1,
    unit: '×',
    measure: ({ owner }) => longestFreeze(owner),
  },
  {
    name: 'opening Jobs, 4 × slower processor',
    size: HUGE,
    reach: 200,
    unit: 'ms',
    measure: ({ owner }) => openingJobs(owner),
  },
  {
    name: 'timesheets of 40 people: another week, against its slowest read',
    size: TEAM_OF_40,
    reach: 2,
    unit: '×',
    measure: ({ owner }) => turningWeeks(owner),
  },
  {
    name: 'timesheets of 40 people: scripts of a redraw',
    size: TEAM_OF_40,
    reach: 16,
    unit: 'ms',
    measure: ({ owner }) => redrawingWeek(owner),
  },
]

/**
 * Enters a business, signs its Owner in and clears up in reverse: the browser closes before the
 * system it talks to stops. The system is stopped as well when signing in or measuring fails.
 */
async function withBusiness(size: Size, use: (bench: Bench) => Promise<void>): Promise<void> {
  const system = await businessOf(size)
  try {
    const owner = await Owner.signIn(system.url)
    await use({ system, owner }).finally(() => owner.close())
  } finally {
    await system.stop()
  }
}

const asked = process.argv.slice(2).join(' ').toLowerCase()
/**
 * Without a word `asked` is empty, and an empty text is part of every name, so everything is
 * measured. The word `phone` picks two figures.
 */
const isAsked = (name: string) => name.toLowerCase().includes(asked)
const chosen = FIGURES.filter(({ name }) => isAsked(name))

// A word that fits nothing ends the program here, before any business is filled.
if (!chosen.length && !isAsked('rules') && !isAsked('redraws')) {
  console.error(`Nothing has "${asked}" in its name. There are: rules, redraws, and`)
  for (const { name } of FIGURES) console.error(`  ${name}`)
  process.exit(1)
}

// The module measures while it loads, so importing it is the call. Awaiting it keeps its work
// apart from that of the browser.
if (isAsked('rules')) await import('./bench-rules.ts')
/**
 * Held back until all is measured, so that the report follows the order of `FIGURES` and not that
 * of the sizes.
 */
const measured = new Map<Figure, number[]>()
// A business is entered once for all figures of its size, and not at all where none is asked for.
// A figure whose size were not in this list would have no values and be printed as SLOW.
for (const size of [LARGE, HUGE, SMALL, TEAM_OF_40]) {
  const figures = chosen.filter((figure) => figure.size === size)
  const redraws = size === HUGE && isAsked('redraws')
  if (figures.length || redraws)
    await withBusiness(size, async (bench) => {
      for (const figure of figures) measured.set(figure, await figure.measure(bench))
      if (redraws) await bench.owner.enter({}, benchRedraws)
    })
}

if (chosen.length) console.log('\nEvery job has two lines, two payments and an invoice')
// Whatever else runs on the machine only makes a run slower, by half for minutes: the quickest one tells what the system
// does, the usual one how quiet the machine was.
for (const figure of chosen) {
  const { name, size, reach, unit } = figure
  const values = measured.get(figure) ?? []
  const quickest = Math.min(...values)
  const text = (amount: number) => `${unit === '×' ? amount.toFixed(1) : amount.toFixed(0)} ${unit}`
  const others = `usual ${text(median(values))}, to reach ${text(reach)}`
  const jobs = `${size.jobs} jobs`.padStart(10)
  console.log(`${quickest <= reach ? ' ok ' : 'SLOW'} ${text(quickest).padStart(9)}  ${jobs}  ${name} (${others})`)
  // Asked this way round, NaN counts as missed too. Setting the exit code instead of leaving lets
  // the remaining figures be printed.
  if (!(quickest <= reach)) process.exitCode = 1
}
