import type { Browser, BrowserContext, BrowserContextOptions, Page } from '@playwright/test'
import { moveClock } from './moved-clock.ts'

/** What a page or its browser keeps for good once they were asked for it. */
const LASTING = [
  'addInitScript',
  'addLocatorHandler',
  'exposeFunction',
  'routeWebSocket',
  'setDefaultTimeout',
  'setGeolocation',
  // Of the clock.
  'install',
  'setFixedTime',
  'setSystemTime',
]

/** What journeys listen for. */
const HEARD = ['console', 'dialog', 'request', 'requestfinished', 'requestfailed', 'response', 'websocket']

/** A page of the site without any code: elsewhere its storage can't be reached. */
export const BLANK = '/nothing'

/**
 * A browser of one person. It goes on from journey to journey, emptied in between: a page that has the code already opens
 * the app with half the work.
 */
export class Device {
  private browser: BrowserContext | undefined
  private page: Page | undefined
  private settings = ''

  constructor(
    private readonly program: Browser,
    private readonly site: string,
  ) {}

  async open(settings: BrowserContextOptions): Promise<Page> {
    const wanted = JSON.stringify(settings)
    if (this.settings !== wanted) await this.throwAway()
    if (this.page) return this.page
    // Service workers outlive their page.
    this.settings = settings.serviceWorkers === 'allow' ? '' : wanted
    this.browser = await this.program.newContext({ ...settings, baseURL: this.site })
    await this.browser.addInitScript(moveClock, Number(process.env.CLOCK_AHEAD))
    this.page = await this.browser.newPage()
    await this.page.goto(BLANK)
    for (const part of [this.page, this.browser, this.browser.clock]) this.tellLasting(part)
    return this.page
  }

  /** Takes away all that a journey left. */
  async empty(): Promise<void> {
    const { browser, page } = this
    if (!this.settings || !browser || !page || page.isClosed()) return this.throwAway()
    for (const other of browser.pages()) if (other !== page) await other.close()
    for (const event of HEARD) page.removeAllListeners(event)
    // An answer that the journey changes may still be on its way.
    await page.unrouteAll({ behavior: 'ignoreErrors' })
    await browser.unrouteAll({ behavior: 'ignoreErrors' })
    await browser.setOffline(false)
    await page.goto(BLANK)
    await browser.clearPermissions()
    await page.emulateMedia({ media: null, colorScheme: null })
    // It would point at something on the next page.
    await page.mouse.move(0, 0)
    await page.evaluate(() => sessionStorage.clear())
    const storage = await browser.newCDPSession(page)
    await storage.send('Storage.clearDataForOrigin', { origin: this.site, storageTypes: 'all' })
    await storage.detach()
  }

  async throwAway(): Promise<void> {
    await this.browser?.close()
    this.browser = this.page = undefined
    this.settings = ''
  }

  private tellLasting(part: object): void {
    for (const name of LASTING) {
      const own: unknown = Reflect.get(part, name)
      if (typeof own !== 'function') continue
      const told = (...given: unknown[]) => {
        this.settings = ''
        return own.apply(part, given)
      }
      Reflect.set(part, name, told)
    }
  }
}
