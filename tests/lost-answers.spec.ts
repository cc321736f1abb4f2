import type { Page, Route } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { drawn, expect, signIn, test } from './fixtures.ts'
import { CONSOLE_CUSTOMERS } from './lost-answers/console-customers.ts'
import { CONSOLE_ESTIMATES } from './lost-answers/console-estimates.ts'
import { CONSOLE_JOBS } from './lost-answers/console-jobs.ts'
import { CONSOLE_MESSAGES } from './lost-answers/console-messages.ts'
import { CONSOLE_GIFTS, CONSOLE_MONEY, openConsole } from './lost-answers/console-money.ts'
import { CONSOLE_SETTINGS } from './lost-answers/console-settings.ts'
import { CONSOLE_CLOCK, CONSOLE_TEAM } from './lost-answers/console-team.ts'
import type { Before, Way, WrittenKind } from './lost-answers/kind.ts'
import { TEAM_APP, TEAM_APP_USUAL } from './lost-answers/team-app.ts'
import { openTeamApp } from './team.ts'

/**
 * The server acts, its answer is lost, the network is away for some seconds, and the person does the same again. What is
 * stored, logged and sent in the end is what one undisturbed press leaves, and nothing that the page says is untrue.
 */

const AREAS: { area: string; open: (page: Page) => Promise<void>; kinds: WrittenKind[] }[] = [
  { area: 'jobs in the console', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_JOBS },
  { area: 'estimates and bookings', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_ESTIMATES },
  { area: 'messages and campaigns', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_MESSAGES },
  { area: 'customers and events', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_CUSTOMERS },
  { area: 'settings and the catalog', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_SETTINGS },
  { area: 'the team in the console', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_TEAM },
  { area: 'the clock in the console', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_CLOCK },
  { area: 'money in the console', open: openConsole, kinds: CONSOLE_MONEY },
  { area: 'gift cards and discounts', open: openConsole, kinds: CONSOLE_GIFTS },
  { area: 'the Team app', open: openTeamApp, kinds: TEAM_APP },
  { area: 'the Team app with the usual rights', open: openTeamApp, kinds: TEAM_APP_USUAL },
]

test.describe.configure({ mode: 'parallel' })

/** The network stays away until the page has found out that it is, or waits longer than this. */
const AWAY_MS = 1_200
/** Must not be said of what may be stored. */
const DENIED =
  /\b(was|were|is) not (changed|saved|sent|converted|stored|deleted|added)|\bnot (saved|changed|reassigned)\b/i
/** Said where nobody knows. */
const UNSURE = /\bmay have been\b/i

const QUESTIONS =
  /\/rpc\/(get_|changed_|my_|sms_thread|team_thread|team_members|time_entry_rates|week_pay|customer_(credit_balance|auto)|gift_cards_of|.*_count)/
/** Written by a page that opens, whatever the person does. */
const BY_ITSELF = /\/rpc\/(push_enabled|events_extend|job_alerts_raise)/

const isWrite = (route: Route) => {
  const request = route.request()
  const isPress = ![QUESTIONS, BY_ITSELF].some((others) => others.test(request.url()))
  return !['GET', 'HEAD'].includes(request.method()) && isPress
}

const WAITING = '[aria-busy=true]'
/** Settles once no button waits for an answer. */
const atRest = (page: Page) => page.waitForFunction((waiting) => !document.querySelector(waiting), WAITING)

/** Loses the answer of the next write, and then everything until the network is back. */
async function loseNext(page: Page): Promise<() => Promise<void>> {
  let [isAway, hasActed, showsWait] = [false, false, false]
  const backEnd = /\/(rest|functions|storage)\/v1\//
  await page.route(backEnd, async (route) => {
    if (isAway) return route.abort('internetdisconnected')
    if (!isWrite(route)) return route.continue()
    isAway = true
    await route.fetch()
    showsWait = await page.locator(WAITING).first().isVisible()
    hasActed = true
    return route.abort('connectionreset')
  })
  return async () => {
    await expect.poll(() => hasActed, { message: 'whether the press wrote something', intervals: [50] }).toBe(true)
    const awhile = new Promise((resolve) => setTimeout(resolve, AWAY_MS))
    // What goes on in the background shows no button that waits, and so not when it has given up.
    await (showsWait ? Promise.race([atRest(page), awhile]) : awhile)
    await page.unroute(backEnd)
  }
}

/** Gives what presses the button. Done before, it may have gone with what it did. */
async function led(
  page: Page,
  { open, item, confirm }: WrittenKind,
  way: Way,
  before?: Before,
): Promise<() => Promise<void>> {
  const isFirst = !before
  const button = await open(page, way, before)
  if (isFirst) expect(button, 'the button before anything was done').not.toBeNull()
  if (!button) return async () => undefined
  const isReady = expect(button).toBeEnabled({ timeout: isFirst ? 15_000 : 4_000 })
  await (isFirst ? isReady : isReady.catch(() => undefined))
  // What was done meanwhile took its button along, perhaps at this very moment.
  const isOffered = async () =>
    (await button.isVisible()) && (await button.isEnabled({ timeout: 5_000 }).catch(() => false))
  return async () => {
    if (!(await isOffered())) return
    await button.click({ timeout: 3_000 }).catch(async (error) => {
      if (await isOffered()) throw error
    })
    const entry = page.getByRole('menuitem', { name: item })
    if (item && (await entry.isVisible())) await entry.click()
    await drawn(page)
    const sure = page.getByRole('alertdialog').getByRole('button', { name: confirm })
    if (confirm && (await sure.isVisible())) await sure.click()
  }
}

const told = (page: Page) =>
  page.locator('[role=alert], [role=status], .toast').filter({ visible: true, hasText: /\S/ }).allInnerTexts()

async function closeAll(page: Page): Promise<void> {
  const dialog = page.getByRole('dialog').or(page.getByRole('alertdialog')).last()
  const discard = page.getByRole('alertdialog').getByRole('button', { name: 'Discard' })
  // Those that are saving stay until that has ended.
  await expect(async () => {
    if (await dialog.isVisible()) await page.keyboard.press('Escape')
    if (await discard.isVisible()) await discard.click()
    await expect(dialog).toBeHidden({ timeout: 300 })
  }).toPass()
}

for (const { area, open, kinds } of AREAS) {
  for (const way of ['again', 'anew'] as const) {
    if (!kinds.length) continue
    test(`${area}: what is done ${way} after a lost answer is done once`, async ({ page, owner, local }) => {
      test.setTimeout(30_000 + 10_000 * kinds.length)
      // One kind that hangs must not hide what the others do.
      page.setDefaultTimeout(15_000)
      for (const kind of kinds) await kind.prepare?.(owner, way, local)
      await open(page)
      for (const kind of kinds) {
        await test.step(kind.name, async () => {
          const since = await logOf(owner)
          await local('outbox', undefined, 'DELETE')
          const press = await led(page, kind, way)
          // What the page writes on the way there, such as what was read, is none of it.
          const back = await loseNext(page)
          await press()
          await back()
          // The page may still find out by itself what became of it.
          await atRest(page)
          const texts = await told(page)
          for (const text of texts) expect.soft(text, kind.name).not.toMatch(DENIED)
          const before = texts.some((text) => UNSURE.test(text)) ? 'unsure' : 'settled'
          // They may lie over the button.
          await page
            .locator('.toast')
            .evaluateAll((toasts: HTMLElement[]) => toasts.forEach((toast) => void toast.click()))
          if (way === 'again') await press()
          else {
            await closeAll(page)
            await (await led(page, kind, way, before))()
          }
          const expected = typeof kind.expected === 'function' ? kind.expected(way) : kind.expected
          await expect.soft.poll(() => kind.stored(owner, way), kind.name).toEqual(expected)
          const lines = async () => (await logOf(owner)).filter((line) => !since.includes(line)).map(textOf)
          await expect.soft.poll(lines, kind.name).toEqual(matching(kind.log))
          const messages = async () =>
            ((await local('outbox', undefined, 'GET')) as { subject: string | null; body: string }[]).map(
              ({ subject, body }) => `${subject ?? ''} ${body}`,
            )
          await expect.soft.poll(messages, kind.name).toEqual(matching(kind.messages))
          await closeAll(page)
        })
      }
    })
  }
}

const matching = (texts: (string | RegExp)[] = []) =>
  texts.map((text) => (typeof text === 'string' ? expect.stringContaining(text) : expect.stringMatching(text)))

const textOf = (line: string) => line.slice(line.indexOf(' ') + 1)

/** The lines of the business's log, the oldest first, each behind its id. */
async function logOf(owner: SupabaseClient): Promise<string[]> {
  const newest = owner.from('activity_log').select('id,message').order('created_at', { ascending: false }).limit(30)
  const { data } = await newest.throwOnError()
  return data.map(({ id, message }) => `${id} ${message}`).reverse()
}
