import { jobLine, type LogLine, telling } from '../../shared/business/activity-log.ts'
import { db } from '../../shared/business/backend.ts'
import { type Tick, tick } from '../../shared/business/collections.ts'
import { JobIsGone, layOverJobs } from '../../shared/business/jobs.ts'
import { myEmployee } from '../../shared/business/person.ts'
import { employeeFullName } from '../../shared/business/records/employee.ts'
import type { JobInspection, JobRecord } from '../../shared/business/records/job.ts'
import { changed, findJob } from '../../shared/business/store.ts'
import { type InspectionRow, inspectionFromRow } from '../../shared/inspection/from-row.ts'
import { InTurn } from '../../shared/platform/in-turn.ts'
import { isRefusal } from '../../shared/platform/refusals.ts'
import { isUnanswered, rowsOf } from '../../shared/platform/rows.ts'
import {
  empty,
  type InspectionRecord,
  isPlaceholder,
  joined,
  leftOut,
  type Phase,
  type PhotoEntry,
  problems,
} from '../../shared/rules/jobs/inspect.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { type Draft, draftId, unsaved } from './kept.ts'
import { finishUploads, forgetPhoto, heldPhotos, photoNow, sendUploads, storedPhotos } from './uploads.ts'

/**
 * One inspection of a job as it is worked on. There is one row for each job and phase, and all reads and writes of it run
 * in turn. What is not saved yet stays on the device and is gone on with; what the row got meanwhile from another device is
 * joined with it.
 */

const LIMIT_MS = 20_000
const DUPLICATE = '23505'
const NOT_ALLOWED = '42501'
const GONE = 'You are no longer on this job.'

const turns = new InTurn<string>()
/** The one on the screen. Photos that are stored meanwhile go into it. */
let shown: Draft | null = null

/** `lost` counts photos that were still on their way from another device, and have to be taken again. */
export function openDraft(jobId: string, phase: Phase): Promise<{ draft: Draft; lost: number }> {
  return turns.run(draftId(jobId, phase), async () => {
    const draft = await read(jobId, phase)
    shown = draft
    const lost = dropLost(draft)
    if (lost) keepDraft(draft)
    return { draft, lost }
  })
}

export function closeDraft(): void {
  shown = null
  void sendUploads()
  if (unsaved.entries.some(({ isRefused }) => !isRefused)) saveLater()
}

/** To be called after each change of the record. */
export function keepDraft(draft: Draft): void {
  // Placeholders are known to this page alone once their photos are stored.
  takePhotos(draft.record)
  unsaved.add(draft)
}

/** After it `record.completed_at` may be set: then somebody else was faster. */
export function saveDraft(draft: Draft): Promise<void> {
  return turns.run(draft.id, async () => {
    // What is saved already can be left without a signal.
    if (!draft.base || isUnsaved(draft) || waitsForOthers(draft)) await save(draft)
  })
}

/** Answers whether it was this device that completed the record. */
export function completeDraft(draft: Draft): Promise<boolean> {
  return turns.run(draft.id, async () => {
    const me = myEmployee()
    const completed_by = (me && employeeFullName(me)) || null
    await save(draft, { completed_at: new Date().toISOString(), completed_by })
    return isOurs(draft)
  })
}

const isUnsaved = (draft: Draft) => unsaved.entries.some(({ id }) => id === draft.id)
const inTime = () => AbortSignal.timeout(LIMIT_MS)

const stored = (jobId: string, phase: Phase) =>
  db.from('job_inspections').select('*').eq('job_id', jobId).eq('phase', phase).abortSignal(inTime())

async function read(jobId: string, phase: Phase): Promise<Draft> {
  const id = draftId(jobId, phase)
  const asked = tick()
  const answer = await stored(jobId, phase)
  const own = unsaved.entries.find((draft) => draft.id === id)
  // What was begun here goes on without a signal.
  if (own && answer.error && !isRefusal(answer)) return own
  const [row] = rowsOf(answer)
  if (row) tellJob(row, asked)
  // Inspections are never deleted: the job is somebody else's for now, and what was done here stays until it is back.
  if (own?.base && !row) throw new JobIsGone(GONE)
  if (own && (own.base === null || row)) {
    if (row) goOnFrom(own, row)
    if (!own.record.completed_at) keepDraft(own)
    else end(own)
    return own
  }
  const record = row ? inspectionFromRow(row) : empty(phase)
  if (!record.completed_at) putBack(record, heldPhotos(jobId, phase))
  const draft = { id, jobId, phase, record, base: row ? JSON.stringify(row) : null, tried: [] }
  end(draft)
  return draft
}

/** Whoever opened the record elsewhere took out what was still on its way from here. */
function putBack(record: InspectionRecord, held: PhotoEntry[]): void {
  takePhotos(record)
  const known = new Set([...record.photos, ...record.marks.map(({ photo }) => photo)])
  const now = held.flatMap((photo) => photoNow(photo) ?? [])
  record.photos.push(...now.filter((photo) => !known.has(photo)))
}

/** Joins the draft with what others saved since it was read. */
function goOnFrom(draft: Draft, row: InspectionRow): void {
  const { record, tried, phase, base } = draft
  const stored = inspectionFromRow(row)
  const found = base ? inspectionFromRow(JSON.parse(base)) : empty(phase)
  draft.base = JSON.stringify(row)
  // What this device saved itself holds nothing new, though its answer may have got lost.
  if (row.saving === found.saving || tried.includes(row.saving)) {
    if (row.completed_at) Object.assign(record, stored)
    return
  }
  takePhotos(stored)
  takePhotos(record)
  // A photo that is on its way from here counts as new: where others opened the record, it was missing.
  const isOwn = (photo: PhotoEntry | null) => isPlaceholder(photo) && photoNow(photo) !== null
  found.photos = found.photos.filter((photo) => !isOwn(photo))
  for (const mark of found.marks) if (isOwn(mark.photo)) mark.photo = null
  if (row.completed_at) draft.leftOut = leftOut(stored, record, found)
  Object.assign(record, row.completed_at ? stored : joined(stored, record, found))
}

type Completion = Pick<InspectionRow, 'completed_at' | 'completed_by'>

async function save(draft: Draft, completion?: Completion): Promise<void> {
  const { jobId, phase, record } = draft
  const photos = storedPhotos(jobId, phase)
  takePhotos(record)
  const sent = JSON.stringify(record)
  const saving = newId()
  draft.tried.push(saving)
  draft.isRefused = false
  keepDraft(draft)
  const content = { ...columnsOf(record), ...completion, saving }
  const lines = completion ? completedLine(draft) : []
  const sending = draft.base ? update(draft, content, lines) : insert({ job_id: jobId, phase, ...content }, lines)
  // Somebody waits for this one; the others are tried again by themselves.
  const row = await (completion ? sending.catch((error) => find(draft, saving, error)) : sending)
  if (!row) return saveOverOthers(draft, completion)
  draft.base = JSON.stringify(row)
  tellJob(row, tick())
  if (row.completed_at) Object.assign(record, inspectionFromRow(row))
  // What was changed on the screen meanwhile goes out with the next save.
  if (row.completed_at || JSON.stringify(record) === sent) end(draft)
  else keepDraft(draft)
  photos.forEach(forgetPhoto)
}

/** What got no answer may be stored. */
async function find({ jobId, phase }: Draft, saving: string, error: unknown): Promise<InspectionRow> {
  if (!isUnanswered(error) || !navigator.onLine) throw error
  const [row] = rowsOf(await stored(jobId, phase))
  if (row?.saving !== saving) throw error
  return row
}

function completedLine({ jobId, phase }: Draft): LogLine[] {
  const job = findJob(jobId)
  return job ? [jobLine(job, `${phase === 'before' ? 'Before' : 'After'} inspection completed`)] : []
}

async function saveOverOthers(draft: Draft, completion?: Completion): Promise<void> {
  const [row] = rowsOf(await stored(draft.jobId, draft.phase))
  if (!row) throw new JobIsGone(GONE)
  goOnFrom(draft, row)
  tellJob(row, tick())
  // A completed record never changes: then that one is the answer.
  if (row.completed_at) return end(draft)
  const [missing] = completion ? problems(draft.record) : []
  if (missing) throw new Error(`Somebody else works on it, too. ${missing}`)
  return save(draft, completion)
}

/** The device has nothing more of the record than the database. */
function end(draft: Draft): void {
  unsaved.keepOnly(({ id }) => id !== draft.id)
  if (!draft.record.completed_at) return
  if (draft.leftOut?.length) tellCompleted(draft)
}

type Content = ReturnType<typeof columnsOf> & Partial<Completion> & Pick<InspectionRow, 'saving'>

/** Nothing when there is a row already: another device began it, or only the answer to an earlier insert was lost. */
async function insert(
  row: Content & Pick<InspectionRow, 'job_id' | 'phase'>,
  lines: LogLine[],
): Promise<InspectionRow | undefined> {
  const sending = telling(db.from('job_inspections').insert(row), ...lines)
  const answer = await sending.select('*').abortSignal(inTime())
  if (answer.error?.code === NOT_ALLOWED) throw new JobIsGone(GONE)
  return answer.error?.code === DUPLICATE ? undefined : rowsOf(answer)[0]
}

/** Nothing when somebody else saved or completed it since this device read it. */
async function update(
  { jobId, phase, base }: Draft,
  content: Content,
  lines: LogLine[],
): Promise<InspectionRow | undefined> {
  const { saving } = JSON.parse(base!) as InspectionRow
  // Drafts from before savings were told apart have none.
  if (!saving) return undefined
  const sending = telling(db.from('job_inspections').update(content), ...lines)
  const change = sending.eq('job_id', jobId).eq('phase', phase).eq('saving', saving)
  return rowsOf(await change.is('completed_at', null).select('*').abortSignal(inTime()))[0]
}

function columnsOf({ marks, checklist, photos, customer_present, signature_png, signed_name }: InspectionRecord) {
  return {
    marks: marks.map(({ id, x, y, type, note, photo }) => ({ id, x, y, type, note: note || '', photo: photo || null })),
    checklist,
    photos,
    customer_present,
    signature_png: customer_present ? signature_png : null,
    signed_name: signed_name || null,
  }
}

/** Placeholders give way to what became of their photos. */
export function takePhotos(record: InspectionRecord): void {
  record.photos = record.photos.map((photo) => photoNow(photo) ?? photo)
  for (const mark of record.marks) mark.photo = photoNow(mark.photo) ?? mark.photo
}

const isLost = (photo: PhotoEntry | null) => Boolean(photo) && photoNow(photo) === null

/** Whether a photo was on its way from somebody else's phone. It may have arrived since. */
export const waitsForOthers = ({ record }: Draft): boolean =>
  [...record.photos, ...record.marks.map(({ photo }) => photo)].some(isLost)

/** Takes out the photos that this device does not hold and that were never stored, and answers how many. */
function dropLost({ record }: Draft): number {
  const marks = record.marks.filter(({ photo }) => isLost(photo))
  const lost = record.photos.filter(isLost).length + marks.length
  for (const mark of marks) mark.photo = null
  record.photos = record.photos.filter((photo) => !isLost(photo))
  return lost
}

/** Says that somebody else was faster, and what that cost. */
export function tellCompleted({ leftOut = [] }: Pick<Draft, 'leftOut'>): void {
  const loss = leftOut.length ? ` Not taken over from this phone: ${leftOut.join(', ')}.` : ''
  showToast(`This inspection was already completed.${loss}`, loss ? 'error' : undefined)
}

export const isOurs = ({ record, tried }: Draft) => tried.includes(record.saving ?? '')

/** The rows as last saved or read here, which jobs that were asked for before that lack. */
const newest = new Map<string, { row: JobInspection; at: Tick }>()

layOverJobs((job, asked) => {
  for (const { row, at } of newest.values()) if (row.job_id === job.id && at > asked) putInto(job, row)
})

function tellJob({ signature_png, ...row }: InspectionRow, at: Tick): void {
  newest.set(row.id, { row, at })
  const job = findJob(row.job_id)
  if (job) putInto(job, row)
  changed()
}

function putInto(job: JobRecord, row: JobInspection): void {
  job.inspections &&= [...job.inspections.filter(({ phase }) => phase !== row.phase), row]
}

async function finish(jobId: string, phase: Phase): Promise<void> {
  const draft = shown?.id === draftId(jobId, phase) ? shown : await read(jobId, phase)
  if (!draft.record.completed_at) await save(draft)
  if (draft.record.completed_at) await addLatePhotos(draft)
}

/** Somebody else completed the record while they were on their way: they belong to it all the same. */
async function addLatePhotos({ jobId, phase, record }: Draft): Promise<void> {
  for (const photo of storedPhotos(jobId, phase)) {
    const path = photoNow(photo)!
    const isThere = record.photos.includes(path) || record.marks.some((mark) => mark.photo === path)
    const place = { p_job: jobId, p_phase: phase, p_photo: path }
    if (!isThere) await db.rpc('inspection_add_photo', place).abortSignal(inTime()).throwOnError()
    forgetPhoto(photo)
  }
}

/** What people left without a signal, or when the phone ended the app. */
async function saveKept(): Promise<void> {
  for (const draft of unsaved.entries) {
    const { id, jobId, phase } = draft
    const work = async () => {
      if (isUnsaved(draft)) await finish(jobId, phase)
    }
    turns.run(id, work).catch((error) => {
      console.warn('[inspection] not saved yet:', error)
      const kept = unsaved.entries.find((entry) => entry.id === id)
      if (kept && error instanceof JobIsGone) unsaved.add({ ...kept, isRefused: true })
      else if (!isRefusal(error)) saveLater()
    })
  }
  await turns.allDone()
}

/** Settles once everything that is kept here was tried. */
export async function sendInspections(): Promise<void> {
  await Promise.all([sendUploads(), saveKept()])
}

const PAUSE_MS = 30_000
let again: ReturnType<typeof setTimeout> | undefined

/** A weak signal comes back without a word, and so does a server. */
function saveLater(): void {
  clearTimeout(again)
  again = setTimeout(saveKept, PAUSE_MS)
}

window.addEventListener('online', saveKept)
void saveKept()
finishUploads(({ jobId, phase }) => turns.run(draftId(jobId, phase), () => finish(jobId, phase)))
