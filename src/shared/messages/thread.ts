import './thread.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { icon } from '../ui/page/icons.ts'
import { type Photo, photoName } from '../ui/pictures/photo-grid.ts'

export interface ThreadMessage {
  id: string
  /** Written on this side. */
  isOwn: boolean
  /** The writer's picture or initials. */
  lead: TemplateResult
  name: string
  time: string
  text: unknown
  /** Why nobody has read it. */
  problem?: string
  /** A photo whose address is null is gone. */
  photos?: readonly Photo[]
}

export interface ThreadOptions {
  label: string
  /** The oldest first. */
  messages: readonly ThreadMessage[]
  /** Stands above the oldest one. */
  before?: unknown
  /** Called while somebody scrolls near the oldest one. */
  onNearStart?: () => void
  onOpenPhoto?: (photos: readonly Photo[], at: number) => void
  /** A photo did not load. */
  onMissingPhoto?: (photo: Photo) => void
}

/** Screens that lie above what is shown when older messages are asked for. */
const NEAR = 2

/**
 * What people wrote to each other. It opens at its end and stays there when something is added. Messages out of sight
 * cost nothing, so that it can be long.
 */
export function thread({ label, messages, before, onNearStart, ...options }: ThreadOptions): TemplateResult {
  const follow = ({ currentTarget }: Event) => {
    if (!onNearStart) return
    // Counted from the end, downwards into the past.
    const { scrollTop, scrollHeight, clientHeight } = currentTarget as Element
    if (scrollHeight + scrollTop - clientHeight < NEAR * clientHeight) onNearStart()
  }
  return html`<div class="th" tabindex="0" role="region" aria-label=${label} @scroll=${follow}>
    <div>
      ${before ?? nothing}
      <ol class="th-list" role="list">
        ${repeat(
          messages,
          ({ id }) => id,
          (message) => entry(message, options),
        )}
      </ol>
    </div>
  </div>`
}

type PhotoOptions = Pick<ThreadOptions, 'onOpenPhoto' | 'onMissingPhoto'>

function entry(message: ThreadMessage, options: PhotoOptions): TemplateResult {
  const { isOwn, lead, name, time, text, problem, photos } = message
  return html`<li class="th-message ${isOwn ? 'th-own' : ''} ${problem ? 'th-problem' : ''}">
    ${lead}
    <div>
      <p class="th-about">
        <strong>${name}</strong> <time>${time}</time>${problem ? html` <span class="th-why">${problem}</span>` : nothing}
      </p>
      ${text ? html`<p class="th-text" dir="auto">${text}</p>` : nothing}
      ${photos?.map((photo, at) => picture(photo, at, photos, options))}
    </div>
  </li>`
}

function picture(photo: Photo, at: number, all: readonly Photo[], options: PhotoOptions): TemplateResult {
  if (photo.url === null) return html`<p class="line muted small th-gone">${icon('image')}Photo unavailable</p>`
  const { url } = photo
  return html`<button
    type="button"
    class="th-photo"
    aria-label="Open ${photoName(photo, at)}"
    ?disabled=${!url}
    @click=${() => options.onOpenPhoto?.(all, at)}
  >
    ${url ? html`<img src=${url} alt="" loading="lazy" decoding="async" @error=${() => options.onMissingPhoto?.(photo)} />` : icon('image')}
  </button>`
}
