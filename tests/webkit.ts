import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect } from '@playwright/test'

/** What WebDriver calls an element in its answers. */
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf'

/** Long, for a busy machine that starts a browser or loads a page for the first time. */
const PATIENCE = { timeout: 60_000 }

/** The newest dialog stands last in the page. */
const FIND = `return [...document.querySelectorAll(arguments[0])].filter((element) =>
  element.checkVisibility({ visibilityProperty: true }) && !element.closest('[inert]') &&
  element.textContent.replace(/\\s+/g, ' ').includes(arguments[1])).at(-1) ?? null`

/** A window in Safari's engine, on a screen of its own. Playwright speaks to no such browser, but WebDriver is plain HTTP. */
export class WebKitWindow {
  private readonly home = mkdtempSync(join(tmpdir(), 'webkit-'))
  private readonly programs: ChildProcess[] = []
  private driver = ''
  private session = ''

  async open(): Promise<void> {
    const port = await freePort()
    this.driver = `http://127.0.0.1:${port}`
    this.run('WebKitWebDriver', [`--port=${port}`], {
      DISPLAY: await this.openScreen(),
      HOME: this.home,
      TZ: 'America/New_York',
      // Containers allow no sandbox and have no graphics card.
      WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
      WEBKIT_DISABLE_DMABUF_RENDERER: '1',
      LIBGL_ALWAYS_SOFTWARE: '1',
    })
    await expect(async () => {
      const { sessionId } = await this.ask<{ sessionId: string }>('/session', { capabilities: {} })
      this.session = `/session/${sessionId}`
    }).toPass(PATIENCE)
  }

  async close(): Promise<void> {
    if (this.session) await fetch(this.driver + this.session, { method: 'DELETE' }).catch(() => undefined)
    for (const { pid } of this.programs) {
      try {
        // With the browser that the driver started.
        process.kill(-pid!)
      } catch {
        // It ended by itself.
      }
    }
    rmSync(this.home, { recursive: true, force: true, maxRetries: 5 })
  }

  goTo(url: string): Promise<unknown> {
    return this.ask(`${this.session}/url`, { url })
  }

  /** Makes the page itself this wide: the window has a frame, and a least width of about 450 px. */
  async resize(width: number, height: number): Promise<void> {
    const frame = await this.script<[number, number]>('return [outerWidth - innerWidth, outerHeight - innerHeight]')
    await this.ask(`${this.session}/window/rect`, { x: 0, y: 0, width: width + frame[0], height: height + frame[1] })
    await expect.poll(() => this.script('return innerWidth'), PATIENCE).toBe(width)
  }

  script<T>(script: string, ...args: unknown[]): Promise<T> {
    return this.ask(`${this.session}/execute/sync`, { script, args })
  }

  /** Settles once an element with this text is visible. */
  async see(selector: string, text = ''): Promise<string> {
    let id = ''
    await expect(async () => {
      const element = await this.script<Record<string, string> | null>(FIND, selector, text)
      expect(element, `${selector} ${text}`).not.toBeNull()
      id = element![ELEMENT]!
    }).toPass(PATIENCE)
    return id
  }

  /** Presses as a person would: what lies under something else can't be pressed. */
  async press(selector: string, text?: string): Promise<void> {
    await expect(async () => {
      await this.ask(`${this.session}/element/${await this.see(selector, text)}/click`, {})
    }).toPass(PATIENCE)
  }

  async type(selector: string, text: string): Promise<void> {
    await expect(async () => {
      const element = `${this.session}/element/${await this.see(selector)}`
      await this.ask(`${element}/clear`, {})
      await this.ask(`${element}/value`, { text })
    }).toPass(PATIENCE)
  }

  private async ask<T>(path: string, body: object): Promise<T> {
    const answer = await fetch(this.driver + path, { method: 'POST', body: JSON.stringify(body) })
    const { value } = await answer.json()
    if (!answer.ok) throw new Error(`${path}: ${value.error}: ${value.message}`)
    return value
  }

  private async openScreen(): Promise<string> {
    const screen = this.run('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1200x24', '-nolisten', 'tcp'])
    return new Promise((resolve, reject) => {
      screen.stdout!.once('data', (number) => resolve(`:${String(number).trim()}`))
      screen.once('exit', () => reject(new Error('There is no screen for the browser.')))
    })
  }

  private run(program: string, args: string[], env = {}): ChildProcess {
    const started = spawn(program, args, {
      detached: true,
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    started.stdout!.resume()
    this.programs.push(started)
    return started
  }
}

function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })
}
