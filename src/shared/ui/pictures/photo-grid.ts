import './photo-grid.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { removes } from '../lists/removes.ts'
import { icon } from '../page/icons.ts'

export interface Photo {
  id: string
  /** Missing while its address is still asked for. */
  url?: string | null
  /** Left out once the photo is stored. */
  state?: 'uploading' | 'failed'
  /** What the photo shows, where that is known. */
  name?: string
}

export interface PhotoGridOptions<P extends Photo> {
  label: string
  photos: readonly P[]
  onOpen?: (photo: P, at: number) => void
  /** A tap on a photo that failed. */
  onRetry?: (photo: P) => void
  onRemove?: (photo: P) => void
  /** Its presence makes the tile that adds photos. */
  onAdd?: (files: File[]) => void
  addLabel?: string
  /** The id of the file input. */
  inputId?: string
  /** Phones open the rear camera at once instead of asking where the photo comes from. */
  useCamera?: boolean
}

export const photoName = ({ name }: Photo, at: number) => name || `Photo ${at + 1}`

/** Photos as tiles, with how far their upload got. */
export function photoGrid<P extends Photo>(options: PhotoGridOptions<P>): TemplateResult {
  const { label, photos, onAdd } = options
  return html`<ul class="plain-list photos" role="list" aria-label=${label}>
    ${repeat(
      photos,
      ({ id }) => id,
      (photo, at) => html`<li>${photoTile(photo, at, options)}${removeButton(photo, at, options)}</li>`,
    )}
    ${onAdd ? html`<li>${addTile(options, onAdd)}</li>` : nothing}
  </ul>`
}

const STATES = { uploading: 'Uploading…', failed: 'Failed — tap to retry' }

/** One photo, which fills the positioned element around it. */
export function photoTile<P extends Photo>(
  photo: P,
  at: number,
  { onOpen, onRetry }: Pick<PhotoGridOptions<P>, 'onOpen' | 'onRetry'>,
): TemplateResult {
  const { url, state } = photo
  const press = () => (state === 'failed' ? onRetry?.(photo) : onOpen?.(photo, at))
  const name = [photoName(photo, at), state && STATES[state]].filter(Boolean).join(', ')
  return html`<button
    type="button"
    class="photos-tile ${state ? `photos-${state}` : ''}"
    aria-label=${name}
    @click=${press}
  >
    ${url ? html`<img src=${url} alt="" loading="lazy" decoding="async" />` : icon('image')}
    ${state ? html`<span class="photos-state">${STATES[state]}</span>` : nothing}
  </button>`
}

function removeButton<P extends Photo>(photo: P, at: number, { onRemove }: PhotoGridOptions<P>) {
  if (!onRemove) return nothing
  return html`<button
    type="button"
    class="photos-remove"
    aria-label="Remove ${photoName(photo, at)}"
    @click=${removes(photoName(photo, at), () => onRemove(photo))}
  >
    ${icon('x')}
  </button>`
}

function addTile<P extends Photo>(options: PhotoGridOptions<P>, onAdd: (files: File[]) => void): TemplateResult {
  const { addLabel = 'Add photo', inputId, useCamera } = options
  const take = (event: Event) => {
    const input = event.currentTarget as HTMLInputElement
    const files = [...(input.files ?? [])]
    // So that the same file can be chosen again.
    input.value = ''
    if (files.length) onAdd(files)
  }
  return html`<label class="photos-tile photos-add">
    ${icon('camera')}${addLabel}
    <input
      type="file"
      class="sr-only"
      id=${inputId ?? nothing}
      accept="image/*"
      capture=${useCamera ? 'environment' : nothing}
      multiple
      @change=${take}
    />
  </label>`
}
