/*
 * Exercises the rule that an answer counts only for records not read or written since its tick was
 * taken. The tests take ticks early and deliver their answers late, after writes, removals or
 * newer reads. They then compare the list's content and order, and in places the identity of the
 * objects.
 */
import { expect, it } from 'vitest'
import { Records, tick } from './collections.ts'

const record = (id: string, status = 'old') => ({ id, status })
const shown = (records: Records<{ id: string; status: string }>) =>
  records.list.map(({ id, status }) => `${id} ${status}`)

it('keeps a record its object over reloads', () => {
  const jobs = new Records()
  jobs.replace([record('a')], tick())
  const open = jobs.get('a')
  jobs.replace([record('b'), record('a', 'new')], tick())
  // `toBe` compares identity: the reload must copy its fields into the object an open screen
  // already holds.
  expect(jobs.get('a')).toBe(open)
  expect(shown(jobs as never)).toEqual(['b old', 'a new'])
})

it('lets no late answer overrule what was written or read after it was asked for', async () => {
  const jobs = new Records<{ id: string; status: string }>()
  jobs.replace(
    ['changed', 'gone', 'read again'].map((id) => record(id)),
    tick(),
  )
  // Both ticks are taken before the changes below, which makes the two answers at the end late
  // ones.
  const all = tick()
  const one = tick()

  // The work runs at once, but the record counts as being written until the promise is awaited. So
  // even the answer with a newer tick on the next line cannot undo it.
  const written = jobs.write('changed', async () => Object.assign(jobs.get('changed')!, { status: 'new' }))
  jobs.take([record('changed')], tick())
  expect(jobs.get('changed')?.status).toBe('new')
  await written
  jobs.take([record('read again', 'new')], tick())
  jobs.take([record('made meanwhile', 'new')], tick())
  jobs.remove('gone')

  jobs.replace(
    ['changed', 'gone', 'read again'].map((id) => record(id)),
    all,
  )
  jobs.take([record('gone'), record('read again')], one)
  // 'made meanwhile' is missing from the full answer but is newer than it, so it stays, behind the
  // rest.
  expect(shown(jobs)).toEqual(['changed new', 'read again new', 'made meanwhile new'])
})

it('keeps what happens while a long answer is taken in portions', () => {
  const jobs = new Records<{ id: string; status: string }>()
  const all = ['changed', 'gone', 'left out'].map((id) => record(id))
  jobs.replace(all, tick())
  const answer = jobs.replacement(tick())
  answer.add(['changed', 'gone', 'new'].map((id) => record(id)))
  jobs.take([record('changed', 'new'), record('new', 'newer'), record('made meanwhile')])
  jobs.remove('gone')
  // Still the old list with what happened since: 'changed', 'left out', 'new' and 'made
  // meanwhile'. The portion added so far does not show before `finish`.
  expect(jobs.list).toHaveLength(4)
  answer.add([record('last')])
  answer.finish()
  expect(shown(jobs)).toEqual(['changed new', 'new newer', 'last old', 'made meanwhile old'])
  expect(['gone', 'left out'].map((id) => jobs.get(id))).toEqual([undefined, undefined])
  // The portion brought a different object for 'new' than the one taken meanwhile; the list and
  // the lookup by id must agree on the latter.
  expect(jobs.get('new')).toBe(jobs.list[1])
})

it('what the answer for some records lacks is gone, unless it was written later', () => {
  const events = new Records<{ id: string; status: string }>()
  events.replace(
    ['changed', 'gone', 'newer', 'other'].map((id) => record(id)),
    tick(),
  )
  const asked = tick()
  events.take([record('newer', 'new')])
  // 'newer' is missing from the answer too, but was read after `asked`, so it stays; 'other' stays
  // because it was not among the ids.
  events.takeOf(['changed', 'gone', 'newer', 'never here'], [record('changed', 'new')], asked)
  expect(shown(events)).toEqual(['changed new', 'newer new', 'other old'])
})

it('what the newest full answer lacks is gone for older ones too, and nothing is there twice', () => {
  const events = new Records<{ id: string; status: string }>('first')
  const [older, newer] = [tick(), tick()]
  events.replace([record('a')], newer)
  events.replace([record('a'), record('deleted')], older)
  // No tick of its own is kept for 'deleted'; the tick of the newest full answer is what turns it
  // away.
  events.take([record('deleted')], older)
  expect(shown(events)).toEqual(['a old'])
  events.take([record('b'), record('b')])
  expect(shown(events)).toEqual(['b old', 'a old'])
})

it('what others change has the place among the rest that a new page gives it', () => {
  const events = new Records<{ id: string; status: string }>('last', (a, b) => a.status.localeCompare(b.status))
  events.take([record('moved', '1'), record('other', '2')])
  // Nothing is added here, so the list has to be sorted again just because a known record changed.
  events.take([record('moved', '3')])
  expect(shown(events)).toEqual(['other 2', 'moved 3'])
})
