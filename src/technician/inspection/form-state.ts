import type { DamageMark, InspectionRecord } from '../../shared/rules/jobs/inspect.ts'

/** An inspection that is being filled in. */
export interface Form {
  record: InspectionRecord
  /** Of the inspection before the work. */
  prevMarks: readonly DamageMark[]
  /** A copy of the mark that is being edited, or a new one. */
  edited: DamageMark | null
  /** Keeps what was changed on the device, and draws it. */
  change(): void
  /** Sends it to the back end as well; nobody waits for that. */
  save(): void
  addPhoto(file: File): string
}
