import { InTurn } from '../platform/in-turn.ts'
import { sendLast } from '../platform/page-person.ts'
import { failureText, isUnanswered, NoAnswer, rowsOf } from '../platform/rows.ts'
import { joinNotes, knownSince } from '../rules/values/notes.ts'
import { showToast } from '../ui/layers/toast.ts'
import { BUSINESS_ID, db } from './backend.ts'
import { changed } from './store.ts'

const PAUSE_MS = 800
/** Until it is known what became of a text, it is sent again. */
const AGAIN_MS = 3_000

interface Draft {
  text: string
  /** What may be stored without anybody else having written. */
  known: string[]
  state: 'typing' | 'saving' | 'failed' | 'unanswered'
  /** The person heard of it on the page that they went on to. */
  isTold?: boolean
}

/** What is sent again and again without an answer counts once. */
function remember(known: string[], sent: string): void {
  if (!known.includes(sent, 1)) known.push(sent)
}

export interface TypedNotesOptions {
  /** Where the notes are a column. */
  table: 'jobs' | 'customers'
  /** Stores the text and brings the record up to date. */
  save: (id: string, text: string) => Promise<unknown>
  /** How a failure names the record once its screen is closed, like "job #048". */
  nameOf: (id: string) => string
  isShown: (id: string) => boolean
}

/**
 * Notes that save themselves while somebody types: after a pause, on leaving the field, on closing the screen and on
 * leaving the page. What is not stored yet is kept for each record and wins over what is loaded meanwhile.
 */
export class TypedNotes {
  private readonly drafts = new Map<string, Draft>()
  private readonly justSaved = new Set<string>()
  private readonly writes = new InTurn<string>()
  private timer = 0

  constructor(private readonly options: TypedNotesOptions) {
    window.addEventListener('pagehide', this.leavePage)
    document.addEventListener('visibilitychange', () => (document.hidden ? this.leavePage() : this.flush()))
    window.addEventListener('online', this.flush)
  }

  /** What the field holds. */
  textOf(id: string, stored: string): string {
    return this.drafts.get(id)?.text ?? stored
  }

  /** What stands beside the field. */
  stateOf(id: string): string {
    const state = this.drafts.get(id)?.state
    if (state === 'failed') return 'Not saved'
    if (state === 'unanswered') return new NoAnswer().message
    return this.justSaved.has(id) ? 'Saved' : ''
  }

  /** `stored` is what the record holds. */
  type(id: string, text: string, stored: string): void {
    const said = this.stateOf(id)
    const before = this.drafts.get(id)
    this.drafts.set(id, { text, known: before?.known ?? [stored], state: 'typing' })
    this.justSaved.delete(id)
    // The field shows the text already: most keystrokes need no redraw.
    if (said) changed()
    this.flushIn(PAUSE_MS)
  }

  private flushIn(ms: number): void {
    clearTimeout(this.timer)
    this.timer = window.setTimeout(() => this.flush(), ms)
  }

  /** The screen closes: what waits is saved, and the next opening starts without a word about it. */
  leave(id: string): void {
    this.justSaved.delete(id)
    this.flush()
  }

  /** Saves whatever waits, that of closed screens too. */
  readonly flush = (): void => {
    clearTimeout(this.timer)
    for (const [id, draft] of this.drafts) if (draft.state !== 'saving') void this.save(id, draft)
  }

  /** The page may come back, so what is sent here still counts as unsaved. */
  private readonly leavePage = (): void => {
    for (const [id, { text, known }] of this.drafts) {
      const typed = { p_table: this.options.table, p_id: id, p_known: known, p_typed: text }
      sendLast(BUSINESS_ID, 'notes_add', typed)
      remember(known, text)
    }
  }

  /** The notes as they are to be stored: a colleague may have written since this page read them. */
  private async withOthers(id: string, { text, known }: Draft): Promise<string> {
    // Both tables have the column, which the client's types can't follow.
    const table = db.from(this.options.table as 'jobs')
    const [row] = rowsOf(await table.select('notes').eq('id', id))
    return row ? joinNotes(known, text, row.notes ?? '') : text
  }

  private async save(id: string, draft: Draft): Promise<void> {
    const { save, nameOf, isShown } = this.options
    draft.state = 'saving'
    try {
      await this.writes.run(id, async () => {
        remember(draft.known, draft.text)
        await save(id, await this.withOthers(id, draft))
        // Whoever typed on meanwhile has the same list.
        draft.known.splice(0, Number.POSITIVE_INFINITY, ...knownSince(draft.known, draft.text))
      })
      if (this.drafts.get(id) !== draft) return
      this.drafts.delete(id)
      if (isShown(id)) this.justSaved.add(id)
    } catch (error) {
      if (this.drafts.get(id) !== draft) return
      console.error('[notes] not saved:', error)
      draft.state = isUnanswered(error) ? 'unanswered' : 'failed'
      if (draft.state === 'unanswered') this.flushIn(AGAIN_MS)
      if (!isShown(id) && !draft.isTold) {
        draft.isTold = true
        showToast(failureText(`The notes of ${nameOf(id)} were not saved.`, error), 'error')
      }
    }
    changed()
  }
}
