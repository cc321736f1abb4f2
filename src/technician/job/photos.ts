import { db } from '../../shared/business/backend.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { dropFile, keepFile, keptFile } from '../../shared/platform/device-files.ts'
import { oneAtATime } from '../../shared/platform/one-at-a-time.ts'
import { isRefusal, isTaken } from '../../shared/platform/refusals.ts'
import { within } from '../../shared/platform/within.ts'
import type { Phase } from '../../shared/rules/jobs/inspect.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import type { Photo } from '../../shared/ui/pictures/photo-grid.ts'
import { smallerJpeg } from '../../shared/ui/pictures/picture.ts'
import { OwnList } from '../own-list.ts'

/**
 * The photos of jobs that have no inspection. This device alone knows which there are. Each is kept here until it is
 * stored, over restarts of the app too.
 */
interface JobPhoto {
  id: string
  jobId: string
  jobNumber: string
  phase: Phase
  /** When it was taken, in milliseconds. No two photos share one. */
  at: number
  /** Once it is stored. */
  url?: string
}

const KEPT_MS = 60 * 86_400_000

const taken = new OwnList<JobPhoto>('photos')
/** The files themselves show at once, and again after a restart. */
const previews = new Map<string, string>()
const refused = new Set<string>()

export function photosOf(jobId: string, phase: Phase): Photo[] {
  return taken.entries
    .filter((photo) => photo.jobId === jobId && photo.phase === phase)
    .sort((a, b) => a.at - b.at)
    .map(({ id, url }) => ({
      id,
      url: previews.get(id) ?? url,
      ...(url ? {} : { state: refused.has(id) ? 'failed' : 'uploading' }),
    }))
}

export async function addPhotos({ id: jobId, jobNumber }: JobRecord, phase: Phase, files: File[]): Promise<void> {
  const now = Date.now()
  taken.keepOnly(({ at, url }) => !url || at > now - KEPT_MS)
  const first = Math.max(now, ...taken.entries.map(({ at }) => at + 1))
  for (const [index, file] of files.entries()) {
    const id = newId()
    await keepFile(id, file)
    previews.set(id, URL.createObjectURL(file))
    taken.add({ id, jobId, jobNumber, phase, at: first + index })
    changed()
  }
  await sendPhotos()
}

export function removePhoto(id: string): void {
  taken.keepOnly((photo) => photo.id !== id)
  changed()
  void dropFile(id)
}

export function retryPhoto(id: string): void {
  refused.delete(id)
  changed()
  void sendPhotos()
}

const LIMIT_MS = 90_000
const PAUSE_MS = 30_000
let again: ReturnType<typeof setTimeout> | undefined

/** Sends what is not stored yet, and goes on trying while there is no signal. */
export const sendPhotos = oneAtATime(async () => {
  clearTimeout(again)
  const waiting = taken.entries.filter(({ url }) => !url)
  const files = await Promise.all(waiting.map(({ id }) => keptFile(id).catch(() => null)))
  for (const [index, { id }] of waiting.entries()) {
    const file = files[index]
    if (file === undefined) removePhoto(id)
    else if (file && !previews.has(id)) previews.set(id, URL.createObjectURL(file))
  }
  changed()
  for (const [index, photo] of waiting.entries()) {
    const file = files[index]
    if (!file || refused.has(photo.id)) continue
    const url = await within(LIMIT_MS, () => store(photo, file))
    if (url) stored(photo.id, url)
    changed()
    // The others would wait as long for nothing.
    if (!url && !refused.has(photo.id)) break
  }
  if (taken.entries.some(({ id, url }) => !url && !refused.has(id))) again = setTimeout(sendPhotos, PAUSE_MS)
})

/** One that was removed meanwhile does not come back. */
function stored(id: string, url: string): void {
  const photo = taken.entries.find((entry) => entry.id === id)
  if (photo) taken.add({ ...photo, url })
  void dropFile(id)
}

/** Answers with the photo's public address, or null when there was no answer. */
async function store({ id, jobNumber, phase, at }: JobPhoto, file: Blob): Promise<string | null> {
  const bucket = db.storage.from('job-photos')
  // A format that this browser can't draw goes out as it is.
  const sent = await smallerJpeg(file, { quality: 0.8 }).catch(() => file)
  for (let moment = at; ; moment++) {
    const path = `${jobNumber}/${phase}/${moment}.jpg`
    const { error } = await bucket.upload(path, sent, { contentType: sent.type || 'image/jpeg' })
    if (!error) return bucket.getPublicUrl(path).data.publicUrl
    // Businesses share the job numbers, and a first answer may have got lost: no photo overwrites another.
    if (isTaken(error)) continue
    if (isRefusal(error)) refused.add(id)
    console.error('[photos] not stored:', error)
    return null
  }
}

window.addEventListener('online', () => void sendPhotos())
void sendPhotos()
