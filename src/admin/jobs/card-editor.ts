import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { busyClick } from '../../shared/ui/busy.ts'
import { focusNext } from '../../shared/ui/focus.ts'

export interface CardEdit<State> {
  job: JobRecord
  /** What the editor began with. */
  before: Readonly<State>
  state: State
  error: string
}

interface CardEditorOptions<State> {
  /** The name of the pencil that opens it, and a class by which the pencil gets the focus back. */
  label: string
  pencil: string
  /** A selector of what gets the focus first. */
  first: string
  begin: (job: JobRecord) => State
  content: (edit: CardEdit<State>) => unknown
  /** False keeps the editor open, for a problem that it shows; a failed write may be thrown. */
  save: (edit: CardEdit<State>) => Promise<boolean>
}

/** Closes the editor that is open and forgets what was typed. */
export let closeCardEditor = () => {}

/**
 * A form in its place on a card of the job page, one at a time. What was typed stays over a reload of the working set.
 */
export class CardEditor<State> {
  private edit: CardEdit<State> | null = null

  constructor(readonly options: CardEditorOptions<State>) {}

  isOpen(job: JobRecord): boolean {
    return this.edit?.job === job
  }

  open(job: JobRecord): void {
    closeCardEditor()
    closeCardEditor = () => this.close()
    const state = this.options.begin(job)
    this.edit = { job, before: { ...state }, state, error: '' }
    changed()
    focusNext(this.options.first)
  }

  private close(): void {
    if (!this.edit) return
    this.edit = null
    changed()
  }

  draw(): TemplateResult | typeof nothing {
    const { edit } = this
    if (!edit) return nothing
    return html`<div class="jp-editor">
      ${this.options.content(edit)}
      <p class="fld-err" role="alert">${edit.error}</p>
      <div class="jp-editor-foot">
        <button type="button" class="btn" @click=${this.leave}>Cancel</button>
        <button
          type="button"
          class="btn btn-primary"
          @click=${busyClick(() => this.save(edit))}
        >
          Save
        </button>
      </div>
    </div>`
  }

  private readonly leave = (): void => {
    this.close()
    focusNext(`.${this.options.pencil}`)
  }

  private async save(edit: CardEdit<State>): Promise<void> {
    edit.error = ''
    try {
      // Another editor may have been opened meanwhile.
      if ((await this.options.save(edit)) && this.edit === edit) return this.leave()
    } catch (error) {
      edit.error = `Couldn’t save: ${messageOf(error)}`
    }
    changed()
  }
}
