/*
 * Draws the form for adding or editing one person on top of an entry that collects what is typed.
 * Details, email, pay with notes, password and picture go to separate parts of that entry, and
 * nothing is sent from here; storing them is the work of the save. Picking a role or changing the
 * photo also asks for a redraw, because the marked segment, the face and the photo buttons are
 * drawn from those values.
 */
import { html, type TemplateResult } from 'lit-html'
import { employeeFace } from '../../../shared/business/job-view.ts'
import { findEmployee } from '../../../shared/business/store.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { avatar } from '../../../shared/ui/lists/avatar.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { smallerJpeg } from '../../../shared/ui/pictures/picture.ts'
import { type FieldOptions, field, typedInto } from '../../../shared/ui/sheet/edit-sheet.ts'
import type { Entry } from './entry.ts'
import { payInputs } from './pay-fields.ts'
import { awaitsInvitation } from './writes.ts'

const ROLES = [
  { value: 'Owner', label: 'Owner', sub: 'Full access, all features' },
  { value: 'Manager', label: 'Manager', sub: 'Day to day operations, no delete' },
  { value: 'Technician', label: 'Technician', sub: 'Own jobs only, mobile app access' },
  { value: 'Contractor', label: 'Contractor', sub: 'Limited access, own jobs only' },
]

export function personFields(entry: Entry, redraw: () => void): TemplateResult {
  const [details, address, pay] = [entry.details.form, entry.address.form, entry.pay.form]
  const detail = typedInto(details, 'pe')
  // Later spreads win: an id in the options replaces the one that came with the typed field, as
  // with 'pe-first', and attrs given by a caller can override the autocomplete default.
  const text = (typed: ReturnType<typeof detail>, options: Omit<FieldOptions, 'id'> & { id?: string }) =>
    field({ ...typed, ...options, attrs: { autocomplete: 'off', ...options.attrs } })
  return html`
    <div class="es-grid2">
      ${text(detail('firstName'), { id: 'pe-first', label: 'First Name' })} ${text(detail('lastName'), { id: 'pe-last', label: 'Last Name' })}
    </div>
    <div class="es-grid2 pp-contact">
      ${text(detail('phone'), { label: 'Phone Number', optional: true, type: 'tel' })}
      ${text(typedInto(address, 'pe')('email'), { label: 'Email', type: 'email' })}
    </div>
    <div class="fld">
      <span class="fld-label">Role</span>
      ${segmented({
        id: 'pe-role',
        label: 'Role',
        className: 'pp-roles',
        segments: ROLES,
        value: details.role,
        onPick: (role) => {
          details.role = role
          redraw()
        },
      })}
      <p class="fld-err" role="alert"></p>
    </div>
    ${payInputs({
      id: 'pe',
      rate: pay.rate,
      commission: pay.commission,
      disabled: !pay.isKnown,
      onRate: (cents) => {
        pay.rate = cents
      },
      onCommission: (percent) => {
        pay.commission = percent
      },
    })}
    ${passwordField(entry)} ${photoField(entry, redraw)}
    ${text(typedInto(pay, 'pe')('notes'), { label: 'Notes (internal)', tag: 'textarea', attrs: { rows: 3, maxlength: 2000, disabled: !pay.isKnown } })}
  `
}

/**
 * The help text follows what the save does. A blank password sets none, and an invitation that is
 * still waiting is mailed instead; somebody who waits for none simply keeps the current sign-in.
 */
function passwordField(entry: Entry): TemplateResult {
  const known = findEmployee(entry.id)
  return field({
    id: 'pe-password',
    label: 'Login Password',
    optional: true,
    type: 'password',
    value: entry.password,
    help:
      entry.isNew || (known && awaitsInvitation(known))
        ? 'Leave blank to email them an invite to create their own password.'
        : 'Sets/resets their real sign-in — leave blank to keep current.',
    attrs: { placeholder: 'Min. 8 characters', autocomplete: 'new-password' },
    onInput: (value) => {
      // Trimming makes a password of nothing but spaces count as blank, so the save does not try
      // to set it.
      entry.password = value.trim()
    },
  })
}

const PHOTO_PIXELS = 512

function photoField(entry: Entry, redraw: () => void): TemplateResult {
  const { id } = entry
  const { form } = entry.details
  const known = findEmployee(id)
  // Somebody who is being added is not in the store yet and gets a question mark. The photo of the
  // form is laid over this face below, so a fresh pick shows before it is saved.
  const face = known ? employeeFace(known) : { name: '', letters: '?' }
  const pick = async (event: Event) => {
    // Must be read before the first await, because the browser clears currentTarget once the event
    // has been dispatched.
    const input = event.currentTarget as HTMLInputElement
    const [file] = input.files ?? []
    // Without this reset, picking the same file a second time would fire no change event. The file
    // was taken out of the list before, so it survives.
    input.value = ''
    if (!file) return
    try {
      const content = await smallerJpeg(file, { longest: PHOTO_PIXELS })
      // Entry and preview change only after the picture was made smaller; when that fails, the
      // earlier photo stays. Each pick gets a new name, so a replacement is not stored under the
      // name of the one before.
      entry.picture = { name: `people/${newId()}.jpg`, content }
      // A local preview address, good only in this page. The save puts what storePicture() answers
      // in its place before the columns are written.
      form.photo = URL.createObjectURL(content)
      redraw()
    } catch (error) {
      showToast(messageOf(error), 'error')
    }
  }
  const remove = () => {
    // Drops a picture that was picked but not uploaded, too; otherwise the save would store it and
    // set the photo again.
    entry.picture = undefined
    form.photo = null
    redraw()
  }
  return html`<div class="fld">
    <span class="fld-label">Photo</span>
    <div class="beside">
      ${avatar({ ...face, photo: form.photo, size: 'lg' })}
      <label class="btn">
        ${icon('camera')}${form.photo ? 'Change photo' : 'Choose photo'}
        <input type="file" class="sr-only" id="pe-photo" accept="image/*" @change=${pick} />
      </label>
      ${form.photo ? html`<button type="button" class="btn btn-text" @click=${remove}>Remove photo</button>` : ''}
    </div>
  </div>`
}
