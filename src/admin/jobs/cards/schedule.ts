/*
 * Shows when a job starts and ends, when the vehicle is dropped off and who is assigned, in a card
 * that `scheduleEditor` can edit in place. The length from `jobMinutes` gives both the badge and
 * the end, so the two agree.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtTime, formatClock, formatListDate } from '../../../shared/business/formats.ts'
import { jobMinutes, jobTime } from '../../../shared/business/job-view.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { scheduled } from '../../../shared/rules/jobs/dropoff.ts'
import { endTime, formatDuration } from '../../../shared/rules/jobs/job.ts'
import { dateOfDay } from '../../../shared/rules/time/days.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { editableCard } from '../editable-card.ts'
import { scheduleEditor } from '../schedule-editor.ts'
import { assignedPeople } from './assigned.ts'

/** When the job is done and who does it. */
export function scheduleCard(job: JobRecord): TemplateResult {
  const minutes = jobMinutes(job)
  // Without a clock time to count from there is no end, and its entry is left out.
  const end = job.allDay || job.undated ? null : endTime(job.date, job.time, minutes)
  const duration = formatDuration(minutes)
  return editableCard(
    scheduleEditor,
    job,
    { id: 'jd-schedule', title: 'Schedule', level: 3, actions: duration ? badge(duration) : nothing },
    () => html`<dl class="jp-times">
        ${entry('Start', startOf(job))} ${end ? entry('End', moment(end, formatClock(end))) : nothing} ${dropoff(job)}
      </dl>
      <h4 class="jp-group">Assigned</h4>
      ${assignedPeople(job)}`,
  )
}

function startOf(job: JobRecord): string {
  // Asked before `allDay`, so that a job without a date never shows one.
  if (job.undated) return jobTime(job)
  return job.allDay ? `${formatListDate(job.date)} · ${jobTime(job)}` : moment(job.date, jobTime(job))
}

/**
 * The end has its own date, as a job of 180 minutes from 22:00 ends at 01:00 the next day. An
 * empty time leaves no comma.
 */
const moment = (date: Date, time: string) => [formatListDate(date), time].filter(Boolean).join(', ')
const entry = (name: string, value: string) => html`<dt>${name}</dt><dd>${value}</dd>`

function dropoff(job: JobRecord): TemplateResult | typeof nothing {
  const planned = scheduled(job)
  const date = dateOfDay(planned?.date)
  if (!planned || !date) return nothing
  // Only a drop-off with a time of its own is spelled out.
  return entry('Drop-off', planned.own ? moment(date, fmtTime(planned.time)) : 'Same as start')
}
