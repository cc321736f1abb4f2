/** Vehicle inspections: what is recorded, what is still missing, and which job steps wait for one. */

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

/** An unfinished record that went on in two places: nothing that either of them holds gets lost. */
export function joined(stored: InspectionRecord, own: InspectionRecord): InspectionRecord {
  const marks = new Map([...stored.marks, ...own.marks].map((mark) => [mark.id, mark]))
  return {
    ...stored,
    marks: [...marks.values()],
    checklist: { ...stored.checklist, ...own.checklist },
    photos: [...new Set([...stored.photos, ...own.photos])],
    customer_present: Boolean(own.signature_png) || (stored.customer_present && own.customer_present),
    signature_png: own.signature_png ?? stored.signature_png,
    signed_name: own.signed_name || stored.signed_name,
  }
}

export const isPlaceholder = (photo: PhotoEntry | null | undefined) => /^(pending|failed):/.test(photo ?? '')

type Fillable = 'marks' | 'checklist' | 'photos' | 'customer_present' | 'signature_png'
export type InspectionDraft = { [K in Fillable]?: InspectionRecord[K] | null }

/** What still keeps a record from being completed. */
export function problems(record: InspectionDraft): string[] {
  const answers = CHECKLIST.map(({ key }) => record.checklist?.[key])
  const marks = record.marks ?? []
  const photos = record.photos ?? []
  const found: [boolean, string][] = [
    [answers.some((answer) => typeof answer?.ok !== 'boolean'), 'Answer every checklist item.'],
    [answers.some((answer) => answer?.ok === false && !answer.note?.trim()), 'Add a note to each issue.'],
    [marks.some((mark) => !mark.photo), 'Every damage mark needs a photo.'],
    [photos.length === 0, 'Add at least one photo of the vehicle.'],
    [
      record.customer_present !== false && !record.signature_png,
      'The customer needs to sign, or mark "Customer not present".',
    ],
    [
      photos.some((photo) => !photo || isPlaceholder(photo)) || marks.some((mark) => isPlaceholder(mark.photo)),
      'Wait for the photos to finish uploading.',
    ],
  ]
  return found.flatMap(([missing, message]) => (missing ? [message] : []))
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
