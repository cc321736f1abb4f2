import { html, nothing, type TemplateResult } from 'lit-html'
import { logJobActivity } from '../../shared/business/activity-log.ts'
import { hasTime, jobMinutes } from '../../shared/business/job-view.ts'
import { changeJob } from '../../shared/business/jobs.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { dayOfDate } from '../../shared/rules/days.ts'
import { dropoffColumns, dropoffProblem, type ScheduleState, scheduleColumns } from '../../shared/rules/schedule.ts'
import { scheduleForm } from '../../shared/schedule/schedule-form.ts'
import { whileBusy } from '../../shared/ui/busy.ts'
import { confirmToCustomer } from './job-mail.ts'

/** Changes when a job happens, in its place on the job page. What was typed stays over a reload of the working set. */

let editing: { job: JobRecord; state: ScheduleState; error: string } | null = null

export const isScheduleOpen = (job: JobRecord) => editing?.job === job

export function openScheduleEditor(job: JobRecord): void {
  editing = { job, state: stateOf(job), error: '' }
  changed()
  focusNext('.sf-type [tabindex="0"]')
}

/** Forgets what was typed. */
export function closeScheduleEditor(): void {
  if (!editing) return
  editing = null
  changed()
}

function leave(): void {
  closeScheduleEditor()
  focusNext('.jp-edit-schedule')
}

/** The pressed button goes with its form; what follows it is drawn a moment later. */
function focusNext(selector: string): void {
  setTimeout(() => document.querySelector<HTMLElement>(selector)?.focus())
}

const USUAL_MINUTES = 120

function stateOf(job: JobRecord): ScheduleState {
  return {
    date: job.undated ? '' : dayOfDate(job.date),
    time: hasTime(job) ? job.time : '',
    allDay: job.allDay,
    duration: jobMinutes(job) || USUAL_MINUTES,
    shop: job.locationType === 'shop',
    dropoffDate: job.dropoffDate,
    dropoffTime: job.dropoffDate && job.dropoffTime,
  }
}

export function scheduleEditor(): TemplateResult | typeof nothing {
  if (!editing) return nothing
  const { state, error } = editing
  return html`<div class="jp-editor">
    ${scheduleForm(state, 'jd-se', Boolean(state.shop))}
    <p class="fld-err" role="alert">${error}</p>
    <div class="jp-editor-foot">
      <button type="button" class="btn" @click=${leave}>Cancel</button>
      <button
        type="button"
        class="btn btn-primary"
        @click=${(event: Event) => whileBusy(event.currentTarget as HTMLElement, save)}
      >
        Save
      </button>
    </div>
  </div>`
}

async function save(): Promise<void> {
  const edit = editing
  if (!edit) return
  const { job, state } = edit
  edit.error = state.date ? '' : 'Pick a date.'
  state.dropoffError = state.shop ? dropoffProblem(state) : ''
  changed()
  if (state.dropoffError) document.getElementById('jd-se-dropoff-date')?.focus()
  if (edit.error || state.dropoffError) return

  const getsItsDay = job.undated && job.status === 'Confirmed'
  const schedule = scheduleColumns(state, job.plannedMinutes !== null)
  const dropoff = state.shop ? dropoffColumns(state) : null
  const when = `Schedule changed to ${schedule.service_date} ${schedule.service_time ?? '(all day)'}`
  const line = when + dropoffChange(job, dropoff)
  try {
    await changeJob(job, { ...schedule, ...dropoff })
  } catch (error) {
    edit.error = `Couldn’t save: ${messageOf(error)}`
    changed()
    return
  }
  logJobActivity(job, line)
  if (getsItsDay) void confirmToCustomer(job)
  // Another job's schedule may have been opened meanwhile.
  if (editing === edit) leave()
}

function dropoffChange(job: JobRecord, planned: ReturnType<typeof dropoffColumns> | null): string {
  if (!planned) return ''
  const { dropoff_date: day, dropoff_time: time } = planned
  if (day === job.dropoffDate && time === job.dropoffTime) return ''
  return day ? `; drop-off ${[day, time].filter(Boolean).join(' ')}` : '; drop-off same as start'
}
