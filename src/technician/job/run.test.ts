import { beforeEach, expect, it, vi } from 'vitest'

/**
 * Hoisted because vi.mock is moved above the imports, and its factories need these lists to exist
 * by then.
 */
const sent = vi.hoisted((): { kind: string; to?: string }[] => [])
const told = vi.hoisted((): string[] => [])
/** What becomes of each kind of write; most are stored. */
const outcomes = vi.hoisted((): Record<string, string> => ({}))

vi.mock('../unsent.ts', () => ({
  send: async (write: { kind: string; to?: string; jobId: string }) => {
    sent.push(write)
    return outcomes[write.kind] ?? 'stored'
  },
}))
vi.mock('../../shared/business/backend.ts', () => ({ BUSINESS_ID: 'demo' }))
// Loading a job fails throughout, so the steps have to manage with the record they are given.
vi.mock('../load.ts', () => ({ loadJob: () => Promise.reject(new Error('no signal')) }))
vi.mock('./photos.ts', () => ({ photosOf: () => [] }))
vi.mock('../../shared/business/preferences.ts', () => ({ currentPrefs: { job: { require_inspections: true } } }))
// Notes that a question was asked and answers no, so whatever hangs on a yes does not follow.
vi.mock('../../shared/ui/sheet/edit-sheet.ts', () => ({
  confirm: async () => {
    sent.push({ kind: 'question' })
    return false
  },
}))
vi.mock('../../shared/ui/layers/announce.ts', () => ({ announce: (text: string) => told.push(text) }))
vi.mock('../../shared/ui/layers/toast.ts', () => ({ showToast: (text: string) => told.push(text) }))

import type { JobRecord } from '../../shared/business/records/job.ts'
import type { Phase } from '../../shared/rules/jobs/inspect.ts'
import { screens } from '../screens.ts'
import { complete, schedule, start } from './run.ts'

const job = (status: string, ...done: Phase[]) =>
  ({ id: 'a', status, inspections: done.map((phase) => ({ phase, completed_at: '2026-01-05' })) }) as JobRecord

/** Completes each inspection at once, unless somebody was faster with the job. */
function inspectAnd(meanwhile: (job: JobRecord) => void, record: JobRecord): void {
  // The record is changed in place, and meanwhile runs before onDone. A cancellation is therefore
  // on the record by the time the step goes on.
  screens.openInspection = (_, phase, onDone) => {
    sent.push({ kind: 'inspection', to: phase })
    record.inspections = [...record.inspections!, { phase, completed_at: '2026-01-05' } as never]
    meanwhile(record)
    onDone?.()
  }
}

// Emptied in place, since the mocks hold on to these very objects; assigning new ones would cut
// them off.
beforeEach(() => {
  sent.length = 0
  told.length = 0
  for (const kind of Object.keys(outcomes)) delete outcomes[kind]
})

const nothing = () => undefined
const cancelled = (record: JobRecord) => {
  record.status = 'Cancelled'
}

it.each([
  ['starts after its inspection', start, job('Confirmed'), nothing, ['before', 'In Progress']],
  ['starts at once when inspected before', start, job('Confirmed', 'before'), nothing, ['In Progress']],
  ['is reported once completed', complete, job('In Progress', 'before'), nothing, ['after', 'Completed', 'report']],
  ['stays cancelled by the office during the inspection', start, job('Confirmed'), cancelled, ['before']],
  ['stays cancelled, and unreported', complete, job('In Progress', 'before'), cancelled, ['after']],
  ['waits while its inspections are not known', start, { ...job('Confirmed'), inspections: undefined }, nothing, []],
])('a job %s', async (_, step, record, meanwhile, expected) => {
  inspectAnd(meanwhile, record)
  await step(record)
  // A write shows up as its target status and an inspection as its phase; what has no target shows
  // as its kind, like “report”. The wait allows for work that goes on after the step has returned.
  await vi.waitFor(() => expect(sent.map(({ kind, to }) => to ?? kind)).toEqual(expected))
})

it.each([
  ['without a day', 'date', { undated: true }],
  ['of yesterday', 'date', { date: new Date(2026, 0, 6) }],
  ['of this morning', 'date', { time: '9:00 AM' }],
  ['of this afternoon', 'question', { time: '1:00 PM' }],
])('scheduling a quote %s opens the %s', async (_, expected, planned) => {
  // The rows need this moment to lie between 9:00 AM and 1:00 PM; five hours behind UTC, for
  // example, it is 10:00 AM.
  vi.useFakeTimers({ now: new Date('2026-01-07T15:00:00Z') })
  screens.openEdit = (_, what) => sent.push({ kind: what })
  await schedule({ ...job('Quote'), date: new Date(2026, 0, 7), ...planned } as JobRecord)
  vi.useRealTimers()
  expect(sent).toEqual([{ kind: expected }])
})

it.each([
  [{}, ['Job marked as completed']],
  [{ status: 'kept' }, ['Status saved locally — sync will retry later.']],
  // Whoever refuses it says why.
  [{ status: 'refused' }, []],
  [{ report: 'kept' }, ['Job marked as completed', 'No answer. The inspection report may have been sent.']],
])('of a step that comes to %j the person hears %j', async (outcome, expected) => {
  // Kinds that are not named here count as stored.
  Object.assign(outcomes, outcome)
  await complete(job('In Progress', 'before', 'after'))
  // Sorted because the order of the messages is not tested; the expected lists have to be in
  // sorted order too.
  await vi.waitFor(() => expect([...told].sort()).toEqual(expected))
})
