import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { JobIsGone } from '../../shared/business/jobs.ts'
import { changed } from '../../shared/business/store.ts'
import { BUCKET, photoLinks } from '../../shared/inspection/photo-links.ts'
import { dropFile, keepFile, keptFile } from '../../shared/platform/device-files.ts'
import { InTurn } from '../../shared/platform/in-turn.ts'
import { isRefusal, isTaken } from '../../shared/platform/refusals.ts'
import { within } from '../../shared/platform/within.ts'
import { isPlaceholder, type Phase, type PhotoEntry } from '../../shared/rules/jobs/inspect.ts'
import type { Photo } from '../../shared/ui/pictures/photo-grid.ts'
import { smallerJpeg } from '../../shared/ui/pictures/picture.ts'
import { OwnList } from '../own-list.ts'

/**
 * The photos of inspections on their way to the storage; a record names them by a placeholder until they are there. Each
 * is kept on the device over restarts of the app too: phones like to end it while the camera is open.
 */
interface Upload {
  /** The key of its placeholder, which begins with the time. */
  id: string
  jobId: string
  phase: Phase
  path: string
  isStored?: boolean
  /** The back end takes it no more: somebody else has the job, or finished the record. */
  isRefused?: boolean
}

const uploads = new OwnList<Upload>('inspection-photos')
const underWay = new Map<string, Upload>()
const turns = new InTurn<string>()
/** Where the photos of this page went: an open form may still name them by their placeholders. */
const paths = new Map<string, string>()
const previews = new Map<string, string>()

const randomPart = () => Math.random().toString(36).slice(2, 7).padEnd(5, '0')
const keyOf = (photo: PhotoEntry) => photo.slice(photo.indexOf(':') + 1)

/** Starts the upload, and answers with what stands for the photo meanwhile. */
export function addPhoto(jobId: string, phase: Phase, file: File): PhotoEntry {
  const now = Date.now()
  const id = now.toString(36) + randomPart()
  const upload = { id, jobId, phase, path: `${BUSINESS_ID}/${jobId}/${phase}/${now}-${randomPart()}.jpg` }
  underWay.set(id, upload)
  previews.set(id, URL.createObjectURL(file))
  void keepFile(id, file).then(() => {
    if (!underWay.has(id)) return dropFile(id)
    uploads.add(upload)
    return send(upload)
  })
  return `pending:${id}`
}

/** What a record's photo is by now: its path once it is stored, nothing when this device does not hold it. */
export function photoNow(photo: PhotoEntry | null): PhotoEntry | null {
  if (!photo || !isPlaceholder(photo)) return photo
  const key = keyOf(photo)
  if (paths.has(key)) return paths.get(key)!
  if (underWay.has(key)) return `pending:${key}`
  const upload = uploads.entries.find(({ id }) => id === key)
  if (upload?.isStored) return upload.path
  return upload ? `failed:${key}` : null
}

export function shownPhoto(photo: PhotoEntry): Photo {
  const now = photoNow(photo) ?? photo
  if (!isPlaceholder(now)) return { id: photo, url: photoLinks.get(now) }
  return { id: photo, url: previews.get(keyOf(now)), state: now.startsWith('failed') ? 'failed' : 'uploading' }
}

export function retryPhoto(photo: PhotoEntry): void {
  const upload = uploads.entries.find(({ id }) => id === keyOf(photo))
  if (upload && !underWay.has(upload.id)) void send(upload)
}

/** For a photo that left its record before it was stored. */
export function forgetPhoto(photo: PhotoEntry | null): void {
  if (photo && isPlaceholder(photo)) forget(keyOf(photo))
}

export function forgetUploads(jobId: string, phase: Phase): void {
  for (const { id } of uploadsOf(jobId, phase)) forget(id)
}

/** The placeholders of photos that are stored, though perhaps not in their record yet. */
export const storedPhotos = (jobId: string, phase: Phase): PhotoEntry[] =>
  uploadsOf(jobId, phase).flatMap(({ id, isStored }) => (isStored ? `pending:${id}` : []))

const uploadsOf = (jobId: string, phase: Phase) =>
  uploads.entries.filter((upload) => upload.jobId === jobId && upload.phase === phase)

function forget(id: string): void {
  underWay.delete(id)
  uploads.keepOnly((upload) => upload.id !== id)
  void dropFile(id)
}

function send(upload: Upload): Promise<void> {
  underWay.set(upload.id, upload)
  changed()
  return turns.run(upload.id, () => sendNow(upload))
}

async function sendNow(upload: Upload): Promise<void> {
  const { id, path } = upload
  try {
    const file = await keptFile(id)
    if (!file) return forget(id)
    if (!previews.has(id)) previews.set(id, URL.createObjectURL(file))
    await store(path, await smallerJpeg(file, { quality: 0.8 }))
    if (underWay.get(id) !== upload) return
    paths.set(id, path)
    photoLinks.keep(path, previews.get(id)!)
    uploads.add({ ...upload, isStored: true, isRefused: false })
    void dropFile(id)
    void turns.run(id, () => tellStored(upload))
  } catch (error) {
    console.error('[inspection] upload failed:', error)
    if (isRefusal(error)) refuse(upload)
  } finally {
    if (underWay.get(id) === upload) underWay.delete(id)
    changed()
  }
}

const LIMIT_MS = 180_000

async function store(path: string, jpeg: Blob): Promise<void> {
  const options = { contentType: 'image/jpeg' }
  const answer = await within(LIMIT_MS, () => db.storage.from(BUCKET).upload(path, jpeg, options))
  const error = answer ? answer.error : new Error('no answer')
  if (!error || isTaken(error)) return
  if (!isRefusal(error)) tryAgain()
  throw error
}

const PAUSE_MS = 30_000
const KEPT_MS = 30 * 86_400_000
let again: ReturnType<typeof setTimeout> | undefined

function tryAgain(): void {
  clearTimeout(again)
  again = setTimeout(sendUploads, PAUSE_MS)
}

/** Sends what is not stored yet, and finishes the records of what is. Settles once all of it was tried. */
export async function sendUploads(): Promise<void> {
  const oldest = (Date.now() - KEPT_MS).toString(36)
  for (const upload of uploads.entries) {
    if (upload.id < oldest) forget(upload.id)
    else if (upload.isStored) void turns.run(upload.id, () => tellStored(upload))
    else if (!underWay.has(upload.id)) void send(upload)
  }
  await turns.allDone()
}

/** It stays, because the job may come back to this person. */
function refuse(upload: Upload): void {
  if (uploads.entries.some(({ id }) => id === upload.id)) uploads.add({ ...upload, isRefused: true })
}

let finishRecord: (upload: Upload) => Promise<void>

async function tellStored(upload: Upload): Promise<void> {
  try {
    await finishRecord(upload)
  } catch (error) {
    console.warn('[inspection] photo stored, record not saved:', error)
    if (isRefusal(error) || error instanceof JobIsGone) refuse({ ...upload, isStored: true })
    else tryAgain()
  }
}

/** Calls `finish` for each photo that is stored and not in its record yet, now and whenever there is a signal. */
export function finishUploads(finish: typeof finishRecord): void {
  finishRecord = finish
  window.addEventListener('online', sendUploads)
  void sendUploads()
}
