/*
 * Fills the shared screens with functions that open the job builder and the event editor, so other
 * code can call them without importing either. New jobs and events need the right to make them,
 * checked before any code is loaded.
 */
import { canDo, mayDo } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { records } from '../../shared/business/store.ts'
import type { EventRow } from '../../shared/rules/calendar/events.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { state } from './state.ts'

/**
 * The import stands inside a function, so installing loads neither editor.
 */
const eventEditor = onDemand(() => import('../../shared/events/editor.ts'))
const jobBuilder = onDemand(() => import('../../shared/job-builder/job-builder.ts'))

/** What is made new begins on the calendar's chosen day. */
export function install(): void {
  screens.openNewJob = async (prefill) => {
    // The prefill is spread last, so a date given by the caller wins over the selected day.
    if (canDo('jobs', 'create')) (await jobBuilder())?.open({ date: dayOfDate(state.selectedDate), ...prefill })
  }
  // If the builder could not be had, callers get false here and null from pickCustomer, not an
  // error.
  screens.editItems = async (jobId) => (await jobBuilder())?.editItems(jobId) ?? false
  screens.pickCustomer = async () => (await jobBuilder())?.pickCustomer() ?? null
  screens.openEvent = async (id) => {
    const event = records.events.get(id)
    if (event) (await eventEditor())?.openEvent(event.row as EventRow)
  }
  screens.openNewEvent = async (prefill) => {
    if (mayDo('saveEvent')) (await eventEditor())?.openNewEvent({ date: dayOfDate(state.selectedDate), ...prefill })
  }
}
