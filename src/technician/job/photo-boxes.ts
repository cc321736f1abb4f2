/*
 * Draws a box of before photos and one of after photos, where they can be added, viewed, sent
 * again and deleted. The pictures come from photos.ts, and their sending is left to the photo
 * queue.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import type { Phase } from '../../shared/rules/jobs/inspect.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { photoGrid } from '../../shared/ui/pictures/photo-grid.ts'
import { openPhotoViewer } from '../../shared/ui/pictures/photo-viewer.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { photosSent, retryPhoto } from '../photo-queue.ts'
import { addPhotos, photosOf, removePhoto } from './photos.ts'
import { needsPhotos } from './run.ts'

const BOXES = {
  before: { title: 'Before Photos', note: 'Minimum 1 before photo required before completing job.' },
  after: { title: 'After Photos', note: 'Minimum 1 after photo required to complete job.' },
}

/** For jobs that were started without an inspection, and for those that have such photos already. */
export function photoBoxes(job: JobRecord): TemplateResult | typeof nothing {
  // Photos in either phase bring up both boxes, even if the job does not need them.
  const hasPhotos = photosOf(job.id, 'before').length + photosOf(job.id, 'after').length > 0
  if (!hasPhotos && !needsPhotos(job)) return nothing
  return html`<div class="stack-4 phone-width" id="dj-legacy-photos">${box(job, 'before')} ${box(job, 'after')}</div>`
}

function box(job: JobRecord, phase: Phase): TemplateResult {
  const { title, note } = BOXES[phase]
  const photos = photosOf(job.id, phase)
  // Only photos without a stored address carry a state, so the progress shows just in a box that
  // still has something unsent. It goes before the note, which needs an empty box.
  const progress = photos.some(({ state }) => state) && photosSent()
  return card(
    { id: `dj-photos-${phase}`, title, sub: progress || (needsPhotos(job) && !photos.length ? note : undefined) },
    photoGrid({
      label: title,
      photos,
      // The viewer gets the same array that the grid drew, so the position fits.
      onOpen: (_, at) => openPhotoViewer(photos, at),
      onRetry: ({ id }) => retryPhoto(id),
      onRemove: ({ id }) => void askToRemove(id),
      onAdd: (files) => void addPhotos(job, phase, files),
      addLabel: 'Add Photo',
      inputId: `photo-input-${phase}`,
      useCamera: true,
    }),
  )
}

/**
 * Without a yes nothing happens; after it, removePhoto takes the photo off the list and out of the
 * queue.
 */
async function askToRemove(id: string): Promise<void> {
  const sure = await TovrenaEditSheet.confirm({ title: 'Delete this photo?', confirmLabel: 'Delete', danger: true })
  if (sure) removePhoto(id)
}
