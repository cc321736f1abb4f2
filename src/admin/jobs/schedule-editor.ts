import type { JobRecord } from '../../shared/business/records/job.ts'
import { dropoffProblem, type ScheduleState } from '../../shared/rules/jobs/schedule.ts'
import { scheduleOf } from '../../shared/schedule/job-schedule.ts'
import { scheduleChange } from '../../shared/schedule/schedule-change.ts'
import { scheduleForm } from '../../shared/schedule/schedule-form.ts'
import { type CardEdit, CardEditor } from './card-editor.ts'
import { confirmIfDue } from './job-mail.ts'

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
  change: scheduleChange,
  saved: (job, before) => confirmIfDue(job, !before.date),
})

function check(edit: CardEdit<ScheduleState>, stored: JobRecord): boolean {
  const { form } = edit
  // Without a time it would stay an all-day job.
  const lacksTime = stored.allDay && !form.allDay && !form.time
  edit.error = !form.date ? 'Pick a date.' : lacksTime ? 'Pick a start time.' : ''
  form.dropoffError = form.shop ? dropoffProblem(form) : ''
  return !edit.error && !form.dropoffError
}
