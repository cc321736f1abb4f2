import { askAgain } from '../platform/ask-again.ts'
import { latest } from '../platform/latest.ts'

/**
 * Rows that one screen reads for itself, page by page from the newest on: a log, a conversation, last year's payments.
 * The screen draws `rows` with what is said here about them, and hands in how they are read.
 */
export class OwnRows<T extends { id: string }> {
  rows: readonly T[] = []
  loading: 'first' | 'more' | null = null
  failed = false
  /** No older row is left. */
  done = false
  private readonly ask = latest()
  private readonly askAgain = latest()
  private newest = Promise.resolve(false)

  constructor(
    private readonly options: {
      /** The rows that follow the shown ones, `pageRows` at the most. */
      read(shown: readonly T[], pageRows: number): Promise<T[]>
      pageRows: number
      redraw: () => void
    },
  ) {}

  /** Starts again from the newest row, whatever is still being read. */
  readFirst = (): Promise<void> => {
    // Another filter may have been chosen: what is still being read again belongs to the one before.
    this.askAgain()
    const reading = this.readPage('first')
    this.newest = reading.then(() => !this.failed)
    return reading
  }

  readMore = async (): Promise<void> => {
    if (!this.loading) await this.readPage('more')
  }

  /**
   * Takes what is new or changed among the newest rows; the older ones that were read stay. Answers whether it was read.
   * Others' changes have it read at any moment: who is overtaken by a later reading waits for that.
   */
  readAgain = (): Promise<boolean> => {
    this.newest = this.readNewest()
    return this.newest
  }

  private async readNewest(): Promise<boolean> {
    if (this.loading === 'first' || !this.rows.length) {
      await this.readFirst()
      return !this.failed
    }
    const { read, pageRows, redraw } = this.options
    const isCurrent = this.askAgain()
    const found = await read([], pageRows).catch((error) => {
      console.warn('[rows] not read again:', error)
      return null
    })
    if (!isCurrent()) return this.newest
    if (!found) return false
    // A page that isn't full is the whole list: what isn't on it is gone.
    const joint = found.length < pageRows ? this.rows.length : this.rows.findIndex(({ id }) => id === found.at(-1)?.id)
    this.rows = joint < 0 ? found : [...found, ...this.rows.slice(joint + 1)]
    if (joint < 0) {
      // Rows in between would be missing, so that older ones are read anew.
      this.ask()
      this.loading = null
    }
    if (this.rows.length === found.length) this.done = found.length < pageRows
    redraw()
    return true
  }

  /** What people read about the failure stays until there is something better. */
  private readonly retry = (): void => {
    if (this.failed && !this.rows.length) void this.readPage('first', null)
  }

  private async readPage(which: 'first' | 'more', loading: typeof this.loading = which): Promise<void> {
    const { read, pageRows, redraw } = this.options
    const isCurrent = this.ask()
    this.loading = loading
    this.failed = !loading
    redraw()
    const found = await read(which === 'more' ? this.rows : [], pageRows).catch((error) => {
      console.warn('[rows] not read:', error)
      if (which === 'first') askAgain(error, this.retry)
      return null
    })
    if (!isCurrent()) return
    const shown = which === 'more' ? this.rows : []
    // What was added meanwhile pushes shown rows onto the next page.
    const known = new Set(shown.map(({ id }) => id))
    this.rows = [...shown, ...(found ?? []).filter(({ id }) => !known.has(id))]
    this.loading = null
    this.failed = !found
    this.done = found !== null && found.length < pageRows
    redraw()
  }
}
