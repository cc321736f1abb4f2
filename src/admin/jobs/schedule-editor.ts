import { logJobActivity } from '../../shared/business/activity-log.ts'
import { changeJob, loadJob } from '../../shared/business/jobs.ts'
import { dropoffProblem, type ScheduleState } from '../../shared/rules/schedule.ts'
import { scheduleOf } from '../../shared/schedule/job-schedule.ts'
import { scheduleChange } from '../../shared/schedule/schedule-change.ts'
import { scheduleForm } from '../../shared/schedule/schedule-form.ts'
import { type CardEdit, CardEditor } from './card-editor.ts'
import { confirmToCustomer } from './job-mail.ts'

/** Changes when a job happens, in its place on the job page. */
export const scheduleEditor = new CardEditor<ScheduleState>({
  label: 'Edit schedule',
  pencil: 'jp-edit-schedule',
  first: '.sf-type [tabindex="0"]',
  begin: scheduleOf,
  content: ({ state }) => scheduleForm(state, 'jd-se', Boolean(state.shop)),
  save,
})

async function save(edit: CardEdit<ScheduleState>): Promise<boolean> {
  const { job, state } = edit
  edit.error = state.date ? '' : 'Pick a date.'
  state.dropoffError = state.shop ? dropoffProblem(state) : ''
  if (state.dropoffError) document.getElementById('jd-se-dropoff-date')?.focus()
  if (edit.error || state.dropoffError) return false

  const getsItsDay = job.undated && job.status === 'Confirmed'
  // Work may have begun elsewhere meanwhile, and its recorded times stay.
  const change = scheduleChange(await loadJob(job.id), edit.before, state)
  if (!change) return true
  await changeJob(job, change.columns)
  logJobActivity(job, change.line)
  if (getsItsDay) void confirmToCustomer(job)
  return true
}
