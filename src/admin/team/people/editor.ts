import './people.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { employeeFace } from '../../../shared/business/job-view.ts'
import { isOwnerRole, myEmployee } from '../../../shared/business/person.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import { EMPLOYEES, findEmployee } from '../../../shared/business/store.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { avatar } from '../../../shared/ui/avatar.ts'
import { whileBusy } from '../../../shared/ui/busy.ts'
import * as TovrenaEditSheet from '../../../shared/ui/edit-sheet.ts'
import { icon } from '../../../shared/ui/icons.ts'
import { smallerJpeg } from '../../../shared/ui/picture.ts'
import { segmented } from '../../../shared/ui/segmented.ts'
import { showToast } from '../../../shared/ui/toast.ts'
import { doLogout } from '../../core/log-out.ts'
import { errorsOf, formOf, isLastOwner, type PersonForm } from './form.ts'
import { payInputs } from './pay-fields.ts'
import { payOf } from './reads.ts'
import { noteResource, type Resource, resourceFields } from './resources.ts'
import { type Entry, isUnsaved, savePerson, switchActive } from './writes.ts'

const ROLES = [
  { value: 'Owner', label: 'Owner', sub: 'Full access, all features' },
  { value: 'Manager', label: 'Manager', sub: 'Day to day operations, no delete' },
  { value: 'Technician', label: 'Technician', sub: 'Own jobs only, mobile app access' },
  { value: 'Contractor', label: 'Contractor', sub: 'Limited access, own jobs only' },
]

const PHOTO_PIXELS = 512

type TextKey = 'firstName' | 'lastName' | 'phone' | 'email' | 'notes'

function entryOf(person?: EmployeeRecord): Entry {
  const stored = formOf(person, person && payOf(person.id))
  return {
    id: person?.id ?? crypto.randomUUID(),
    form: { ...stored },
    stored,
    isNew: !person,
    password: '',
  }
}

/** Adds a person, or changes a known one: details, role, usual pay and sign-in. */
export function editPerson(person?: EmployeeRecord): void {
  if (!isOwnerRole()) return
  let entry = entryOf(person)
  let resource: Resource | null = null
  if (!person) entry.form.role = entry.stored.role = 'Technician'

  const sheet = TovrenaEditSheet.open({
    title: person ? 'Edit Employee' : 'Add Employee',
    className: 'pp-editor',
    initialFocus: person ? undefined : '#pe-first',
    body: () => html`
      ${entry.isNew ? kindChoice() : nothing} ${resource ? resourceFields(resource) : personFields()}
    `,
    foot: () => html`
      <button type="button" class="btn" @click=${() => sheet.close('cancel')}>Cancel</button>
      ${saveButton('+ Add Another Employee', another)} ${saveButton('Save', save, 'btn-primary')}
    `,
    validate: () =>
      resource
        ? { 'pe-resource': resource.name.trim() ? '' : 'Please enter a resource name.' }
        : errorsOf(entry.form, entry.id, EMPLOYEES),
    isDirty: () => (resource ? resource.name !== '' : isUnsaved(entry)),
  })

  function saveButton(label: string, onSave: () => Promise<unknown>, className = ''): TemplateResult {
    const press = (event: Event) => whileBusy(event.currentTarget as HTMLElement, () => sheet.submit(onSave))
    return html`<button type="button" class="btn ${className}" @click=${press}>${label}</button>`
  }

  async function save(): Promise<boolean> {
    if (resource) {
      noteResource(resource)
      return true
    }
    const before = findEmployee(entry.id)
    const isMe = entry.id === myEmployee()?.id
    const [email, role] = [before?.email, before?.role]
    if (isMe && email !== entry.form.email.trim() && !(await mayLeave(entry.form.email))) return false
    showToast(await savePerson(entry), 'success')
    if (isMe && email !== entry.stored.email) doLogout()
    else if (isMe && role !== entry.stored.role) location.reload()
    return true
  }

  async function another(): Promise<boolean> {
    if (await save()) {
      entry = entryOf()
      resource = null
      sheet.setTitle('Add Employee')
      sheet.redraw()
      TovrenaEditSheet.clearFieldErrors(sheet.body)
      setTimeout(() => sheet.body.querySelector<HTMLElement>('#pe-first')?.focus())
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
      onPick: (kind) => {
        resource = kind === 'resource' ? { name: '', type: 'Van', notes: '' } : null
        sheet.redraw()
      },
    })
  }

  function text(key: TextKey, id: string, options: Omit<TovrenaEditSheet.FieldOptions, 'id'>): TemplateResult {
    return TovrenaEditSheet.field({
      ...options,
      id,
      value: entry.form[key],
      attrs: { autocomplete: 'off', ...options.attrs },
      onInput: (value) => {
        entry.form[key] = value
      },
    })
  }

  function personFields(): TemplateResult {
    const { form, isNew } = entry
    const known = findEmployee(entry.id)
    return html`
      <div class="es-grid2">
        ${text('firstName', 'pe-first', { label: 'First Name' })} ${text('lastName', 'pe-last', { label: 'Last Name' })}
      </div>
      <div class="es-grid2">
        ${text('phone', 'pe-phone', { label: 'Phone Number', optional: true, type: 'tel' })}
        ${text('email', 'pe-email', { label: 'Email', type: 'email' })}
      </div>
      <div class="fld">
        <span class="fld-label">Role</span>
        ${segmented({
          id: 'pe-role',
          label: 'Role',
          className: 'pp-roles',
          segments: ROLES,
          value: form.role,
          onPick: (role) => {
            form.role = role
            sheet.redraw()
          },
        })}
        <p class="fld-err" role="alert"></p>
      </div>
      ${payInputs({
        id: 'pe',
        rate: form.rate,
        commission: form.commission,
        disabled: !isNew && !payOf(entry.id),
        onRate: (cents) => {
          form.rate = cents
        },
        onCommission: (percent) => {
          form.commission = percent
        },
      })}
      ${TovrenaEditSheet.field({
        id: 'pe-password',
        label: 'Login Password',
        optional: true,
        type: 'password',
        value: entry.password,
        help: isNew
          ? 'Leave blank to email them an invite to create their own password.'
          : 'Sets or resets their real sign-in. Leave blank to keep current.',
        attrs: { placeholder: 'Min. 8 characters', autocomplete: 'new-password' },
        onInput: (value) => {
          entry.password = value.trim()
        },
      })}
      ${photoField(form)}
      ${text('notes', 'pe-notes', { label: 'Notes (internal)', tag: 'textarea', attrs: { rows: 3, maxlength: 2000 } })}
      ${
        known?.active && !isLastOwner(known.id, EMPLOYEES)
          ? html`<div class="es-danger-zone">
              <button type="button" class="btn btn-danger-text" @click=${() => deactivate(known)}>
                Deactivate employee
              </button>
            </div>`
          : nothing
      }
    `
  }

  function photoField(form: PersonForm): TemplateResult {
    const known = findEmployee(entry.id)
    const name = `${form.firstName} ${form.lastName}`.trim()
    const face = known ? employeeFace(known) : { name, letters: '?' }
    const pick = async (event: Event) => {
      const input = event.currentTarget as HTMLInputElement
      const [file] = input.files ?? []
      input.value = ''
      if (!file) return
      const target = entry
      try {
        target.picture = await smallerJpeg(file, { longest: PHOTO_PIXELS })
        target.form.photo = URL.createObjectURL(target.picture)
        sheet.redraw()
      } catch (error) {
        showToast(messageOf(error), 'error')
      }
    }
    const remove = () => {
      entry.picture = undefined
      form.photo = null
      sheet.redraw()
    }
    return html`<div class="fld">
      <span class="fld-label">Photo</span>
      <div class="pp-photo">
        ${avatar({ ...face, photo: form.photo, size: 'lg' })}
        <label class="btn">
          ${icon('camera')}${form.photo ? 'Change photo' : 'Choose photo'}
          <input type="file" class="sr-only" id="pe-photo" accept="image/*" @change=${pick} />
        </label>
        ${form.photo ? html`<button type="button" class="btn btn-text" @click=${remove}>Remove photo</button>` : nothing}
      </div>
    </div>`
  }

  async function deactivate(known: EmployeeRecord): Promise<void> {
    const name = employeeFullName(known)
    const sure = await TovrenaEditSheet.confirm({
      title: `Deactivate ${name}?`,
      message: 'You can activate them again any time.',
      confirmLabel: 'Deactivate',
      danger: true,
    })
    if (!sure) return
    try {
      await switchActive(known.id, false)
      sheet.close('deactivated')
      showToast(`${name} is deactivated.`, 'success')
      if (known.id === myEmployee()?.id) doLogout()
    } catch (error) {
      sheet.setError(`${name} was not deactivated. ${messageOf(error)}`)
    }
  }
}

const mayLeave = (email: string) =>
  TovrenaEditSheet.confirm({
    title: 'Change your own email?',
    message: `You will be signed out, and sign in as ${email.trim()} from then on.`,
    confirmLabel: 'Change email',
  })
