import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, type BrowserContextOptions, type CDPSession, chromium, type Page } from '@playwright/test'
import { signIn } from '../tests/fixtures.ts'
import { installedChromium } from './chromium.ts'

/** A job of today, so that its customer stands on the first screen of the calendar. */
const ON_CALENDAR = 'Nora Whitfield'
const QUIET_MS = 2000
/** What a page at rest works in a second. */
const IDLE_MS = 50

export interface Device {
  phone?: boolean
  /** How many times slower the processor is. */
  slower?: number
  /** 1.6 Mbit/s down, 0.75 up, 150 ms until an answer begins. */
  fast3G?: boolean
}

/** One task that kept the page from answering. */
interface Freeze {
  start: number
  ms: number
}

declare global {
  interface Window {
    bench: { drawn: number; freezes: Freeze[] }
  }
}

export interface Entered {
  page: Page
  cdp: CDPSession
  /** From the first request to the drawn calendar. */
  drawnMs: number
  /** Settles when everything has arrived and been drawn: the page asks for the rest after its first screen, with pauses. */
  rested: () => Promise<void>
}

/** The Owner's browsers: signed in once, each page begins with a stored session and an empty cache. */
export class Owner {
  private session: BrowserContextOptions['storageState']

  private constructor(
    private readonly browser: Browser,
    private readonly url: string,
  ) {}

  static async signIn(url: string): Promise<Owner> {
    const owner = new Owner(await chromium.launch({ executablePath: installedChromium() }), url)
    const context = await owner.context()
    const page = await context.newPage()
    await signIn(page, 'owner')
    owner.session = await context.storageState()
    await context.close()
    return owner
  }

  close(): Promise<void> {
    return this.browser.close()
  }

  private context(phone = false) {
    return this.browser.newContext({
      baseURL: this.url,
      storageState: this.session,
      serviceWorkers: 'block',
      timezoneId: 'America/New_York',
      viewport: phone ? { width: 390, height: 844 } : { width: 1440, height: 900 },
      ...(phone && { isMobile: true, hasTouch: true, deviceScaleFactor: 3 }),
    })
  }

  /** Opens the console, hands it on once the calendar is drawn, and closes it. */
  async enter<T>(device: Device, use: (entered: Entered) => Promise<T>): Promise<T> {
    const context = await this.context(device.phone)
    try {
      const page = await context.newPage()
      page.setDefaultTimeout(120_000)
      const cdp = await context.newCDPSession(page)
      // Other work on the machine does not count.
      await cdp.send('Performance.enable', { timeDomain: 'threadTicks' })
      if (device.slower) await cdp.send('Emulation.setCPUThrottlingRate', { rate: device.slower })
      if (device.fast3G)
        await cdp.send('Network.emulateNetworkConditions', {
          offline: false,
          latency: 150,
          downloadThroughput: 1_600_000 / 8,
          uploadThroughput: 750_000 / 8,
        })
      let heard = Date.now()
      for (const event of ['request', 'requestfinished'] as const)
        page.on(event as 'request', () => {
          heard = Date.now()
        })
      const rested = async () => {
        while (Date.now() - heard < QUIET_MS) await wait(100)
        // The last answers may still be worked through.
        while ((await workOf({ page, cdp }, () => undefined, 1000)).wholeMs > IDLE_MS);
      }
      await page.addInitScript(watch, ON_CALENDAR)
      await page.goto('/admin/?b=demo', { waitUntil: 'commit' })
      const drawn = await page.waitForFunction(() => window.bench.drawn)
      return await use({ page, cdp, drawnMs: await drawn.jsonValue(), rested })
    } finally {
      await context.close()
    }
  }
}

/** Runs in the page, before its own scripts. Named functions in here would need a helper that the page doesn't have. */
function watch(name: string): void {
  window.bench = { drawn: 0, freezes: [] }
  new MutationObserver((_, observer) => {
    if (!document.body?.textContent?.includes(name)) return
    observer.disconnect()
    requestAnimationFrame(() => {
      window.bench.drawn = performance.now()
    })
  }).observe(document, { childList: true, subtree: true, characterData: true })
  new PerformanceObserver((list) => {
    for (const { startTime, duration } of list.getEntries())
      window.bench.freezes.push({ start: startTime, ms: duration })
  }).observe({ type: 'longtask', buffered: true })
}

export interface Work {
  /** All of it: scripts, layout, painting and what runs after an answer. */
  wholeMs: number
  scriptMs: number
}

async function workSoFar(cdp: CDPSession): Promise<Work> {
  const { metrics } = await cdp.send('Performance.getMetrics')
  const ms = (name: string) => (metrics.find((metric) => metric.name === name)?.value ?? 0) * 1000
  return { wholeMs: ms('TaskDuration'), scriptMs: ms('ScriptDuration') }
}

/** The main thread's work that something sets off, until the page rests again. */
export async function workOf(
  { page, cdp }: Pick<Entered, 'page' | 'cdp'>,
  act: () => unknown,
  restMs = 250,
): Promise<Work> {
  const before = await workSoFar(cdp)
  await act()
  await page.waitForTimeout(restMs)
  const after = await workSoFar(cdp)
  return { wholeMs: after.wholeMs - before.wholeMs, scriptMs: after.scriptMs - before.scriptMs }
}

export function median(values: number[]): number {
  return values.sort((a, b) => a - b)[values.length >> 1] ?? Number.NaN
}

/** A tap without the test tool's own search for the element, which is work on the same thread. */
export function tap(element: Node): void {
  ;(element as HTMLElement).click()
}
