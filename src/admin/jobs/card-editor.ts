import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { whileBusy } from '../../shared/ui/busy.ts'

export interface CardEdit<State> {
  job: JobRecord
  /** What the editor began with. */
  before: Readonly<State>
  state: State
  error: string
}

interface CardEditorOptions<State> {
  /** Selectors of what gets the focus: in the editor, and on the card once the editor is gone. */
  first: string
  opener: string
  content: (edit: CardEdit<State>) => unknown
  /** False keeps the editor open, for a problem that it shows; a failed write may be thrown. */
  save: (edit: CardEdit<State>) => Promise<boolean>
}

let closeOpenEditor = () => {}

/**
 * A form in its place on a card of the job page, one at a time. What was typed stays over a reload of the working set.
 */
export class CardEditor<State> {
  private edit: CardEdit<State> | null = null

  constructor(private readonly options: CardEditorOptions<State>) {}

  readonly isOpen = (job: JobRecord) => this.edit?.job === job

  open(job: JobRecord, state: State): void {
    closeOpenEditor()
    closeOpenEditor = this.close
    this.edit = { job, before: { ...state }, state, error: '' }
    changed()
    focusNext(this.options.first)
  }

  /** Forgets what was typed. */
  readonly close = (): void => {
    if (!this.edit) return
    this.edit = null
    changed()
  }

  readonly draw = (): TemplateResult | typeof nothing => {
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
          @click=${(event: Event) => whileBusy(event.currentTarget as HTMLElement, () => this.save(edit))}
        >
          Save
        </button>
      </div>
    </div>`
  }

  private readonly leave = (): void => {
    this.close()
    focusNext(this.options.opener)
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

/** The pressed button goes with its form; what follows it is drawn a moment later. */
function focusNext(selector: string): void {
  setTimeout(() => document.querySelector<HTMLElement>(selector)?.focus())
}
