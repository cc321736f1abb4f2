import { BUSINESS_ID, db } from '../business/backend.ts'
import { LASTS_MS } from '../business/once.ts'
import { myEmployee } from '../business/person.ts'
import { deviceStore } from '../platform/device-store.ts'
import { isTaken } from '../platform/refusals.ts'
import { messageOf } from '../platform/rows.ts'
import { answerIn } from '../platform/within.ts'
import { withoutSent } from '../rules/messages/conversations.ts'
import { newId } from '../rules/values/new-id.ts'
import { holdTyped } from '../ui/layers/typed.ts'
import { smallerJpeg } from '../ui/pictures/picture.ts'
import type { Outgoing } from './channel.ts'

/**
 * What stands in the message boxes, by conversation. It lives as long as the page: whoever looks something up in another
 * conversation, or closes the center, goes on writing where they were.
 */

export const BUCKET = 'message-photos'
const NOTE_KEY = 'tv-mms-note-seen'
const LIMIT_MS = 30_000
const PHOTO_LIMIT_MS = 180_000

interface Attached {
  url: string
  jpeg: Blob
  path: string
  isStored: boolean
  note?: string
}

interface Draft {
  text: string
  photo: Attached | null
  isSending: boolean
  /** What a try to send was about: the same again keeps its id. */
  tried?: { id: string; text: string; photo: Attached | null; at: number }
}

const drafts = new Map<string, Draft>()

holdTyped('a message', () => [...drafts.values()].some(({ text, photo }) => text.trim() || photo))

export function draftOf(key: string): Draft {
  const known = drafts.get(key)
  if (known) return known
  const draft = { text: '', photo: null, isSending: false }
  drafts.set(key, draft)
  return draft
}

export async function attach(draft: Draft, file: File, kind: string): Promise<void> {
  const jpeg = await smallerJpeg(file)
  detach(draft)
  const path = `${BUSINESS_ID}/${kind}/${myEmployee()?.id}/${newId()}.jpg`
  draft.photo = {
    url: URL.createObjectURL(jpeg),
    jpeg,
    path,
    isStored: false,
    note: kind === 'sms' ? newsOfCost() : undefined,
  }
}

/** Told with the first photo that goes out from this device. */
function newsOfCost(): string | undefined {
  if (deviceStore.get(NOTE_KEY) === '1') return undefined
  deviceStore.set(NOTE_KEY, '1')
  return 'Photos go out as picture messages (MMS), which cost about 2–3× a text.'
}

export function detach(draft: Draft): void {
  // A stored photo may be on the screen by this address.
  if (draft.photo && !draft.photo.isStored && !draft.isSending) URL.revokeObjectURL(draft.photo.url)
  draft.photo = null
}

/** Sends what stands in the box. What is typed or attached meanwhile stays there, and after a failure everything does. */
export async function sendDraft(draft: Draft, send: (message: Outgoing) => Promise<void>): Promise<void> {
  const { text: typed, photo } = draft
  const body = typed.trim()
  if (draft.isSending || (!body && !photo)) return
  draft.isSending = true
  try {
    if (photo) await answerIn(PHOTO_LIMIT_MS, store(photo))
    const { tried } = draft
    const isSame = tried?.text === body && tried.photo === photo && Date.now() - tried.at < LASTS_MS
    const id = isSame ? tried.id : newId()
    draft.tried = { id, text: body, photo, at: Date.now() }
    await answerIn(LIMIT_MS, send({ id, body, photo }))
    draft.tried = undefined
    draft.text = withoutSent(draft.text, typed)
    if (draft.photo === photo) draft.photo = null
  } finally {
    draft.isSending = false
  }
}

async function store(photo: Attached): Promise<void> {
  if (photo.isStored) return
  const options = { contentType: 'image/jpeg', upsert: false }
  const { error } = await db.storage.from(BUCKET).upload(photo.path, photo.jpeg, options)
  if (error && !isTaken(error)) {
    throw new Error(`Could not upload the photo: ${messageOf(error)}`)
  }
  photo.isStored = true
}
