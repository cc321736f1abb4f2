import { type ChildProcess, fork } from 'node:child_process'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const TREE = fileURLToPath(new URL('..', import.meta.url))
export const SITE = fileURLToPath(new URL('../.data/site', import.meta.url))
const MOMENT = new URL('./moment.ts', import.meta.url).href

/** How much later it is for this process than it is. */
const ahead = () => Number(process.env.CLOCK_AHEAD ?? 0)

interface Start {
  data?: string[]
  pages?: string[]
  /** The sources, which may be those of another version. */
  tree?: string
  /** In milliseconds; this process's own, when left out. */
  clockAhead?: number
}

/** One running system: the built pages with a back end of its own, in memory. */
export class RunningSystem {
  private constructor(
    private readonly process: ChildProcess,
    readonly url: string,
  ) {}

  static start({ data = ['--memory'], pages = ['--site', SITE], tree = TREE, clockAhead = ahead() }: Start = {}) {
    const child = fork(join(tree, 'backend/start.ts'), ['--port', '0', ...pages, ...data], {
      // The clock is moved before anything else is loaded: that of the embedded database follows it.
      execArgv: ['--import', 'tsx', ...(clockAhead ? ['--import', MOMENT] : [])],
      env: { ...process.env, CLOCK_AHEAD: String(clockAhead) },
      silent: true,
    })
    let said = ''
    child.stdout?.on('data', (text) => {
      said += text
    })
    child.stderr?.on('data', (text) => {
      said += text
    })
    return new Promise<RunningSystem>((resolve, reject) => {
      child.once('message', ({ port }: { port: number }) =>
        resolve(new RunningSystem(child, `http://localhost:${port}`)),
      )
      child.once('exit', (code) => reject(new Error(`The server stopped with ${code}.\n${said}`)))
    })
  }

  /** A call to the server itself or in a customer's or provider's name. */
  async local(path: string, body?: object, method = 'POST'): Promise<unknown> {
    const response = await fetch(`${this.url}/local/v1/${path}`, {
      method,
      headers: { 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
    })
    const answer = await response.json()
    if (!response.ok) throw new Error(`${path}: ${JSON.stringify(answer)}`)
    return answer
  }

  stop(): Promise<void> {
    return new Promise((resolve) => {
      if (this.process.exitCode !== null) return resolve()
      this.process.once('exit', () => resolve())
      this.process.kill()
    })
  }
}
