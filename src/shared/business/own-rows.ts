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

  constructor(
    private readonly options: {
      /** The rows that follow the shown ones, `pageRows` at the most. */
      read: (shown: readonly T[], pageRows: number) => Promise<T[]>
      pageRows: number
      redraw: () => void
    },
  ) {}

  /** Starts again from the newest row, whatever is still being read. */
  readFirst = (): Promise<void> => this.readPage('first')

  readMore = async (): Promise<void> => {
    if (!this.loading) await this.readPage('more')
  }

  private async readPage(which: 'first' | 'more'): Promise<void> {
    const { read, pageRows, redraw } = this.options
    const isCurrent = this.ask()
    this.loading = which
    this.failed = false
    redraw()
    const shown = which === 'more' ? this.rows : []
    const found = await read(shown, pageRows).catch((error) => {
      console.warn('[rows] not read:', error)
      return null
    })
    if (!isCurrent()) return
    // What was added meanwhile pushes shown rows onto the next page.
    const known = new Set(shown.map(({ id }) => id))
    this.rows = [...shown, ...(found ?? []).filter(({ id }) => !known.has(id))]
    this.loading = null
    this.failed = !found
    this.done = found !== null && found.length < pageRows
    redraw()
  }
}
