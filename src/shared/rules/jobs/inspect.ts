import { Changes } from '../values/changes-since.ts'
import { isSame } from '../values/merged.ts'
import { counted } from '../values/text.ts'

/**
 * Vehicle inspections: what is recorded, what is still missing, and which job steps wait for one. Their form is checked in
 * the database, too: backend/schema/procedures/inspections.sql. That a completed one never changes, say the rules for rows
 * in backend/schema/tables/50-jobs.sql.
 */

export type Phase = 'before' | 'after'

export const MARK_TYPES = [
  { key: 'scratch', label: 'Scratch' },
  { key: 'dent', label: 'Dent' },
  { key: 'stain', label: 'Stain' },
  { key: 'broken', label: 'Broken' },
  { key: 'other', label: 'Other' },
] as const
export type MarkType = (typeof MARK_TYPES)[number]['key']

export const COLORS: Readonly<Record<MarkType, string>> = {
  scratch: '#e9b44c',
  dent: '#ef476f',
  stain: '#8d6e63',
  broken: '#e63946',
  other: '#4e8cff',
}

/** The colour of a damage mark; a type that has none of its own is drawn as "other". */
export function markColor(type: string | null | undefined): string {
  return type && Object.hasOwn(COLORS, type) ? COLORS[type as MarkType] : COLORS.other
}

export const CHECKLIST = [
  { key: 'paint', label: 'Paint' },
  { key: 'interior', label: 'Interior' },
  { key: 'stains', label: 'Stains' },
  { key: 'pet_hair', label: 'Pet hair' },
  { key: 'odor', label: 'Odor' },
  { key: 'personal_items', label: 'Personal items left in the car' },
] as const
export type ChecklistKey = (typeof CHECKLIST)[number]['key']

export interface ChecklistAnswer {
  ok: boolean
  note?: string
}

/** A storage path, or `pending:<key>` and `failed:<key>` while the photo exists on the device alone. */
export type PhotoEntry = string

export interface DamageMark {
  id: string
  /** Position on the drawing as fractions of its width and height. */
  x: number
  y: number
  type: string
  note: string
  photo: PhotoEntry | null
}

export interface InspectionRecord {
  id?: string
  job_id?: string
  business_id?: string
  phase: Phase
  marks: DamageMark[]
  checklist: Partial<Record<ChecklistKey, ChecklistAnswer>>
  photos: PhotoEntry[]
  customer_present: boolean
  signature_png: string | null
  signed_name: string | null
  /** Set once; a completed record never changes again. */
  completed_at: string | null
  completed_by?: string | null
  /** The saving that it is from. */
  saving?: string
}

export function empty(phase: Phase): InspectionRecord {
  return {
    phase,
    marks: [],
    checklist: {},
    photos: [],
    customer_present: true,
    signature_png: null,
    signed_name: '',
    completed_at: null,
  }
}

/**
 * An unfinished record that went on in two places since it was `found`: each keeps what was added, changed and taken out
 * here, and what was done elsewhere beside that.
 */
export function joined(stored: InspectionRecord, own: InspectionRecord, found: InspectionRecord): InspectionRecord {
  const changes = new Changes(partsOf(found), { lines: ['marks'], lists: ['photos'] })
  Object.assign(changes.form, partsOf(own))
  changes.take(partsOf(stored))
  const { marks, photos, customer, signed_name, ...answers } = changes.form
  const isSignedElsewhere = stored.signature_png !== found.signature_png && !own.signature_png
  return {
    ...stored,
    ...(isSignedElsewhere ? {} : customer),
    marks,
    photos,
    signed_name,
    checklist: Object.fromEntries(Object.entries(answers).filter(([, answer]) => answer)),
  }
}

/**
 * Names what was done here since the record was `found` and is not in the one that somebody else completed. Photos are added
 * to it later.
 */
export function leftOut(completed: InspectionRecord, own: InspectionRecord, found: InspectionRecord): string[] {
  const whole = joined(completed, own, found)
  const marks = whole.marks.filter((mark) => !completed.marks.some((other) => isSame(mark, other))).length
  const answers = CHECKLIST.filter(({ key }) => !isSame(whole.checklist[key], completed.checklist[key]))
  return [
    marks ? counted(marks, 'damage mark') : '',
    ...answers.map(({ label }) => label),
    whole.signed_name && whole.signed_name !== completed.signed_name ? 'Customer name' : '',
    whole.signature_png && whole.signature_png !== completed.signature_png ? 'Signature' : '',
  ].filter(Boolean)
}

function partsOf({ marks, photos, checklist, signed_name, customer_present, signature_png }: InspectionRecord) {
  const answers = Object.fromEntries(CHECKLIST.map(({ key }) => [key, checklist[key] ?? null]))
  // Nobody signs who isn't there.
  return { ...answers, marks, photos, signed_name, customer: { customer_present, signature_png } }
}

export const isPlaceholder = (photo: PhotoEntry | null | undefined) => /^(pending|failed):/.test(photo ?? '')

type Fillable = 'marks' | 'checklist' | 'photos' | 'customer_present' | 'signature_png'
export type InspectionDraft = { [K in Fillable]?: InspectionRecord[K] | null }

/** What still keeps a record from being completed. */
export const problems = (record: InspectionDraft): string[] => Object.values(gaps(record))

/** The same, by the id of the field where the first of its kind is put right. */
export function gaps(record: InspectionDraft): Record<string, string> {
  const marks = record.marks ?? []
  const photos = record.photos ?? []
  const answers = CHECKLIST.map(({ key }) => ({ key, ...record.checklist?.[key] }))
  const open = answers.find(({ ok }) => typeof ok !== 'boolean')
  const silent = answers.find(({ ok, note }) => ok === false && !note?.trim())
  const bare = marks.find((mark) => !mark.photo)
  const onItsWay = marks.find((mark) => isPlaceholder(mark.photo))
  const arePhotosOnTheirWay = photos.some((photo) => !photo || isPlaceholder(photo))
  const isUnsigned = record.customer_present !== false && !record.signature_png
  const found = [
    open && [`insp-${open.key}`, 'Answer every checklist item.'],
    silent && [`insp-note-${silent.key}`, 'Add a note to each issue.'],
    bare && [`insp-mark-${bare.id}`, 'Every damage mark needs a photo.'],
    !photos.length && ['insp-photos', 'Add at least one photo of the vehicle.'],
    isUnsigned && ['insp-signature', 'The customer needs to sign, or mark "Customer not present".'],
    (onItsWay || arePhotosOnTheirWay) && [
      onItsWay ? `insp-mark-${onItsWay.id}` : 'insp-photos',
      'Wait for the photos to finish uploading.',
    ],
  ]
  return Object.fromEntries(found.filter((gap) => Array.isArray(gap)))
}

export interface InspectedJob {
  status?: string | null
  /** Whether the record of that phase is completed. */
  hasBefore: boolean
  hasAfter: boolean
  /** Photos in the boxes that jobs had before there were inspections. */
  legacyBefore: number
  legacyAfter: number
}

export interface InspectionGate {
  start: 'ok' | 'before'
  complete: 'ok' | 'after' | 'legacy'
}

/** Which inspection Start Job and Complete Job wait for. */
export function gate(job: InspectedJob, requireInspections: boolean): InspectionGate {
  if (!requireInspections) return { start: 'ok', complete: 'ok' }
  if (job.status !== 'In Progress') {
    const startable = job.status === 'Confirmed' || job.status === 'Pending' || job.status === 'Quote'
    return { start: startable && !job.hasBefore ? 'before' : 'ok', complete: 'ok' }
  }
  if (job.hasBefore) return { start: 'ok', complete: job.hasAfter ? 'ok' : 'after' }
  // Started without an inspection: such a job keeps the rule of the old photo boxes.
  return { start: 'ok', complete: job.legacyBefore > 0 && job.legacyAfter > 0 ? 'ok' : 'legacy' }
}
