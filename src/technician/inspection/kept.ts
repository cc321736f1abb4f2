import type { InspectionRecord, Phase } from '../../shared/rules/jobs/inspect.ts'
import { OwnList } from '../own-list.ts'

/** An inspection as it is worked on. */
export interface Draft {
  id: string
  jobId: string
  phase: Phase
  record: InspectionRecord
  /** The stored row that it goes on from, as text. */
  base: string | null
  /** The savings that this device sent: an answer may have got lost. */
  tried: string[]
  /** The database takes it no more: somebody else has the job. It stays, because the job may come back. */
  isRefused?: boolean
  /** What was done here is not in the record that somebody else completed meanwhile. */
  leftOut?: string[]
}

/** What the database does not have yet. */
export const unsaved = new OwnList<Draft>('inspections')

export const draftId = (jobId: string, phase: Phase) => `${jobId}/${phase}`

export const isKeptHere = (jobId: string, phase: Phase) => unsaved.kept.some(({ id }) => id === draftId(jobId, phase))
