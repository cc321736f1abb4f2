/*
 * Edits a job's title in a small form that stands on the page. The module holds at most one open
 * editor in `editing`; opening, closing and saving change it and then call changed() to have the
 * page drawn again. Saving goes through saveTitleEditor, which writes only if the title differs
 * and closes the editor after success.
 */
import { html, type TemplateResult } from 'lit-html'
import { jobLine } from '../../shared/business/activity-log.ts'
import { changeJob, loadJob } from '../../shared/business/jobs.ts'
import { RecordForm } from '../../shared/business/record-form.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed, findJob } from '../../shared/business/store.ts'
import { failureText } from '../../shared/platform/rows.ts'
import { cut } from '../../shared/rules/values/text.ts'
import { focusNext } from '../../shared/ui/layers/focus.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'

/** Gives a job a title of its own, in the place of the heading. Without one the job is called by its service. */

const MOST_LETTERS = 120

const formOf = ({ title }: JobRecord) => ({ text: title })
/**
 * Blank text becomes null, so "   " removes the title. Trimming comes first, so that outer spaces
 * don't use up the 120 letters.
 */
const columnsOf = ({ text }: ReturnType<typeof formOf>) => ({ title: cut(text.trim(), MOST_LETTERS) || null })

type TitleForm = RecordForm<JobRecord, ReturnType<typeof formOf>, ReturnType<typeof columnsOf>>

/**
 * Null while no editor is open. Opening another one replaces this object, which is how a save that
 * is still running can tell that it has been overtaken.
 */
let editing: { job: JobRecord; edit: TitleForm; isSaving: boolean } | null = null

/**
 * Compares the record itself and not its id, so another object for the same job does not count as
 * open.
 */
export const isTitleOpen = (job: JobRecord) => editing?.job === job

export function openTitleEditor(job: JobRecord): void {
  const edit: TitleForm = new RecordForm({
    find: () => findJob(job.id),
    form: (stored = job) => formOf(stored),
    columns: columnsOf,
    read: () => loadJob(job.id),
    redraw: changed,
  })
  editing = { job, edit, isSaving: false }
  changed()
  // Waits until the running code is done, so that the input can be on the page before its text is
  // selected. If it isn't there, nothing happens.
  setTimeout(() => input()?.select())
}

export function closeTitleEditor(): void {
  if (!editing) return
  editing.edit.close()
  editing = null
  changed()
}

const input = () => document.querySelector<HTMLInputElement>('#jd-title-input')

export function titleEditor(): TemplateResult {
  // May be called only while an editor is open, which isTitleOpen tells; with `editing` at null
  // this would throw.
  const { edit, isSaving } = editing!
  return html`<form class="flow jp-editor jp-title-editor" @submit=${submit}>
    <span class="fld">
      <input
        id="jd-title-input"
        aria-label="Job title"
        placeholder="Job title (empty shows the service)"
        maxlength=${MOST_LETTERS}
        autocomplete="off"
        .value=${edit.form.text}
        ?disabled=${isSaving}
        @input=${(event: Event) => {
          edit.form.text = (event.currentTarget as HTMLInputElement).value
        }}
      />
    </span>
    <button class="btn btn-primary" aria-busy=${isSaving}>Save</button>
    <button type="button" class="btn" @click=${leave}>Cancel</button>
  </form>`
}

function leave(): void {
  closeTitleEditor()
  focusNext('.jp-edit-title')
}

function submit(event: Event): void {
  // Otherwise the browser would send the form itself and load the page anew.
  event.preventDefault()
  void saveTitleEditor()
}

async function saveTitleEditor(): Promise<void> {
  const open = editing
  // Enter can submit again while the first save is on its way; the second one stops here.
  if (!open || open.isSaving) return
  const { job, edit } = open
  const columns = edit.columns()
  // No title among the columns means that there is nothing to store, and the form closes as with
  // Cancel. A removed title is there as null, so the test is for the key and not for its value.
  if (!('title' in columns)) return leave()
  const { title } = columns
  open.isSaving = true
  changed()
  try {
    const line = title ? `Title changed — ${title}` : 'Title removed'
    await changeJob(job, { columns, lines: [jobLine(job, line)] })
  } catch (error) {
    showToast(failureText('Could not save the title:', error), 'error')
    // The editor stays open with the typed text, and the field is enabled again so that the person
    // can go on from there.
    open.isSaving = false
    changed()
    focusNext('#jd-title-input')
    return
  }
  // Another job may be on the page by now.
  if (editing === open) leave()
}
