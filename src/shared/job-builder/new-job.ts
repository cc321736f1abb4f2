import './job-builder.css'
import { html } from 'lit-html'
import { logJobActivity } from '../business/activity-log.ts'
import { assignable } from '../business/job-view.ts'
import { loadJob } from '../business/jobs.ts'
import { mayNotSeePrices } from '../business/money.ts'
import { type Screens, screens } from '../business/screens.ts'
import { activeEmployees, findCustomer, findJob, onChange } from '../business/store.ts'
import { today } from '../business/today.ts'
import { initAddressAutocomplete } from '../platform/address-completion.ts'
import { messageOf } from '../platform/rows.ts'
import { dayOfDate } from '../rules/days.ts'
import { dropoffProblem } from '../rules/schedule.ts'
import * as TovrenaAssignPicker from '../ui/assign-picker.ts'
import * as TovrenaEditSheet from '../ui/edit-sheet.ts'
import { showToast } from '../ui/toast.ts'
import { customerFields } from './customer-fields.ts'
import { lineFields } from './line-fields.ts'
import {
  chooseCustomer,
  emptyForm,
  errorsOf,
  followLines,
  isFilledIn,
  type NewJobForm,
  placeOf,
} from './new-job-form.ts'
import { saveNewJob } from './save-new-job.ts'
import { placeFields, scheduleFields } from './when-and-where.ts'

/** The form on the screen. */
export interface FormView {
  form: NewJobForm
  /** A handler that changes the form, has it drawn again and moves to the element with the id, if one is given. */
  apply<A extends unknown[]>(change: (...args: A) => void, focusId?: string): (...args: A) => void
}

export function openNewJob(prefill: Parameters<Screens['openNewJob']>[0] = {}): void {
  const form = emptyForm(prefill.date ?? dayOfDate(today()), prefill.time, prefill.assigned)
  const customer = findCustomer(prefill.customerId)
  if (customer) chooseCustomer(form, customer)
  const view: FormView = {
    form,
    apply:
      (change, focusId) =>
      (...args) => {
        change(...args)
        refresh()
        if (focusId) document.getElementById(focusId)?.focus()
      },
  }

  const sheet = TovrenaEditSheet.open({
    title: 'New job',
    className: 'nj-sheet',
    saveLabel: 'Save job',
    body: () => html`
      <section class="nj-part">${customerFields(view)}</section>
      <section class="nj-part">${lineFields(view)}</section>
      <section class="nj-part">${scheduleFields(view)}</section>
      <section class="nj-part">${placeFields(view)}</section>
      <section class="nj-part">
        <div class="fld" role="group" aria-labelledby="nj-assign-label">
          <span class="fld-label" id="nj-assign-label">Assigned</span>
          <div id="nj-assign"></div>
        </div>
        ${TovrenaEditSheet.field({
          id: 'nj-notes',
          label: 'Notes',
          optional: true,
          tag: 'textarea',
          value: form.notes,
          attrs: { placeholder: 'Gate code, pets, anything the tech should know' },
          onInput: (text) => {
            form.notes = text
          },
        })}
      </section>
    `,
    validate: () => errorsOf(form, !mayNotSeePrices()),
    isDirty: () => isFilledIn(form),
    beforeSave: dropoffFits,
    onSave: save,
    onClose: () => stop(),
  })
  const stop = onChange(refresh)
  TovrenaAssignPicker.mount(sheet.body.querySelector<HTMLElement>('#nj-assign')!, {
    idp: 'nj-assign',
    people: activeEmployees().map(assignable),
    selected: form.assigned,
    onChange: (ids) => {
      form.assigned = ids
    },
  })
  refresh()

  function refresh(): void {
    followLines(form)
    sheet.redraw()
    const address = sheet.body.querySelector<HTMLInputElement>('#nj-address')
    if (address) void initAddressAutocomplete(address)
  }

  function dropoffFits(): boolean {
    const { schedule, quote } = form
    schedule.dropoffError = !quote && placeOf(form).kind === 'shop' ? dropoffProblem(schedule) : ''
    refresh()
    if (schedule.dropoffError) document.getElementById('nj-dropoff-date')?.focus()
    return !schedule.dropoffError
  }

  async function save(): Promise<void> {
    await saveNewJob(form)
    sheet.close('saved')
    try {
      const job = await loadJob(form.jobId)
      logJobActivity(job, 'Job created')
      showToast(`Job #${job.jobNumber} created`, 'success')
      // Who sees only their own jobs may have made one for somebody else.
      if (findJob(job.id)) screens.openJob?.(job.id)
    } catch (error) {
      showToast(`The job is saved, but it could not be read again. ${messageOf(error)}`, 'error')
    }
  }
}
