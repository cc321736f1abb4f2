/*
 * Lets a job be put on another day or time and stores the schedule that follows from it. The
 * pickers write into the form of a `RecordForm`, and each pick redraws the sheet. On saving,
 * `movedTo` shifts the schedule of the stored job, `scheduleChange` makes columns of the
 * difference, and the log lines compare the same two states.
 */
import { html } from 'lit-html'
import { changeStoredJob, loadJob } from '../../../shared/business/jobs.ts'
import { RecordForm } from '../../../shared/business/record-form.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { findJob } from '../../../shared/business/store.ts'
import { minutesOf } from '../../../shared/rules/time/clock.ts'
import { dateOfDay } from '../../../shared/rules/time/days.ts'
import { scheduleOf } from '../../../shared/schedule/job-schedule.ts'
import { scheduleChange } from '../../../shared/schedule/schedule-change.ts'
import { datePicker, timePicker } from '../../../shared/ui/fields/date-time-fields.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { formatShortDate } from '../../format.ts'
import { changeLines } from './lines.ts'
import { movedTo } from './move.ts'

const TIMES = ['8:00 AM', '10:00 AM', '12:00 PM', '2:00 PM', '3:00 PM', '4:00 PM']
const ALL_DAY = 'All day'

/**
 * A job without a date reads "none" in the log.
 */
const dayText = (day: string) => (day ? formatShortDate(dateOfDay(day)!) : 'none')

const formOf = (job: JobRecord) => {
  const { date, time } = scheduleOf(job)
  return { date, time }
}

/** Moves a job to another day or time; how long it takes stays. */
export function openDateSheet(job: JobRecord): void {
  const edit = new RecordForm({
    find: () => findJob(job.id),
    form: (stored = job) => formOf(stored),
    read: () => loadJob(job.id),
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  // A copy, because the pickers change `form` itself. Without it the original time would drop out
  // of the choices as soon as another one is picked.
  const opened = { ...form }
  // A job opened at 9:30 AM offers that time between 8:00 AM and 10:00 AM. The set removes
  // doubles, and the filter drops the empty time of an all-day job, which has no minutes to sort
  // by.
  const choices = () =>
    [...new Set([...TIMES, opened.time, form.time])].filter(Boolean).sort((a, b) => minutesOf(a)! - minutesOf(b)!)

  const sheet = TovrenaEditSheet.open({
    title: 'Edit Date & Time',
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    body: () => html`
      ${labelled(
        { id: 'edt-date', label: 'Date' },
        datePicker({
          id: 'edt-date',
          value: form.date,
          onPick: (day) => {
            form.date = day
            sheet.redraw()
          },
        }),
      )}
      ${labelled(
        { id: 'edt-time', label: 'Time' },
        timePicker({
          id: 'edt-time',
          value: form.time,
          choices: choices(),
          placeholder: ALL_DAY,
          emptyChoice: form.time ? undefined : ALL_DAY,
          onPick: (chosen) => {
            form.time = chosen
            sheet.redraw()
          },
        }),
      )}
    `,
    // Only the day is required; an empty time makes the job last all day.
    validate: () => ({ 'edt-date': form.date ? '' : 'Please pick a date.' }),
    onSave: async () => {
      await changeStoredJob(job.id, (stored) => {
        edit.columnsOver(stored)
        const before = scheduleOf(stored)
        // Starts from the job as stored now, because the drop-off moves by the days between its
        // stored date and the picked one.
        const change = scheduleChange(stored, before, movedTo(before, form.date, form.time))
        // A field that stayed the same gives `false` here, which `changeLines` leaves out.
        const lines = changeLines(stored, [
          before.date !== form.date && `Date: ${dayText(before.date)} → ${dayText(form.date)}`,
          before.time !== form.time && `Time: ${before.time || ALL_DAY} → ${form.time || ALL_DAY}`,
        ])
        return change && { columns: change.columns, lines }
      })
    },
  })
}
