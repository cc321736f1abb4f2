/*
 * Turns a stored inspection row into the record that the screens work with, reading past JSON that
 * has another form than expected. The marks, checklist and photos columns are each reduced to
 * usable entries, while the other columns are taken over or given a fallback. Nothing is written
 * back to the row.
 */
import type { Row } from '../platform/database.ts'
import { type DamageMark, empty, type InspectionRecord } from '../rules/jobs/inspect.ts'
import { listOf, objectOf } from '../rules/values/stored.ts'

export type InspectionRow = Row<'job_inspections'>

/** Lists know their entries by an id, which each mark needs to have. */
export const marksOf = (stored: unknown) =>
  listOf(stored)
    .filter((mark): mark is DamageMark => typeof mark === 'object' && mark !== null)
    .map((mark, at) => ({ ...mark, id: mark.id ?? `mark ${at}` }))

/** Some stand there from before they were checked. */
const answersOf = (stored: unknown): InspectionRecord['checklist'] =>
  Object.fromEntries(
    Object.entries(objectOf(stored)).map(([key, value]) => {
      // Only a real true counts as OK, and a note that isn't text is left out: { ok: 1, note: 5 }
      // becomes { ok: false }.
      const { ok, note } = objectOf(value)
      return [key, { ok: ok === true, ...(typeof note === 'string' && { note }) }]
    }),
  )

/**
 * A mark without an id is named after its place among the marks that were kept, so in [null, 5,
 * {}] the last becomes "mark 0".
 */
export function inspectionFromRow(row: InspectionRow): InspectionRecord {
  // The order matters: the row overrides the empty record, nulls included, and the fields named
  // after it override the row. A customer counts as present unless the column says false.
  return {
    ...empty(row.phase),
    ...row,
    marks: marksOf(row.marks),
    checklist: answersOf(row.checklist),
    photos: listOf(row.photos).filter((photo) => typeof photo === 'string'),
    customer_present: row.customer_present !== false,
    signature_png: row.signature_png,
    signed_name: row.signed_name ?? '',
    completed_at: row.completed_at,
    completed_by: row.completed_by,
  }
}
