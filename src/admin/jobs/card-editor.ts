import { html, nothing, type TemplateResult } from 'lit-html'
import { jobLine } from '../../shared/business/activity-log.ts'
import { changeStoredJob, loadJob } from '../../shared/business/jobs.ts'
import { RecordForm } from '../../shared/business/record-form.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed, findJob } from '../../shared/business/store.ts'
import type { RowChange } from '../../shared/platform/database.ts'
import { failureText } from '../../shared/platform/rows.ts'
import type { ChangesOptions } from '../../shared/rules/values/changes-since.ts'
import { announce } from '../../shared/ui/layers/announce.ts'
import { focusNext } from '../../shared/ui/layers/focus.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { holdTyped } from '../../shared/ui/layers/typed.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'
import { confirmDiscard } from '../../shared/ui/sheet/edit-sheet/confirm.ts'
import { faultOf, showErrors } from '../../shared/ui/sheet/edit-sheet/errors.ts'

export interface CardEdit<Form extends object> {
  job: JobRecord
  form: Form
  error: string
}

interface OpenEdit<Form extends object> extends CardEdit<Form> {
  changes: RecordForm<JobRecord, Form>
  isSaving?: boolean
}

/** What is written, and how the activity tells it. */
export interface JobChange {
  columns: RowChange<'jobs'>
  line: string
}

interface CardEditorOptions<Form extends object> {
  /** The name of the pencil that opens it, and a class by which the pencil gets the focus back. */
  label: string
  pencil: string
  /** A selector of what gets the focus first. */
  first: string
  formOf: (job: JobRecord) => Form
  together: ChangesOptions<Form, Form>['together']
  content: (edit: CardEdit<Form>) => unknown
  /** False keeps the editor open, for a problem that it shows. Asked about the job as it is when it is saved. */
  check: (edit: CardEdit<Form>, stored: JobRecord) => boolean
  /** What leads from one form to the other; null when they mean the same. */
  change: (stored: JobRecord, before: Form, after: Form) => JobChange | null
  saved?: (job: JobRecord) => void
}

/** Closes the editor that is open and forgets what was typed. */
export let closeCardEditor = () => {}
let isDirty = () => false

holdTyped('changes of a job', () => isDirty())

/** Asks whoever changed something in the editor that is open. */
export const mayLeaveCardEditor = async () => !isDirty() || (await confirmDiscard())

/**
 * A form in its place on a card of the job page, one at a time. What was typed stays over a reload of the working set.
 */
export class CardEditor<Form extends object> {
  private edit: OpenEdit<Form> | null = null

  constructor(readonly options: CardEditorOptions<Form>) {}

  isOpen(job: JobRecord): boolean {
    return this.edit?.job === job
  }

  async open(job: JobRecord): Promise<void> {
    if (!(await mayLeaveCardEditor())) return
    closeCardEditor()
    closeCardEditor = () => this.close()
    isDirty = () => Boolean(this.edit?.changes.isDirty && !this.edit.isSaving)
    const { formOf, together, first } = this.options
    const changes = new RecordForm<JobRecord, Form>({
      find: () => findJob(job.id),
      form: (stored = job) => formOf(stored),
      together,
      read: () => loadJob(job.id),
      redraw: changed,
    })
    this.edit = { job, changes, form: changes.form, error: '' }
    changed()
    focusNext(first)
    // Its buttons stand at the page's edge, over fields that begin there.
    setTimeout(() => document.querySelector('.jp-editor')?.scrollIntoView({ block: 'nearest' }))
  }

  private close(): void {
    if (!this.edit) return
    this.edit.changes.close()
    this.edit = null
    changed()
  }

  draw(): TemplateResult | typeof nothing {
    const { edit } = this
    if (!edit) return nothing
    return html`<div class="stack-3 jp-editor">
      <div class="stack-3" ?inert=${edit.isSaving}>${this.options.content(edit)}</div>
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

  private async save(edit: OpenEdit<Form>): Promise<void> {
    edit.error = ''
    const editor = document.querySelector('.jp-editor')!
    // Only then: the other marks are drawn by the card, which would not notice that they are gone.
    if ([...editor.querySelectorAll('input')].some(faultOf) && !showErrors(editor, null, () => undefined)) return
    // What somebody typed meanwhile would be lost with the editor.
    edit.isSaving = true
    changed()
    try {
      // Another editor may have been opened meanwhile.
      if (await this.store(edit)) {
        announce('Saved')
        if (this.edit === edit) return this.leave()
      }
    } catch (error) {
      edit.error = failureText('Couldn’t save:', error)
    } finally {
      edit.isSaving = false
    }
    // Whoever went on meanwhile doesn't see the card any more.
    if (this.edit !== edit && edit.error) showToast(`Job #${edit.job.jobNumber}: ${edit.error}`, 'error')
    changed()
    focusNext('.jp-editor [aria-invalid="true"]')
  }

  private async store(edit: OpenEdit<Form>): Promise<boolean> {
    const { formOf, check, change, saved } = this.options
    const { job, changes, form } = edit
    const answer = await changeStoredJob(job.id, (stored) => {
      // What nobody touched follows the job. Its columns are made of several fields, so they are worked out below.
      changes.columnsOver(stored)
      if (!check(edit, stored)) {
        // From here on what was typed can be lost again, before the refusal is drawn.
        edit.isSaving = false
        return null
      }
      const wanted = change(stored, formOf(stored), form)
      return wanted ? { columns: wanted.columns, lines: [jobLine(job, wanted.line)] } : { columns: {} }
    })
    if (answer?.lines) saved?.(job)
    return answer !== null
  }
}
