import { BUSINESS_ID } from '../../shared/business/backend.ts'
import { JobIsGone } from '../../shared/business/jobs.ts'
import { BUCKET, photoLinks } from '../../shared/inspection/photo-links.ts'
import { InTurn } from '../../shared/platform/in-turn.ts'
import { isRefusal } from '../../shared/platform/refusals.ts'
import { isPlaceholder, type Phase, type PhotoEntry } from '../../shared/rules/jobs/inspect.ts'
import type { Photo } from '../../shared/ui/pictures/photo-grid.ts'
import { OwnList } from '../own-list.ts'
import * as queue from '../photo-queue.ts'

/** The photos of inspections on their way to the storage; a record names them by a placeholder until they are there. */
interface Upload {
  /** The key of its placeholder, which begins with the time. */
  id: string
  jobId: string
  phase: Phase
  path: string
  isStored?: boolean
  /** The back end takes it no more: somebody else has the job. */
  isRefused?: boolean
}

const uploads = new OwnList<Upload>('inspection-photos')
/** Chosen a moment ago, and not on the device yet. */
const chosen = new Set<string>()
const turns = new InTurn<string>()
/** Where the photos of this page went: an open form may still name them by their placeholders. */
const paths = new Map<string, string>()
/** Where those that were chosen here will go. */
const made = new Map<string, string>()

const RANDOM = 5
const randomPart = () =>
  Math.random()
    .toString(36)
    .slice(2, 2 + RANDOM)
    .padEnd(RANDOM, '0')
const keyOf = (photo: PhotoEntry) => photo.slice(photo.indexOf(':') + 1)
const timeOf = ({ id }: Upload) => Number.parseInt(id.slice(0, -RANDOM), 36)

/** Starts the upload, and answers with what stands for the photo meanwhile. */
export function addPhoto(jobId: string, phase: Phase, file: File): PhotoEntry {
  const now = Date.now()
  const id = now.toString(36) + randomPart()
  const path = `${BUSINESS_ID}/${jobId}/${phase}/${now}-${randomPart()}.jpg`
  chosen.add(id)
  void queue.keepPhoto(id, file).then(() => {
    if (!chosen.delete(id)) return queue.dropPhoto(id)
    uploads.add({ id, jobId, phase, path })
    made.set(id, path)
    return queue.sendPhotos()
  })
  return `pending:${id}`
}

/** What a record's photo is by now: its path once it is stored, nothing when this device does not hold it. */
export function photoNow(photo: PhotoEntry | null): PhotoEntry | null {
  if (!photo || !isPlaceholder(photo)) return photo
  const key = keyOf(photo)
  if (paths.has(key)) return paths.get(key)!
  if (chosen.has(key)) return `pending:${key}`
  const upload = uploads.entries.find(({ id }) => id === key)
  if (upload?.isStored) return upload.path
  // Another tab may have sent it, and finished its record.
  return upload ? `${queue.stateOf(key) === 'failed' ? 'failed' : 'pending'}:${key}` : (made.get(key) ?? null)
}

export function shownPhoto(photo: PhotoEntry): Photo {
  const now = photoNow(photo) ?? photo
  if (!isPlaceholder(now)) return { id: photo, url: photoLinks.get(now) }
  const key = keyOf(now)
  return { id: photo, url: queue.previewOf(key), state: queue.stateOf(key) }
}

export const retryPhoto = (photo: PhotoEntry): void => queue.retryPhoto(keyOf(photo))

/** For a photo that left its record, perhaps before that was saved with it. */
export function forgetPhoto(photo: PhotoEntry | null): void {
  if (!photo) return
  const upload = uploads.entries.find(({ path }) => path === photo)
  if (upload || isPlaceholder(photo)) forget(upload?.id ?? keyOf(photo))
}

const uploadsFor = (jobId: string, phase: Phase) =>
  uploads.entries.filter((upload) => upload.jobId === jobId && upload.phase === phase)
const placeholderOf = ({ id }: Upload): PhotoEntry => `pending:${id}`

/** The placeholders of all photos that this device still has to bring into their record. */
export const heldPhotos = (jobId: string, phase: Phase): PhotoEntry[] => uploadsFor(jobId, phase).map(placeholderOf)

/** Those of photos that are stored, though perhaps not in their record yet. */
export const storedPhotos = (jobId: string, phase: Phase): PhotoEntry[] =>
  uploadsFor(jobId, phase)
    .filter(({ isStored }) => isStored)
    .map(placeholderOf)

function forget(id: string): void {
  chosen.delete(id)
  made.delete(id)
  uploads.keepOnly((upload) => upload.id !== id)
  queue.dropPhoto(id)
}

const KEPT_MS = 30 * 86_400_000

/** Sends what is not stored yet, and finishes the records of what is. Settles once all of it was tried. */
export async function sendUploads(): Promise<void> {
  for (const upload of uploads.entries) {
    if (timeOf(upload) < Date.now() - KEPT_MS) forget(upload.id)
    else if (upload.isStored) tellStored(upload)
  }
  await queue.sendPhotos()
  await turns.allDone()
}

const PAUSE_MS = 30_000
let again: ReturnType<typeof setTimeout> | undefined

function tryAgain(): void {
  clearTimeout(again)
  again = setTimeout(sendUploads, PAUSE_MS)
}

let finishRecord: (upload: Upload) => Promise<void>

function tellStored(upload: Upload): void {
  void turns.run(upload.id, async () => {
    try {
      await finishRecord(upload)
    } catch (error) {
      console.warn('[inspection] photo stored, record not saved:', error)
      if (isRefusal(error) || error instanceof JobIsGone) refuse(upload.id)
      else tryAgain()
    }
  })
}

/** It stays, because the job may come back to this person. */
function refuse(id: string): void {
  const upload = uploads.entries.find((entry) => entry.id === id)
  if (upload) uploads.change({ ...upload, isRefused: true })
}

/** Calls `finish` for each photo that is stored and not in its record yet, now and whenever there is a signal. */
export function finishUploads(finish: typeof finishRecord): void {
  finishRecord = finish
  queue.sendPhotosOf({
    missing: () =>
      uploads.entries.flatMap((upload) =>
        upload.isStored ? [] : { id: upload.id, at: timeOf(upload), bucket: BUCKET, path: upload.path },
      ),
    stored: (id) => {
      const upload = uploads.entries.find((entry) => entry.id === id)!
      const stored = { ...upload, isStored: true, isRefused: false }
      paths.set(id, upload.path)
      photoLinks.keep(upload.path, queue.previewOf(id)!)
      uploads.change(stored)
      tellStored(stored)
    },
    refused: refuse,
    lost: forget,
  })
  window.addEventListener('online', sendUploads)
  void sendUploads()
}
