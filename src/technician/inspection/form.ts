import { html, nothing, type TemplateResult } from 'lit-html'
import { CHECKLIST, type ChecklistKey } from '../../shared/rules/jobs/inspect.ts'
import { labelled } from '../../shared/ui/fields/labelled.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { signatureField } from '../../shared/ui/fields/signature-field.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { photoGrid } from '../../shared/ui/pictures/photo-grid.ts'
import { openPhotoViewer } from '../../shared/ui/pictures/photo-viewer.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { photosSent } from '../photo-queue.ts'
import { damageCard } from './damage.ts'
import type { Form } from './form-state.ts'
import { forgetPhoto, retryPhoto, shownPhoto } from './uploads.ts'

/** The fields of an inspection. sheet.ts opens and stores it. */

export function inspectionForm(form: Form): TemplateResult {
  return html`${damageCard(form)} ${conditionCard(form)} ${photosCard(form)} ${customerCard(form)}`
}

const NOTE_LENGTH = 200
const NAME_LENGTH = 80

const conditionCard = (form: Form) =>
  card(
    { title: 'Condition', level: 3 },
    html`<div class="stack-3 insp-checks">${CHECKLIST.map((item) => check(form, item))}</div>`,
  )

function check({ record, change }: Form, { key, label }: { key: ChecklistKey; label: string }): TemplateResult {
  const answer = record.checklist[key]
  const set = (value: NonNullable<typeof answer>) => {
    record.checklist = { ...record.checklist, [key]: value }
    change()
  }
  return html`<div class="fld">
    <span aria-hidden="true">${label}</span>
    ${segmented({
      id: `insp-${key}`,
      label,
      segments: [
        { value: 'ok', label: 'OK' },
        { value: 'issue', label: 'Issue' },
      ],
      value: answer && (answer.ok ? 'ok' : 'issue'),
      onPick: (value) => set(value === 'ok' ? { ok: true } : { ok: false, note: '' }),
    })}
    <p class="fld-err" id="insp-${key}-err" role="alert"></p>
    ${
      answer?.ok === false
        ? labelled(
            { id: `insp-note-${key}`, label: `Note: ${label}`, hiddenLabel: true },
            html`<input
              id="insp-note-${key}"
              maxlength=${NOTE_LENGTH}
              placeholder="What did you see?"
              .value=${answer.note ?? ''}
              @input=${({ target }: Event) => set({ ok: false, note: (target as HTMLInputElement).value })}
            />`,
          )
        : nothing
    }
  </div>`
}

function photosCard({ record, change, save, addPhoto }: Form): TemplateResult {
  const photos = record.photos.map(shownPhoto)
  const progress = photosSent()
  return card(
    {
      title: 'Photos',
      level: 3,
      sub: record.phase === 'before' ? 'Photos of the vehicle as it arrived.' : 'Photos of the finished work.',
    },
    html`<div class="fld">${photoGrid({
      label: 'Photos of the vehicle',
      photos,
      inputId: 'insp-photos',
      useCamera: true,
      onOpen: (_, at) => openPhotoViewer(photos, at),
      onRetry: ({ id }) => retryPhoto(id),
      onRemove: ({ id }) => {
        record.photos = record.photos.filter((photo) => photo !== id)
        forgetPhoto(id)
        change()
        save()
      },
      onAdd: (files) => {
        record.photos = [...record.photos, ...files.map(addPhoto)]
        change()
      },
    })}${progress ? html`<p class="fld-help">${progress}</p>` : nothing}</div>`,
  )
}

function customerCard({ record, change }: Form): TemplateResult {
  const agreement = record.phase === 'before' ? 'agrees with the condition above' : 'receives the vehicle as agreed'
  return card(
    { title: 'Customer', label: 'Name and signature', level: 3 },
    html`${TovrenaEditSheet.switchRow({
      id: 'insp-absent',
      label: 'Customer not present',
      checked: !record.customer_present,
      onChange: (isAbsent) => {
        record.customer_present = !isAbsent
        change()
      },
    })}
    ${
      record.customer_present
        ? html`${TovrenaEditSheet.field({
            id: 'insp-name',
            label: 'Customer name',
            value: record.signed_name,
            attrs: { maxlength: NAME_LENGTH, autocomplete: 'off' },
            onInput: (name) => {
              record.signed_name = name
              change()
            },
          })}
          ${signatureField({
            id: 'insp-signature',
            label: `Signature — ${agreement}`,
            value: record.signature_png,
            onChange: (png) => {
              record.signature_png = png
              change()
            },
          })}`
        : nothing
    }`,
  )
}
