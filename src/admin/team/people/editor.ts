/*
 * Opens the sheet in which an Owner adds or changes a person, or notes a resource. The sheet works
 * on one current entry, or on the resource while that kind is chosen; body, validation and saving
 * all look at these two variables anew, so replacing them and redrawing is enough to start over.
 * Save stores and lets the sheet close, while the button for another one stores, puts a fresh
 * entry in place and keeps it open. Changes to one's own email, role or active state end in a
 * log-out or a reload.
 */
import './people.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { jobsLeftBy } from '../../../shared/business/job-view.ts'
import { isPartMissing } from '../../../shared/business/part-missing.ts'
import { isOwnerRole, myEmployee } from '../../../shared/business/person.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import { EMPLOYEES, findEmployee, JOBS } from '../../../shared/business/store.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { counted } from '../../../shared/rules/values/text.ts'
import { sameAddress } from '../../../shared/sign-in/account.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { focusNext } from '../../../shared/ui/layers/focus.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { giveUpTyped } from '../../../shared/ui/layers/typed.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { logOutNow } from '../../core/log-out.ts'
import { Entry } from './entry.ts'
import { errorsOf, isLastOwner } from './form.ts'
import { personFields } from './person-fields.ts'
import { noteResource, type Resource, resourceFields } from './resources.ts'
import { deactivate, savePerson } from './writes.ts'

function newEntry(redraw: () => void): Entry {
  const entry = new Entry(undefined, redraw)
  entry.details.form.role = 'Technician'
  // The preset role has to count as stored. Otherwise an untouched form would be dirty, and isDone
  // could never hold after somebody was added.
  entry.details.stored()
  return entry
}

/** Adds a person, or changes a known one: details, role, usual pay and sign-in. */
export function editPerson(person?: EmployeeRecord): void {
  if (!isOwnerRole()) return
  // Refers to the sheet declared below, so it must not be called before open has returned.
  const redraw = () => sheet.redraw()
  let entry = person ? new Entry(person, redraw) : newEntry(redraw)
  let resource: Resource | null = null
  let wasAdded = false
  /** Whoever has added everybody presses Save on an empty form. */
  const isDone = () => wasAdded && !resource && !entry.isDirty

  const sheet = TovrenaEditSheet.open({
    title: person ? 'Edit Employee' : 'Add Employee',
    initialFocus: person ? undefined : '#pe-first',
    // The key is the entry or resource itself: a new one gets new fields, and nothing typed for
    // the one before stays in them.
    body: () => html`
      ${entry.isNew ? kindChoice() : nothing}
      ${keyed(resource ?? entry, resource ? resourceFields(resource) : personFields(entry, redraw))}
      ${wayOut()}
    `,
    foot: () => html`
      <button type="button" class="btn" @click=${() => sheet.close('cancel')}>Cancel</button>
      ${saveButton('+ Add Another Employee', another)} ${saveButton('Save', save, 'btn-primary')}
    `,
    // An empty text means no fault. The empty form left after adding somebody passes without any
    // checks, since save stores nothing then; a resource named with blanks only is refused.
    validate: () =>
      isDone()
        ? {}
        : resource
          ? { 'pe-resource': resource.name.trim() ? '' : 'Please enter a resource name.' }
          : errorsOf(entry.form, entry.id, EMPLOYEES),
    // For a resource only the name counts as typed, not its type or notes.
    isDirty: () => (resource ? resource.name !== '' : entry.isDirty),
    onClose: () => entry.close(),
  })

  function saveButton(label: string, onSave: TovrenaEditSheet.Work, className = ''): TemplateResult {
    const press = busyClick(() => sheet.submit(onSave))
    return html`<button type="button" class="btn ${className}" @click=${press}>${label}</button>`
  }

  // False means that nothing was stored and the sheet has to stay; undefined means that it is
  // done. A failed savePerson throws, so neither the log-out nor the reload below is reached.
  async function save(): Promise<false | undefined> {
    if (isDone()) return undefined
    if (resource) {
      noteResource(resource)
      return undefined
    }
    const { email, role } = entry.form
    // A copy from before the save, because the role is compared after it, when the store may
    // already hold the new one.
    const me = entry.id === myEmployee()?.id ? { ...myEmployee()! } : null
    const isLeaving = me !== null && !sameAddress(me.email, email.trim())
    // Asked before anything is stored, so a "no" leaves the person as they were.
    if (isLeaving && !(await mayLeave(email))) return false
    showToast(await savePerson(entry), 'success')
    // This page still has the rights, and the session, of before.
    if (isLeaving) logOutNow()
    else if (me && me.role !== role) {
      giveUpTyped()
      location.reload()
    }
    return undefined
  }

  async function another(): Promise<false> {
    // Also runs when save threw nothing but had nothing to store. If save throws, the lines below
    // are skipped and the typed text stays.
    if ((await save()) !== false) {
      wasAdded = true
      // The sheet's onClose closes only the entry that is current by then, so this one has to be
      // closed before it is replaced.
      entry.close()
      entry = newEntry(redraw)
      resource = null
      // The sheet may have been opened to edit somebody, but from here on it adds.
      sheet.setTitle('Add Employee')
      sheet.redraw()
      focusNext('#pe-first')
    }
    return false
  }

  function kindChoice(): TemplateResult {
    return segmented({
      label: 'Kind',
      segments: [
        { value: 'employee', label: 'Employee' },
        { value: 'resource', label: 'Resource' },
      ],
      value: resource ? 'resource' : 'employee',
      // Only the resource is replaced. The entry is kept, so going back to Employee shows what was
      // typed there.
      onPick: (kind) => {
        resource = kind === 'resource' ? { name: '', type: 'Van', notes: '' } : null
        sheet.redraw()
      },
    })
  }

  // Goes by the stored person, not by the form: somebody not stored yet, somebody disabled and the
  // last active Owner get no button.
  function wayOut(): TemplateResult | typeof nothing {
    const known = findEmployee(entry.id)
    if (!known?.active || isLastOwner(known.id, EMPLOYEES)) return nothing
    return html`<div class="es-danger-zone">
      <button type="button" class="btn btn-danger-text" @click=${() => askToDeactivate(known)}>Deactivate employee</button>
    </div>`
  }

  async function askToDeactivate(known: EmployeeRecord): Promise<void> {
    const name = employeeFullName(known)
    const left = jobsLeftBy(known.id, JOBS)
    // Counted among the jobs that are loaded. With a part missing, 3 found jobs read "At least 3
    // jobs"; with none found, the sentence is left out of the message.
    const jobs = `${isPartMissing() ? 'At least ' : ''}${counted(left, 'job')} will have nobody assigned. `
    const sure = await TovrenaEditSheet.confirm({
      title: `Deactivate ${name}?`,
      message: `${left ? jobs : ''}You can activate them again any time.`,
      confirmLabel: 'Deactivate',
      danger: true,
    })
    if (sure) await sheet.run(() => switchOff(known, name), 'deactivated')
  }

  async function switchOff(known: EmployeeRecord, name: string): Promise<void> {
    try {
      await deactivate(known)
    } catch (error) {
      // Thrown on with the person's name in it, so that the sheet, which runs this, has a text to
      // show.
      throw new Error(failureText(`${name} was not deactivated.`, error))
    }
    showToast(`${name} is deactivated.`, 'success')
    // Whoever deactivates themselves is logged out, but only once the write has succeeded.
    if (known.id === myEmployee()?.id) logOutNow()
  }
}

/**
 * Names the address trimmed, as the entry stores it.
 */
const mayLeave = (email: string) =>
  TovrenaEditSheet.confirm({
    title: 'Change your own email?',
    message: `You will be signed out, and sign in as ${email.trim()} from then on.`,
    confirmLabel: 'Change email',
  })
