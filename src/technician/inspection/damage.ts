import { html, nothing, type TemplateResult } from 'lit-html'
import { markList } from '../../shared/inspection/marks.ts'
import * as TovrenaVehicle from '../../shared/inspection/vehicle-drawing.ts'
import { type DamageMark, MARK_TYPES } from '../../shared/rules/jobs/inspect.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { focusNext } from '../../shared/ui/layers/focus.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { photoTile } from '../../shared/ui/pictures/photo-grid.ts'
import { openPhotoViewer } from '../../shared/ui/pictures/photo-viewer.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import type { Form } from './form-state.ts'
import { forgetPhoto, retryPhoto, shownPhoto } from './uploads.ts'

const HELP = {
  before: 'Tap where the car already has damage. Add a photo and a short note for each.',
  after: 'Marks from the before inspection are shown faded. Tap to add anything new.',
}
const NOTE_LENGTH = 200

const tile = {
  onOpen: (photo: ReturnType<typeof shownPhoto>) => openPhotoViewer([photo]),
  onRetry: ({ id }: { id: string }) => retryPhoto(id),
}

/** Marks on the drawing of the car. One at a time is edited, as a copy that counts once it is saved. */
export function damageCard(form: Form): TemplateResult {
  const { record, prevMarks, edited } = form
  const isNew = edited && !isKnown(form, edited)
  return card(
    { title: 'Damage', level: 3, sub: HELP[record.phase] },
    html`<div class="insp-drawing" @click=${(event: MouseEvent) => press(form, event)}>
        ${TovrenaVehicle.svg({
          marks: isNew ? [...record.marks, edited] : record.marks,
          prevMarks,
          selectedId: edited?.id,
        })}
      </div>
      ${edited ? editor(form, edited) : html`<button type="button" class="btn" id=${ADD} @click=${() => add(form)}>${icon('plus')}Add damage</button>`}
      ${
        isNew && !record.marks.length
          ? nothing
          : html`<div class="fld">
              ${markList({ marks: record.marks, photoOf: shownPhoto, ...tile, onEdit: (mark) => edit(form, mark) })}
            </div>`
      }`,
  )
}

const ADD = 'insp-add-mark'

const isKnown = ({ record }: Form, { id }: DamageMark) => record.marks.some((mark) => mark.id === id)
const round = (share: number) => Math.round(share * 1e4) / 1e4

function press(form: Form, event: MouseEvent): void {
  const id = (event.target as Element).closest<SVGElement>('[data-mark]')?.dataset.mark
  const hit = form.record.marks.find((mark) => mark.id === id)
  if (hit) return edit(form, hit)
  if (id) return
  edit(form, newMark(TovrenaVehicle.point(event, (event.currentTarget as Element).firstElementChild!)))
}

const newMark = ({ x, y }: Pick<DamageMark, 'x' | 'y'>): DamageMark => ({
  id: `m${Date.now().toString(36)}`,
  x: round(x),
  y: round(y),
  type: 'scratch',
  note: '',
  photo: null,
})

/** For those who can't point at the drawing: they choose the place in the editor. */
function add(form: Form): void {
  const [first] = TovrenaVehicle.PLACES
  edit(form, newMark(placeFor(form, first!.name)))
  focusNext(`#${PLACE}`)
}

const PLACE = 'insp-mark-place'
/** Marks of one part stand beside each other, as a share of the drawing's width. */
const BESIDE = 0.06

function placeFor({ record, edited }: Form, name: string): Pick<DamageMark, 'x' | 'y'> {
  const { x, y } = TovrenaVehicle.PLACES.find((place) => place.name === name)!
  const isTaken = (at: number) =>
    record.marks.some((mark) => mark.id !== edited?.id && Math.hypot(mark.x - at, mark.y - y) < BESIDE / 2)
  const free = [0, 1, -1].map((step) => x + step * BESIDE).find((at) => !isTaken(at))
  return { x: round(free ?? x), y: round(y) }
}

function edit(form: Form, mark: DamageMark): void {
  stopEditing(form)
  form.edited = { ...mark }
  form.change()
  showEditor()
}

export const showEditor = () => document.querySelector('.insp-editor')?.scrollIntoView({ block: 'nearest' })

/** What was not saved of the mark is dropped, a photo on its way included. */
export function stopEditing(form: Form): void {
  const { edited, record } = form
  form.edited = null
  if (edited && !record.marks.some(({ photo }) => photo === edited.photo)) forgetPhoto(edited.photo)
}

function editor(form: Form, mark: DamageMark): TemplateResult {
  const { record, change, save, addPhoto } = form
  const take = (event: Event) => {
    const input = event.currentTarget as HTMLInputElement
    const [file] = input.files ?? []
    // So that the same file can be chosen again.
    input.value = ''
    if (!file) return
    if (!record.marks.some(({ photo }) => photo === mark.photo)) forgetPhoto(mark.photo)
    mark.photo = addPhoto(file)
    change()
    showEditor()
  }
  const keep = () => {
    const saved = { ...mark, note: mark.note.trim() }
    record.marks = isKnown(form, mark)
      ? record.marks.map((other) => (other.id === mark.id ? saved : other))
      : [...record.marks, saved]
    form.edited = null
    change()
    save()
    focusNext(`#${ADD}`)
  }
  const remove = () => {
    record.marks = record.marks.filter(({ id }) => id !== mark.id)
    stopEditing(form)
    change()
    save()
    focusNext(`#${ADD}`)
  }
  return html`<div class="insp-editor" role="group" aria-label="Damage">
    ${TovrenaEditSheet.field({
      id: PLACE,
      label: 'Place',
      value: TovrenaVehicle.placeOf(mark),
      options: TovrenaVehicle.PLACES.map(({ name }) => name),
      onInput: (name) => {
        Object.assign(mark, placeFor(form, name))
        change()
      },
    })}
    ${segmented({
      label: 'Type of damage',
      className: 'insp-types',
      segments: MARK_TYPES.map(({ key, label }) => ({ value: key as string, label })),
      value: mark.type,
      onPick: (type) => {
        mark.type = type
        change()
      },
    })}
    <div class="beside insp-photo">
      ${mark.photo ? html`<span class="insp-thumb">${photoTile({ ...shownPhoto(mark.photo), name: 'Photo' }, 0, tile)}</span>` : nothing}
      <label class="btn">
        ${icon('camera')}${mark.photo ? 'Retake photo' : 'Take photo'}
        <input type="file" class="sr-only" id="insp-mark-photo" accept="image/*" capture="environment" @change=${take} />
      </label>
    </div>
    ${TovrenaEditSheet.field({
      id: 'insp-mark-note',
      label: 'Note',
      value: mark.note,
      attrs: { maxlength: NOTE_LENGTH, placeholder: 'Where / how big' },
      onInput: (note) => {
        mark.note = note
      },
    })}
    <div class="buttons insp-editor-foot">
      <button type="button" class="btn ${isKnown(form, mark) ? 'btn-danger-text' : ''}" @click=${remove}>
        ${isKnown(form, mark) ? 'Remove mark' : 'Cancel'}
      </button>
      <button type="button" class="btn" @click=${keep}>Save mark</button>
    </div>
  </div>`
}
