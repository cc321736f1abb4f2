/*
 * Drives a WebKit window through the console's views, a job opened by its address and the
 * technician's page at a narrow width. A fixture opens and closes the window, and the test is
 * skipped where the engine is missing. All steps share that one window, so each starts from what
 * the one before left in it.
 */
import { JOB, PASSWORD } from '../backend/seed/ids.ts'
import { hasWebKit } from '../scripts/webkit.ts'
import { VIEW_TITLES } from '../src/admin/core/view-titles.ts'
import { test as base, expect } from './fixtures.ts'
import { WebKitWindow } from './webkit.ts'

const test = base.extend<{ safari: WebKitWindow }>({
  // biome-ignore lint/correctness/noEmptyPattern: the runner reads the needed fixtures from this pattern
  safari: async ({}, use) => {
    const safari = new WebKitWindow()
    try {
      // Opening stands inside the try, so that a window that fails halfway is closed too.
      await safari.open()
      await use(safari)
    } finally {
      await safari.close()
    }
  },
})

test.use({ playsToday: true })
test.skip(!hasWebKit(), "This machine lacks Safari's engine.")

/** WebDriver's sign for the key. */
const ENTER = '\uE007'

/**
 * The key after the password submits the form. Nothing here waits for the result, so the caller's
 * next step has to.
 */
async function signIn(safari: WebKitWindow, address: string, person: string): Promise<void> {
  await safari.goTo(address)
  await safari.type('input[type=email]', `${person}@example.com`)
  await safari.type('input[type=password]', PASSWORD + ENTER)
}

/** What went wrong in the page's scripts from now on. */
const LISTEN = `window.faults = []
  addEventListener('error', ({ message }) => faults.push(message))
  addEventListener('unhandledrejection', ({ reason }) => faults.push(String(reason)))`

test("the console and the Team app work in Safari's engine", async ({ safari, baseURL }) => {
  test.setTimeout(400_000)
  await safari.resize(1366, 768)
  await signIn(safari, `${baseURL}/app/`, 'owner')
  await safari.see('.jc')
  // The list lives in the page's window and is lost with it, so it is read before the next goTo.
  await safari.script(LISTEN)
  for (const [view, title] of Object.entries(VIEW_TITLES)) {
    await safari.press(`[data-view="${view}"], [role=tab]`, title)
    await safari.see(`#view-${view}`)
  }

  expect(await safari.script('return faults')).toEqual([])

  // Passing through another page makes the next address a full load, even if only the part after #
  // would differ.
  await safari.goTo(`${baseURL}/app/offline.html`)
  await safari.goTo(`${baseURL}/admin/?b=demo#job=${JOB.todayConfirmed}`)
  await safari.see('[role=dialog] section', 'Payments')
  const height = await safari.script('return document.querySelector(".fp-body").clientHeight')
  expect(height, "the part of a job's page that scrolls").toBeGreaterThan(300)

  // Both pages share one origin and so its storage; what the console kept there must not reach the
  // technician's page.
  await safari.script('localStorage.clear()')
  await safari.resize(480, 844)
  await signIn(safari, `${baseURL}/technician/?b=demo`, 'tech')
  await safari.press('#today-jobs-list button', 'Nora Whitfield')
  await safari.see('[role=dialog] button', 'Start Job')
})
