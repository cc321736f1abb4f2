import { BUSINESS_ID, db } from '../shared/business/backend.ts'
import { changed } from '../shared/business/store.ts'
import { dropFile, keepFile, keptFile } from '../shared/platform/device-files.ts'
import { listsWritten, readLists } from '../shared/platform/device-lists.ts'
import { oneAtATime } from '../shared/platform/one-at-a-time.ts'
import { isRefusal, isTaken } from '../shared/platform/refusals.ts'
import { storeFile } from '../shared/platform/store-file.ts'
import type { Photo } from '../shared/ui/pictures/photo-grid.ts'
import { smallerJpeg } from '../shared/ui/pictures/picture.ts'

/**
 * All photos that this device has to send go out one after the other: side by side, a slow network brings none of them to
 * its end. Each is kept here until it is stored, over restarts of the app too: phones like to end it while the camera is
 * open.
 */
interface PhotoToSend {
  id: string
  /** When it was taken, in milliseconds. */
  at: number
  bucket: string
  /** Made for it alone: a try whose answer got lost is repeated under the same name. */
  path: string
}

/** The photos of one kind, and what becomes of them. */
interface Kind {
  /** What is not stored yet. */
  missing(): PhotoToSend[]
  /** Whether they are also sent in a format that this browser can't draw. */
  anyFormat?: boolean
  stored(id: string): void
  refused?(id: string): void
  /** This device does not have it any more. */
  lost(id: string): void
}

const kinds: Kind[] = []
const previews = new Map<string, string>()
/** How many tries got no answer, by photo. */
const tries = new Map<string, number>()
const refused = new Set<string>()
let underWay: { id: string; stop: AbortController } | null = null
let sent = 0

export function sendPhotosOf(kind: Kind): void {
  kinds.push(kind)
  void sendPhotos()
}

/** Settles once the device has the file. It shows at once. */
export function keepPhoto(id: string, file: File): Promise<void> {
  show(id, file)
  return keepFile(id, file)
}

const show = (id: string, file: Blob) => previews.get(id) || previews.set(id, URL.createObjectURL(file))

export function dropPhoto(id: string): void {
  if (underWay?.id === id) underWay.stop.abort()
  void dropFile(id)
}

/** The file itself, which after a restart has to be fetched first; once it is stored, its address does as well. */
export function previewOf(id: string, address?: string): string | undefined {
  if (!previews.has(id) && !address) {
    previews.set(id, '')
    keptFile(id)
      .then((file) => file && show(id, file) && changed())
      .catch(() => previews.delete(id))
  }
  return previews.get(id) || address
}

/** What a photo that is not stored yet shows. */
export const stateOf = (id: string): Photo['state'] =>
  refused.has(id) || (tries.has(id) && underWay?.id !== id) ? 'failed' : 'uploading'

export function retryPhoto(id: string): void {
  refused.delete(id)
  tries.delete(id)
  changed()
  void sendPhotos()
}

const waiting = () =>
  kinds
    .flatMap((kind) => kind.missing().map((photo) => ({ photo, kind })))
    .filter(({ photo }) => !refused.has(photo.id))

/** Empty where a single photo says it all. */
export function photosSent(): string {
  const left = waiting().length
  return left && sent + left > 1 ? `${sent} of ${sent + left} photos sent` : ''
}

/** One that got no answer lets the others go first: it may be the only one that can't be sent. */
const nextPhoto = () =>
  waiting().sort(({ photo: a }, { photo: b }) => (tries.get(a.id) ?? 0) - (tries.get(b.id) ?? 0) || a.at - b.at)[0]

const PAUSE_MS = 30_000
let again: ReturnType<typeof setTimeout> | undefined

/** Goes on where it was, and tries again by itself while there is no signal. */
export const sendPhotos = oneAtATime(async () => {
  clearTimeout(again)
  for (let next = nextPhoto(); next; next = nextPhoto()) {
    const { photo, kind } = next
    const { id } = photo
    underWay = { id, stop: new AbortController() }
    changed()
    const outcome = await send(photo, kind, underWay.stop)
    underWay = null
    // It may have been removed meanwhile.
    const isMissing = kind.missing().some((other) => other.id === id)
    if (isMissing && outcome === 'no answer') {
      tries.set(id, (tries.get(id) ?? 0) + 1)
      // The others would wait as long for nothing.
      again = setTimeout(sendPhotos, PAUSE_MS)
      return changed()
    }
    if (isMissing) await settle(id, kind, outcome)
  }
  sent = 0
  changed()
})

type Outcome = 'stored' | 'refused' | 'lost' | 'no answer'

async function settle(id: string, kind: Kind, outcome: Outcome): Promise<void> {
  if (outcome === 'lost') return kind.lost(id)
  if (outcome === 'refused') {
    refused.add(id)
    return kind.refused?.(id)
  }
  sent++
  kind.stored(id)
  // Another tab that misses the file has to find the photo stored.
  await listsWritten()
  void dropFile(id)
}

async function send(photo: PhotoToSend, { anyFormat }: Kind, stop: AbortController): Promise<Outcome> {
  try {
    const file = await keptFile(photo.id)
    if (!file) {
      // Another tab may have sent it.
      await readLists()
      return 'lost'
    }
    show(photo.id, file)
    const jpeg = await smallerJpeg(file, { quality: 0.8 }).catch(() => anyFormat && file)
    if (!jpeg) return 'refused'
    await store(photo, jpeg, stop)
    return 'stored'
  } catch (error) {
    if (isTaken(error as Error)) return 'stored'
    console.error('[photos] not stored:', error)
    return isRefusal(error) ? 'refused' : 'no answer'
  }
}

const MARGIN_MS = 60_000
/** In bytes per millisecond. */
const USUAL_PACE = 8
const SLOWEST_PACE = 0.5
/** What the network is trusted to take at least. A phone hands over a whole photo at once, and sees no progress after it. */
let pace = USUAL_PACE

async function store({ bucket, path }: PhotoToSend, jpeg: Blob, stop: AbortController): Promise<void> {
  const giveUp = () => {
    pace = Math.max(pace / 2, SLOWEST_PACE)
    stop.abort()
  }
  const limit = setTimeout(giveUp, MARGIN_MS + jpeg.size / pace)
  const began = performance.now()
  try {
    await storeFile(db, { business: BUSINESS_ID, bucket, path }, jpeg, stop.signal)
    const found = jpeg.size / (performance.now() - began)
    pace = Math.min(found / 2, USUAL_PACE)
  } finally {
    clearTimeout(limit)
  }
}

window.addEventListener('online', () => {
  // The jobs of refused ones may be this person's again, and what hangs belongs to the connection before.
  refused.clear()
  underWay?.stop.abort()
  void sendPhotos()
})
