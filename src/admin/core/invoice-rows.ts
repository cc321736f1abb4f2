import type { PostgrestError } from '@supabase/supabase-js'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { rowsOf } from '../../shared/platform/rows.ts'

const KEPT_MS = 60_000

interface Read<Row> {
  /** The invoices that this was read for. */
  of: string
  at: number
  rows: readonly Row[]
}

/**
 * Rows about the invoices of a job, for a card of the job page. Drawing asks for them, which reads them when the invoices
 * are others than before or the last answer is old; when a new one comes, the page is drawn again.
 */
export class InvoiceRows<Row> {
  private readonly known = new WeakMap<JobRecord, Read<Row>>()

  constructor(
    private readonly ask: (invoices: string[]) => PromiseLike<{ data: Row[] | null; error: PostgrestError | null }>,
  ) {}

  of(job: JobRecord): readonly Row[] {
    const invoices = job.invoiceHistory.flatMap(({ id }) => id ?? [])
    const known = this.known.get(job)
    const isCurrent = known?.of === invoices.join() && Date.now() - known.at < KEPT_MS
    if (invoices.length && !isCurrent) void this.read(job, invoices)
    return known?.rows ?? []
  }

  /** Something new is there to be read. */
  outdate(job: JobRecord): void {
    const known = this.known.get(job)
    if (known) known.at = 0
    changed()
  }

  private async read(job: JobRecord, invoices: string[]): Promise<void> {
    const asked: Read<Row> = { of: invoices.join(), at: Date.now(), rows: this.known.get(job)?.rows ?? [] }
    this.known.set(job, asked)
    try {
      asked.rows = rowsOf(await this.ask(invoices))
      changed()
    } catch (error) {
      console.warn('[invoices] not read:', error)
    }
  }
}
