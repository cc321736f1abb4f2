import { html, type TemplateResult } from 'lit-html'
import { logJobActivity } from '../../shared/business/activity-log.ts'
import { changeJob } from '../../shared/business/jobs.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { focusNext } from '../../shared/ui/focus.ts'
import { showToast } from '../../shared/ui/toast.ts'

/** Gives a job a title of its own, in the place of the heading. Without one the job is called by its service. */

const MOST_LETTERS = 120

let editing: { job: JobRecord; text: string; isSaving: boolean } | null = null

export const isTitleOpen = (job: JobRecord) => editing?.job === job

export function openTitleEditor(job: JobRecord): void {
  editing = { job, text: job.title, isSaving: false }
  changed()
  setTimeout(() => input()?.select())
}

export function closeTitleEditor(): void {
  if (!editing) return
  editing = null
  changed()
}

const input = () => document.querySelector<HTMLInputElement>('#jd-title-input')

export function titleEditor(): TemplateResult {
  const { text, isSaving } = editing!
  return html`<form class="jp-editor jp-title-editor" @submit=${submit}>
    <span class="fld">
      <input
        id="jd-title-input"
        aria-label="Job title"
        placeholder="Job title (empty shows the service)"
        maxlength=${MOST_LETTERS}
        autocomplete="off"
        .value=${text}
        ?disabled=${isSaving}
        @input=${(event: Event) => {
          if (editing) editing.text = (event.currentTarget as HTMLInputElement).value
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
  event.preventDefault()
  void saveTitleEditor()
}

async function saveTitleEditor(): Promise<void> {
  const edit = editing
  if (!edit || edit.isSaving) return
  const { job } = edit
  const title = edit.text.trim().slice(0, MOST_LETTERS)
  if (title === job.title) return leave()
  edit.isSaving = true
  changed()
  try {
    await changeJob(job, { title: title || null })
  } catch (error) {
    showToast(`Could not save the title: ${messageOf(error)}`, 'error')
    edit.isSaving = false
    changed()
    focusNext('#jd-title-input')
    return
  }
  logJobActivity(job, title ? `Title changed — ${title}` : 'Title removed')
  // Another job may be on the page by now.
  if (editing === edit) leave()
}
