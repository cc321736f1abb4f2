import { html } from 'lit-html'
import { changeJob } from '../../../shared/business/jobs.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { minutesOf } from '../../../shared/rules/clock.ts'
import { dateOfDay } from '../../../shared/rules/days.ts'
import { scheduleOf } from '../../../shared/schedule/job-schedule.ts'
import { scheduleChange } from '../../../shared/schedule/schedule-change.ts'
import { datePicker, timePicker } from '../../../shared/ui/date-time-fields.ts'
import * as TovrenaEditSheet from '../../../shared/ui/edit-sheet.ts'
import { labelled } from '../../../shared/ui/labelled.ts'
import { formatShortDate } from '../../format.ts'
import { logChanges } from './log.ts'
import { movedTo } from './move.ts'

const TIMES = ['8:00 AM', '10:00 AM', '12:00 PM', '2:00 PM', '3:00 PM', '4:00 PM']
const ALL_DAY = 'All day'

/** Moves a job to another day or time; how long it takes stays. */
export function openDateSheet(job: JobRecord): void {
  const before = scheduleOf(job)
  let { date, time } = before
  const choices = [...new Set([...TIMES, ...(time ? [time] : [])])].sort((a, b) => minutesOf(a)! - minutesOf(b)!)

  const sheet = TovrenaEditSheet.open({
    title: 'Edit Date & Time',
    isDirty: () => date !== before.date || time !== before.time,
    body: () => html`
      ${labelled(
        { id: 'edt-date', label: 'Date' },
        datePicker({
          id: 'edt-date',
          value: date,
          onPick: (day) => {
            date = day
            sheet.redraw()
          },
        }),
      )}
      ${labelled(
        { id: 'edt-time', label: 'Time' },
        timePicker({
          id: 'edt-time',
          value: time,
          choices,
          placeholder: ALL_DAY,
          emptyChoice: time ? undefined : ALL_DAY,
          onPick: (chosen) => {
            time = chosen
            sheet.redraw()
          },
        }),
      )}
    `,
    validate: () => ({ 'edt-date': date ? '' : 'Please pick a date.' }),
    onSave: async () => {
      const change = scheduleChange(job, before, movedTo(before, date, time))
      if (!change) return
      await changeJob(job, change.columns)
      const dayText = (day: string) => (day ? formatShortDate(dateOfDay(day)!) : 'none')
      logChanges(job, [
        date !== before.date && `Date: ${dayText(before.date)} → ${dayText(date)}`,
        time !== before.time && `Time: ${before.time || ALL_DAY} → ${time || ALL_DAY}`,
      ])
    },
  })
}
