import { db } from '../../shared/business/backend.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import type { Phase } from '../../shared/rules/jobs/inspect.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import type { Photo } from '../../shared/ui/pictures/photo-grid.ts'
import { OwnList } from '../own-list.ts'
import { dropPhoto, keepPhoto, previewOf, sendPhotos, sendPhotosOf, stateOf } from '../photo-queue.ts'

/** The photos of jobs that have no inspection. This device alone knows which there are. */
interface JobPhoto {
  id: string
  jobId: string
  jobNumber: string
  phase: Phase
  /** When it was taken, in milliseconds. No two photos share one. */
  at: number
  /** Once it is stored. */
  url?: string
  /** The back end takes it no more: somebody else has the job. */
  isRefused?: boolean
}

const BUCKET = 'job-photos'
const KEPT_MS = 60 * 86_400_000

const taken = new OwnList<JobPhoto>('photos')

export function photosOf(jobId: string, phase: Phase): Photo[] {
  return taken.entries
    .filter((photo) => photo.jobId === jobId && photo.phase === phase)
    .sort((a, b) => a.at - b.at)
    .map(({ id, url }) => ({ id, url: previewOf(id, url), ...(url ? {} : { state: stateOf(id) }) }))
}

export async function addPhotos({ id: jobId, jobNumber }: JobRecord, phase: Phase, files: File[]): Promise<void> {
  const now = Date.now()
  taken.keepOnly(({ at, url }) => !url || at > now - KEPT_MS)
  const first = Math.max(now, ...taken.entries.map(({ at }) => at + 1))
  for (const [index, file] of files.entries()) {
    const id = newId()
    await keepPhoto(id, file)
    taken.add({ id, jobId, jobNumber, phase, at: first + index })
    changed()
  }
  await sendPhotos()
}

export function removePhoto(id: string): void {
  taken.keepOnly((photo) => photo.id !== id)
  changed()
  dropPhoto(id)
}

/** Businesses share the job numbers, and two phones may take a photo at the same moment: digits of its own tell it apart. */
const pathOf = ({ id, jobNumber, phase, at }: JobPhoto) =>
  `${jobNumber}/${phase}/${at}${Number.parseInt(id.slice(0, 8), 16)}.jpg`

sendPhotosOf({
  anyFormat: true,
  missing: () =>
    taken.entries.flatMap((photo) =>
      photo.url ? [] : { id: photo.id, at: photo.at, bucket: BUCKET, path: pathOf(photo) },
    ),
  stored: (id) => {
    const photo = taken.entries.find((entry) => entry.id === id)!
    const { publicUrl: url } = db.storage.from(BUCKET).getPublicUrl(pathOf(photo)).data
    taken.change({ ...photo, url, isRefused: false })
  },
  refused: (id) => {
    const photo = taken.entries.find((entry) => entry.id === id)
    if (photo) taken.change({ ...photo, isRefused: true })
  },
  lost: removePhoto,
})
