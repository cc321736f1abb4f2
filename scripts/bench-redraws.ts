/*
 * Presses buttons and types into fields of an entered console, nine times for each measured step,
 * and prints the median work with a mark where it is over a limit. `turns` and `typing` both go
 * through `measure`, which gets the work from `workOf` and sets the exit code. The steps share one
 * page and build on one another: a search field can be typed into because an earlier step left its
 * list open.
 */
import { type Entered, median, tap, type Work, workOf } from './bench-page.ts'
import { LONG_JOB } from './large-business.ts'

const FRAME_MS = 16
/** With layout and painting; what takes longer is felt. */
const WHOLE_MS = 50
const RUNS = 9
const TYPED = 'walker 12'

/** Times each redraw of the console: its scripts have to fit into one frame. */
export async function benchRedraws(entered: Entered): Promise<void> {
  const { page, rested } = entered
  await rested()
  const find = (name: string) => page.getByRole('button', { name, exact: true }).first().elementHandle()
  const press = async (name: string) => (await find(name))?.evaluate(tap)
  const measure = async (name: string, act: (run: number) => unknown) => {
    const works: Work[] = []
    for (let run = 0; run < RUNS; run++) works.push(await workOf(entered, () => act(run)))
    const scripts = median(works.map(({ scriptMs }) => scriptMs))
    const whole = median(works.map(({ wholeMs }) => wholeMs))
    // Either limit is enough: 12 ms of scripts within 55 ms of work is SLOW.
    const slow = scripts > FRAME_MS || whole > WHOLE_MS
    const figures = [scripts, whole].map((ms) => `${ms.toFixed(1).padStart(7)} ms`).join('')
    console.log(`${slow ? 'SLOW' : ' ok '}${figures}  ${name}`)
    if (slow) process.exitCode = 1
  }
  // Takes the buttons in turn. With two of them and nine runs the first is also pressed last, so
  // 'Jobs', 'Calendar' ends on the jobs list, where the next keystrokes go; an even `RUNS` would
  // end on the calendar. The buttons are looked up once, so they have to outlast the redraws.
  const turns = async (name: string, ...buttons: string[]) => {
    const found = await Promise.all(buttons.map(find))
    await measure(name, (run) => found[run % found.length]?.evaluate(tap))
  }
  const typing = (name: string, field: string) =>
    measure(name, (run) => page.locator(field).press(TYPED.charAt(run % TYPED.length)))

  console.log(`\nRedraws and keystrokes: scripts (at most ${FRAME_MS} ms), all work (at most ${WHOLE_MS} ms)`)
  for (const view of ['Agenda', 'Week', 'Month', 'Day']) {
    await press(view)
    await turns(`calendar, ${view.toLowerCase()}: another period`, 'Previous period')
  }
  await turns('from the calendar to the jobs list and back', 'Jobs', 'Calendar')
  await typing('jobs list: a keystroke', '#jobs-search')
  await turns('from the customers list to the jobs list and back', 'Customers', 'Jobs')
  await press('Customers')
  await typing('customers list: a keystroke', '#customers-search')
  await press('Payments')
  await typing('payments: a keystroke', '#payments-search')
  await turns('payments: the other order', 'Sort: newest first')
  await press('Analytics')
  await turns('analytics: another range', 'This year', 'This month')
  await page.setViewportSize({ width: 390, height: 844 })
  await press('Search customers and jobs')
  await typing('search for customers and jobs: a keystroke', '#shell-search-input')
  await page.evaluate((id) => {
    const { JobBuilder } = window as unknown as {
      JobBuilder: typeof import('../src/shared/job-builder/job-builder.ts')
    }
    // Not waited for here: the first press waits until the price field is there.
    void JobBuilder.editItems(id)
  }, LONG_JOB)
  await typing('job builder with 60 lines: a keystroke in a price', '[id^="jb-price-"] >> nth=9')
}
