import type { Row } from '../platform/database.ts'
import { empty, type InspectionRecord } from '../rules/jobs/inspect.ts'

export type InspectionRow = Row<'job_inspections'>

export function inspectionFromRow(row: InspectionRow): InspectionRecord {
  return {
    ...empty(row.phase),
    ...(row as Pick<InspectionRecord, 'marks' | 'checklist' | 'photos'>),
    customer_present: row.customer_present !== false,
    signature_png: row.signature_png,
    signed_name: row.signed_name ?? '',
    completed_at: row.completed_at,
    completed_by: row.completed_by,
  }
}
