/*
 * Opens a sheet around one state object, which the form's fields change in place and which
 * validation, the dirty check and the save read again. Drawing the body first lets `follow` bring
 * the state up to date, then builds the sections from it. `beforeSave` adds the drop-off check to
 * the messages of `problems`, and `save` writes the job. `onClose` comes last: it reads a saved
 * job back and announces it, or takes back what an unfinished try may have left.
 */
import { html, type TemplateResult } from 'lit-html'
import { assignable } from '../business/job-view.ts'
import { loadJob } from '../business/jobs.ts'
import { mayNotSeePrices } from '../business/money.ts'
import { firstAssigned } from '../business/person.ts'
import { screens } from '../business/screens.ts'
import { activeEmployees, findJob } from '../business/store.ts'
import { deviceToday } from '../business/today.ts'
import { dropoffProblem } from '../rules/jobs/schedule.ts'
import { dayOfDate } from '../rules/time/days.ts'
import { showToast } from '../ui/layers/toast.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { customerCard } from './customer-card.ts'
import { linesCard } from './lines-card.ts'
import { peopleField } from './people-field.ts'
import { placeFields } from './place-fields.ts'
import { discardNewJob, isComplete, saveNewJob } from './save.ts'
import { scheduleFields } from './schedule-fields.ts'
import { type BuilderView, openSheet } from './sheet.ts'
import { type BuilderState, entered, follow, newState, type Prefill, placeOf, problems, travelFeeOf } from './state.ts'

/** Puts a new job together in one pass. */
export function open(prefill: Prefill = {}): void {
  // The prefill is spread last, so a date or people given by the caller win over today and the
  // preset assignment.
  const state = newState({ date: dayOfDate(deviceToday()), assigned: firstAssigned(), ...prefill })
  // Taken after the prefill is in, so that what the sheet opened with doesn't count as entered.
  // The comparison is by `!==`, so `entered` has to give a plain value; an object built anew would
  // differ each time.
  const opened = entered(state)
  let wasTried = false
  const sheet = openSheet({
    title: 'New job',
    saveLabel: 'Save job',
    discardQuestion: 'Discard this job?',
    body(refresh) {
      // Has to run before the form reads the state, so that what it changes shows in the same
      // draw.
      follow(state)
      return form({ state, refresh })
    },
    validate: () => problems(state, !mayNotSeePrices()),
    isDirty: () => entered(state) !== opened,
    beforeSave() {
      const { schedule } = state
      // Worked out anew at each try, so a message from an earlier one goes away once the drop-off
      // is right, the job becomes a quote or it moves out of the shop. The redraw comes before the
      // focus, so that the form already shows the outcome.
      schedule.dropoffError = !state.quote && placeOf(state).kind === 'shop' ? dropoffProblem(schedule) : ''
      sheet.redraw()
      if (schedule.dropoffError) document.getElementById('jb-dropoff-date')?.focus()
      return !schedule.dropoffError
    },
    save() {
      // Set before the write starts, so that a try that throws counts as well. A sheet closed
      // without any try then needs no call to discard.
      wasTried = true
      return saveNewJob(state)
    },
    async onClose(isSaved) {
      if (isSaved) await showSaved(state)
      else if (wasTried && !(await discardNewJob(state.jobId))) {
        // `discardNewJob` answers false when its call failed, and also when the row is still there
        // or couldn't be looked up, so this can only say that the job may exist.
        showToast('The job may have been saved. Look in Jobs.', 'error')
      }
    },
  })
}

/**
 * The place and the lines depend on the customer: until one is chosen the place is left out and a
 * disabled button stands where the lines go. Title, notes and people write to the state without a
 * refresh.
 */
const form = (view: BuilderView): TemplateResult => html`
  <section class="es-part">
    ${TovrenaEditSheet.field({
      id: 'jb-title',
      label: 'Title',
      optional: true,
      value: view.state.title,
      attrs: { placeholder: 'e.g. Fleet Contract, Full detail + ceramic', maxlength: 120, autocomplete: 'off' },
      onInput: (text) => {
        view.state.title = text
      },
    })}
  </section>
  <section class="es-part" aria-labelledby="jb-customer-title">
    <h3 class="card-title" id="jb-customer-title">Customer</h3>
    ${customerCard(view)} ${view.state.customerId ? placeFields(view) : ''}
  </section>
  <section class="es-part" aria-labelledby="jb-lines-title">
    <h3 class="card-title" id="jb-lines-title">Vehicles & services</h3>
    ${view.state.customerId ? linesCard(view, { travelFee: travelFeeOf(view.state) }) : html`<button type="button" class="btn" disabled>Select vehicles</button>`}
  </section>
  <section class="es-part" aria-labelledby="jb-schedule-title">
    <h3 class="card-title" id="jb-schedule-title">Schedule</h3>
    ${scheduleFields(view)}
    ${peopleField({
      idp: 'jb-assign',
      label: 'Assigned',
      people: activeEmployees().map(assignable),
      selected: view.state.assigned,
      onChange: (ids) => {
        view.state.assigned = ids
      },
    })}
  </section>
  <section class="es-part">
    ${TovrenaEditSheet.field({
      id: 'jb-notes',
      label: 'Notes',
      optional: true,
      tag: 'textarea',
      value: view.state.notes,
      attrs: { placeholder: 'Gate code, pets, anything the tech should know' },
      onInput: (text) => {
        view.state.notes = text
      },
    })}
  </section>
`

/**
 * Runs when the job is already written, so a failure to read it back is caught here and told as a
 * saved job, not as a failed save.
 */
async function showSaved(state: BuilderState): Promise<void> {
  try {
    const job = await loadJob(state.jobId)
    const created = `Job #${job.jobNumber} created`
    // `saveNewJob` doesn't throw when the travel fee or the fleet discount is refused. Their
    // absence is noticed only here, by looking for their ids in the job as read back.
    if (isComplete(state, job)) showToast(created, 'success')
    else showToast(`${created} — a travel fee or discount didn't save; add it from the job`, 'error')
    // Who sees only their own jobs may have made one for somebody else.
    if (findJob(job.id)) screens.openJob?.(job.id)
  } catch (error) {
    console.error('[jobs] saved, but not read again:', error)
    showToast('The job is saved. Reload to see it.')
  }
}
