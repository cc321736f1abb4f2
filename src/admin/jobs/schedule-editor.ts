import type { JobRecord } from '../../shared/business/records/job.ts'
import { dropoffProblem, type ScheduleState } from '../../shared/rules/jobs/schedule.ts'
import { scheduleOf } from '../../shared/schedule/job-schedule.ts'
import { scheduleChange } from '../../shared/schedule/schedule-change.ts'
import { scheduleForm } from '../../shared/schedule/schedule-form.ts'
import { type CardEdit, CardEditor } from './card-editor.ts'
import { newConfirmation, tellIfPast } from './job-mail.ts'

/** Changes when a job happens, in its place on the job page. */
export const scheduleEditor = new CardEditor<ScheduleState>({
  label: 'Edit schedule',
  pencil: 'jp-edit-schedule',
  first: '.sf-type [tabindex="0"]',
  formOf: scheduleOf,
  together: [
    ['time', 'allDay'],
    ['dropoffDate', 'dropoffTime'],
  ],
  content: ({ form }) => scheduleForm(form, 'jd-se', Boolean(form.shop)),
  check,
  change,
  saved: tellIfPast,
})

function change(job: JobRecord, before: ScheduleState, after: ScheduleState) {
  const wanted = scheduleChange(job, before, after)
  // The customer of a scheduled job is told of its first day, and of the one that comes after a time that had passed.
  const isAwaited = job.status === 'Confirmed' && (job.toConfirm !== null || !before.date)
  return wanted && isAwaited ? { ...wanted, columns: { ...wanted.columns, to_confirm: newConfirmation() } } : wanted
}

function check(edit: CardEdit<ScheduleState>, stored: JobRecord): boolean {
  const { form } = edit
  // Without a time it would stay an all-day job.
  const lacksTime = stored.allDay && !form.allDay && !form.time
  edit.error = !form.date ? 'Pick a date.' : lacksTime ? 'Pick a start time.' : ''
  form.dropoffError = form.shop ? dropoffProblem(form) : ''
  return !edit.error && !form.dropoffError
}
