/*
 * Pins down what `scheduleChange` returns for an edited schedule: which columns are written and
 * how the line words it.
 */
import { expect, it } from 'vitest'
import { scheduleChange } from './schedule-change.ts'

const state = {
  date: '2026-05-04',
  time: '9:00 AM',
  allDay: false,
  duration: 120,
  shop: true,
  dropoffDate: '2026-05-03',
}
const job = { status: 'Confirmed', plannedMinutes: null }

it('writes plan and drop-off each whole or not at all', () => {
  // A copy with equal values counts as unchanged, since the comparison is by content.
  expect(scheduleChange(job, state, { ...state })).toBeNull()
  expect(scheduleChange(job, state, { ...state, dropoffDate: '' })).toEqual({
    columns: { dropoff_date: null, dropoff_time: null },
    line: 'Schedule changed to 2026-05-04 9:00 AM; drop-off same as start',
  })
  // Only the day moves, so neither the columns nor the line mention the drop-off.
  const moved = scheduleChange(job, state, { ...state, date: '2026-05-05' })
  // The order counts too: start and end are appended behind the other plan columns.
  expect(Object.keys(moved?.columns ?? {})).toEqual([
    ...['service_date', 'service_time', 'planned_minutes', 'start_time', 'end_time'],
  ])
  expect(moved?.line).toBe('Schedule changed to 2026-05-05 9:00 AM')
})

// In these two states the start and end columns must stay out of the write.
it.each(['In Progress', 'Completed'])('never overwrites when a job that is %s was really worked on', (status) => {
  const change = scheduleChange({ ...job, status }, state, { ...state, date: '2026-05-05', allDay: true })
  expect(change).toEqual({
    columns: { service_date: '2026-05-05', service_time: null, planned_minutes: null },
    line: 'Schedule changed to 2026-05-05 (all day)',
  })
})
