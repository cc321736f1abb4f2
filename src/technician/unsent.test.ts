/*
 * Checks what becomes of writes that wait on the device, against a back end made up here. A test
 * sets `server.state.answer`, sends writes, and then looks at the outcome, at the ids still
 * waiting and at `asked`, which holds the writes in the order they reached the server. The queue
 * belongs to the imported module and outlives a test, so it is emptied before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest'

interface Answer {
  status: number
  data?: object[]
  error?: { code: string; message: string }
}

/** A back end that answers each write as told, and any other question with nothing. */
const server = vi.hoisted(() => {
  const state = { answer: (_write: string): Answer => ({ status: 0 }), asked: [] as string[], told: '' }
  const from = (table: string) => {
    let write = ''
    // Each method gives back this same object, so a chain of calls can have whatever length and
    // order the code under test uses.
    const request: object = new Proxy(
      {},
      {
        get: (_, method: string) => {
          // Awaiting the chain reads `then`. Only here is the answer picked and the write noted,
          // so a request that is built but not awaited leaves no trace in `asked`.
          if (method === 'then') {
            const answer = write ? state.answer(write) : { status: 200, data: [] }
            if (write) state.asked.push(write)
            return (use: (answer: object) => unknown) => Promise.resolve({ error: null, ...answer }).then(use)
          }
          return (value: { id?: string; status?: string }, header = '') => {
            if (method === 'setHeader') state.told = JSON.parse(header)[0].message
            // Lines for the log are no writes of their own here. A payment with the id p1 is noted
            // as "payments p1"; a change without an id goes by its status.
            const isWrite = (method === 'insert' && table !== 'activity_log') || method === 'update'
            if (isWrite) write = `${table} ${value.id ?? value.status}`
            return request
          }
        },
      },
    )
    return request
  }
  return { state, db: { from } }
})

// Vitest moves these mocks above the imports, which is why `server` has to come from `vi.hoisted`:
// a plain constant would not exist yet.
vi.mock('../shared/business/backend.ts', () => ({ BUSINESS_ID: 'demo', db: server.db }))
vi.mock('../shared/ui/layers/toast.ts', () => ({ showToast: () => undefined }))

import { tick } from '../shared/business/collections.ts'
import type { JobRecord } from '../shared/business/records/job.ts'
import { findJob, records } from '../shared/business/store.ts'
import { passedOn, refusedMoney, send, sendUnsent, unsentWrites, type Write } from './unsent.ts'

const OFFLINE: Answer = { status: 0, error: { code: '', message: 'Failed to fetch' } }
const BROKEN: Answer = { status: 500, error: { code: 'XX000', message: 'broken' } }
const FORBIDDEN: Answer = { status: 403, error: { code: '42501', message: 'You may not do this.' } }
const DUPLICATE: Answer = { status: 409, error: { code: '23505', message: 'duplicate key "payments_pkey"' } }
const DONE: Answer = { status: 201, data: [{ id: 'row' }] }
const OF_ANOTHER: Answer = { status: 200, data: [] }

const payment = (id: string, jobId = 'a') =>
  ({ kind: 'insert', table: 'payments', id, jobId, row: { id, job_id: jobId, amount: 5 } }) as Write
/**
 * The id is the status it leads to, so `left()` reads as the steps that still wait.
 */
const step = (from: string, to: string): Write => ({ kind: 'status', id: to, jobId: 'a', from, to })
const left = () => unsentWrites().map(({ id }) => id)

beforeEach(async () => {
  // A refusal is final and holds up no later write, so one pass empties the queue. Refused
  // payments move to a list of their own, which `passedOn` then clears.
  server.state.answer = () => FORBIDDEN
  await sendUnsent()
  for (const { id } of refusedMoney()) passedOn(id)
  server.state.asked.length = 0
})

it.each<[string, Answer, string, string[]]>([
  ['is stored', DONE, 'stored', []],
  ['counts as stored when only its first answer was lost', DUPLICATE, 'stored', []],
  ['stays without an answer', OFFLINE, 'kept', ['p1']],
  ['stays when somebody on the way answers', OF_ANOTHER, 'kept', ['p1']],
  ['stays when the server fails', BROKEN, 'kept', ['p1']],
  ['is not repeated once it was refused', FORBIDDEN, 'refused', []],
])('a write %s', async (_, answer, outcome, kept) => {
  server.state.answer = () => answer
  expect(await send(payment('p1'))).toBe(outcome)
  expect(left()).toEqual(kept)
})

it('writes of one job never overtake each other, and hold up no other job', async () => {
  // p1 fails and blocks job a, so p2 is kept without being asked for, although it would succeed.
  // Job b is not blocked, and q1 is stored.
  server.state.answer = (write) => (write === 'payments p1' ? BROKEN : DONE)
  expect(await send(payment('p1'))).toBe('kept')
  expect(await send(payment('p2'))).toBe('kept')
  expect(await send(payment('q1', 'b'))).toBe('stored')
  expect(left()).toEqual(['p1', 'p2'])

  server.state.asked.length = 0
  server.state.answer = () => DONE
  await sendUnsent()
  expect(server.state.asked).toEqual(['payments p1', 'payments p2'])
})

it('a receipt goes the way of its payment', async () => {
  server.state.answer = () => OFFLINE
  await send(payment('p1'))
  await send({ ...payment('receipt'), needs: 'p1' })
  // This needs the receipt, not the payment itself. Refusing p1 drops the receipt, and that drops
  // the line in the same pass, because what is needed stands earlier in the queue.
  await send({ ...payment('line'), needs: 'receipt' })
  server.state.answer = (write) => (write === 'payments p1' ? FORBIDDEN : DONE)
  await sendUnsent()
  expect(left()).toEqual([])
  expect(server.state.asked).not.toContain('payments line')
  // The customer has paid: nobody may lose sight of that.
  expect(refusedMoney()).toMatchObject([{ id: 'p1', row: { amount: 5 }, reason: 'You may not do this.' }])
  passedOn('p1')
  expect(refusedMoney()).toEqual([])
})

it('a job owes what the receipts that wait have added, once', async () => {
  const job = { id: 'a', jobNumber: '007', total: 150, charges: [], payments: [] } as unknown as JobRecord
  records.jobs.replace([job], tick())
  server.state.answer = () => OFFLINE
  const row = { id: 'p1', job_id: 'a', adjustments: [{ id: 'hair', description: 'Pet hair', amount: 40 }] }
  await send({ kind: 'insert', table: 'invoices', id: 'receipt p1', jobId: 'a', row })
  // Sending p2 lays the waiting receipt over the job a second time. The charge replaces the one
  // with its id, so the total stays 150 + 40 = 190 and doesn't become 230.
  await send(payment('p2'))
  expect(findJob('a')).toMatchObject({ total: 190, charges: [{ id: 'hair', kind: 'site', amount: 40 }] })
})

it('when the job moved on elsewhere, the steps that followed from here are dropped with the first', async () => {
  server.state.answer = () => OFFLINE
  await send(step('Confirmed', 'In Progress'))
  await send(step('In Progress', 'Completed'))
  expect(left()).toEqual(['In Progress', 'Completed'])
  // For a step, no changed row means that the job no longer stands where the step began. That is a
  // refusal, whereas the same answer to an insert leaves it waiting.
  server.state.answer = () => ({ status: 200, data: [] })
  await sendUnsent()
  expect(left()).toEqual([])
})

it('a report does not go out for a job whose completion was refused', async () => {
  server.state.answer = () => OFFLINE
  await send(step('In Progress', 'Completed'))
  // Carries no `needs`: a report is dropped with a refused step because it belongs to the same
  // job.
  expect(await send({ kind: 'report', id: 'report', jobId: 'a' })).toBe('kept')
  server.state.answer = () => FORBIDDEN
  await sendUnsent()
  expect(left()).toEqual([])
})

it('of notes that wait only the last ones are sent', async () => {
  server.state.answer = () => OFFLINE
  await send({ kind: 'notes', id: 'n1', jobId: 'a', notes: 'Gate' })
  await send({ kind: 'notes', id: 'n2', jobId: 'a', notes: 'Gate code 12' })
  expect(left()).toEqual(['n2'])
})

it.each([
  [1, /— Paid$/],
  [30, /— Paid \(Wed, Jun 10, 11:50 PM\)$/],
])('the log reads of what is sent %i minutes later when it was, if that says more', async (minutes, line) => {
  // Only the date is faked, so the time limits of the sending still run on real timers. Thirty
  // minutes after 11:50 PM it is already Thursday, so the line names the day as well as the time;
  // one minute is under the limit of five and adds nothing.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-10T23:50-04:00') })
  // The line is made from the job as found when sending; without a job in the store none would be
  // written.
  records.jobs.replace([{ id: 'a', jobNumber: '007', name: 'Wash', payments: [] } as unknown as JobRecord], tick())
  server.state.answer = () => OFFLINE
  await send({ ...payment('p1'), log: 'Paid' })
  vi.setSystemTime(Date.now() + minutes * 60_000)
  server.state.answer = () => DONE
  await sendUnsent()
  expect(server.state.told).toMatch(line)
  vi.useRealTimers()
})
