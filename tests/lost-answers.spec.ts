import type { Page, Route } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { drawn, expect, signIn, test } from './fixtures.ts'
import { CONSOLE_JOBS } from './lost-answers/console-jobs.ts'
import { CONSOLE_GIFTS, CONSOLE_MONEY, openConsole } from './lost-answers/console-money.ts'
import type { Way, WrittenKind } from './lost-answers/kind.ts'
import { openTeamApp } from './team.ts'

/**
 * The server acts, its answer is lost, the network is away for some seconds, and the person does the same again. What is
 * stored, logged and sent in the end is what one undisturbed press leaves, and nothing that the page says is untrue.
 */

const AREAS: { area: string; open: (page: Page) => Promise<void>; kinds: WrittenKind[] }[] = [
  { area: 'jobs in the console', open: (page) => signIn(page, 'owner'), kinds: CONSOLE_JOBS },
  { area: 'money in the console', open: openConsole, kinds: CONSOLE_MONEY },
  { area: 'gift cards and discounts', open: openConsole, kinds: CONSOLE_GIFTS },
  { area: 'the Team app', open: openTeamApp, kinds: [] },
]

test.describe.configure({ mode: 'parallel' })

const AWAY_MS = 1_200
/** Must not be said of what may be stored. */
const DENIED =
  /\b(was|were|is) not (changed|saved|sent|converted|stored|deleted|added)|\bnot (saved|changed|reassigned)\b/i

const isWrite = (route: Route) => {
  const request = route.request()
  const isQuestion =
    /\/rpc\/(get_|changed_|my_|sms_thread|team_thread|team_members|.*_count|customer_credit_balance|customer_auto_discounts)/.test(
      request.url(),
    )
  return !['GET', 'HEAD'].includes(request.method()) && !isQuestion
}

/** Loses the answer of the next write, and then everything until the network is back. */
async function loseNext(page: Page): Promise<{ back: Promise<void> }> {
  let acted = () => {}
  const hasActed = new Promise<void>((resolve) => {
    acted = resolve
  })
  let isAway = false
  const backEnd = /\/(rest|functions|storage)\/v1\//
  await page.route(backEnd, async (route) => {
    if (isAway) return route.abort('internetdisconnected')
    if (!isWrite(route)) return route.continue()
    isAway = true
    await route.fetch()
    acted()
    return route.abort('connectionreset')
  })
  const back = hasActed.then(async () => {
    await new Promise((resolve) => setTimeout(resolve, AWAY_MS))
    await page.unroute(backEnd)
  })
  return { back }
}

async function press(
  page: Page,
  { open, confirm }: WrittenKind,
  way: Way,
  before?: () => Promise<unknown>,
): Promise<() => Promise<void>> {
  const button = await open(page, way)
  await before?.()
  // What was done meanwhile takes its button along, maybe under the finger.
  const isThere = async () => (await button?.isVisible()) && (await button?.isEnabled())
  const click = async () => {
    if (!(await isThere())) return
    await button!.click({ timeout: 5_000 }).catch(async (error) => {
      if (await isThere()) throw error
    })
    await drawn(page)
    const sure = page.getByRole('alertdialog').getByRole('button', { name: confirm })
    if (confirm && (await sure.isVisible())) await sure.click()
  }
  await click()
  return click
}

const told = (page: Page) =>
  page.locator('[role=alert], [role=status], .toast').filter({ visible: true, hasText: /\S/ }).allInnerTexts()

async function closeAll(page: Page): Promise<void> {
  const dialog = page.getByRole('dialog').or(page.getByRole('alertdialog')).last()
  for (let tries = 0; tries < 4 && (await dialog.isVisible()); tries++) {
    await page.keyboard.press('Escape')
    const discard = page.getByRole('alertdialog').getByRole('button', { name: 'Discard' })
    if (await discard.isVisible()) await discard.click()
  }
}

for (const { area, open, kinds } of AREAS) {
  for (const way of ['again', 'anew'] as const) {
    if (!kinds.length) continue
    test(`${area}: what is done ${way} after a lost answer is done once`, async ({ page, owner, local }) => {
      test.setTimeout(30_000 + 10_000 * kinds.length)
      // One kind that hangs must not hide what the others do.
      page.setDefaultTimeout(15_000)
      for (const kind of kinds) await kind.prepare?.(owner, way)
      await open(page)
      for (const kind of kinds) {
        await test.step(kind.name, async () => {
          const since = await logOf(owner)
          await local('outbox', undefined, 'DELETE')
          // From the press on: what the page asks for on the way there is no part of it.
          let back = Promise.resolve()
          const pressAgain = await press(page, kind, way, async () => {
            back = (await loseNext(page)).back
          })
          await back
          for (const text of await told(page)) expect.soft(text, kind.name).not.toMatch(DENIED)
          if (way === 'again') await pressAgain()
          else {
            await closeAll(page)
            await press(page, kind, way)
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
