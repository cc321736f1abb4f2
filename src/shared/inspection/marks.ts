/*
 * Draws the list of damage marks that belongs beside a vehicle drawing. markList handles the empty
 * case and hands each mark with its position to entry, which puts together number, photo, type,
 * note and edit button. The caller decides through the options how a photo is found and what a tap
 * does.
 */
import './marks.css'
import { html, nothing, svg, type TemplateResult } from 'lit-html'
import { type DamageMark, MARK_TYPES, markColor, type PhotoEntry } from '../rules/jobs/inspect.ts'
import { type Photo, photoTile } from '../ui/pictures/photo-grid.ts'

/**
 * Without onEdit the list is for reading only, as no edit button is drawn.
 */
interface MarkListOptions {
  marks: readonly DamageMark[]
  /** How to show a mark's photo, if at all. */
  photoOf: (photo: PhotoEntry) => Photo | null
  onOpen: (photo: Photo) => void
  onRetry?: (photo: Photo) => void
  onEdit?: (mark: DamageMark) => void
}

/** The marks of a drawing with their photos and notes, by their numbers. */
export function markList(options: MarkListOptions): TemplateResult {
  // Numbers come from the position in this array, so the drawing needs the same marks in the same
  // order for them to match.
  const { marks } = options
  if (!marks.length) return html`<p class="insp-quiet">No damage marked.</p>`
  return html`<ol class="plain-list insp-marks" role="list">
    ${marks.map((mark, at) => entry(mark, at, options))}
  </ol>`
}

function entry(mark: DamageMark, at: number, { photoOf, onOpen, onRetry, onEdit }: MarkListOptions): TemplateResult {
  const { type, note, photo } = mark
  // Positions count from 0 and names from 1: the mark at 0 is "Damage 1", as on the drawing. This
  // name also replaces any that photoOf gave its photo.
  const name = `Damage ${at + 1}`
  // Empty when the mark has no photo or photoOf finds none to show; the entry then has no
  // thumbnail.
  const shown = photo && photoOf(photo)
  // A type that MARK_TYPES doesn't know is shown by its stored key and not left blank.
  const label = MARK_TYPES.find(({ key }) => key === type)?.label ?? type
  return html`<li role="group" aria-label=${name}>
    ${number(at + 1, markColor(type))}
    ${shown ? html`<span class="insp-thumb">${photoTile({ ...shown, name }, at, { onOpen, onRetry })}</span>` : nothing}
    <div>
      <p class="insp-type">${label}</p>
      <p class="insp-note">${note || 'No note'}</p>
    </div>
    ${
      onEdit
        ? html`<button type="button" class="btn btn-text" id="insp-mark-${mark.id}" aria-label="Edit damage ${at + 1}" @click=${() => onEdit(mark)}>
          Edit
        </button>`
        : nothing
    }
  </li>`
}

/** Looks like the mark on the drawing. */
const number = (
  value: number,
  colour: string,
) => html`<svg class="insp-number vd-mark" viewBox="-18 -18 36 36" aria-hidden="true">
  ${svg`<circle r="16" fill=${colour} /><text y="5.5">${value}</text>`}
</svg>`
