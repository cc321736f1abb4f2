/*
 * Checks the two halves of editing a shift: which columns an edit sends, and which times are
 * refused. The first tests put a stored shift into a form, change fields and look at the columns
 * that come out, so they cover formOf, columnsOf and TOGETHER as they work within Changes. The
 * last one gives timesFault a shift, its neighbors and a fixed present, and expects the exact
 * message or an empty one.
 */
import { expect, it } from 'vitest'
import { Changes } from '../../../shared/rules/values/changes-since.ts'
import { columnsOf, formOf, type ShiftForm, TOGETHER, timesFault } from './shift-change.ts'

/**
 * Reads 8:00 AM to 4:30 PM on the business's clock. The odd seconds matter: the form holds only
 * minutes, so a field sent without need would show up as a time that lost its seconds.
 */
const stored = { clock_in: '2026-10-26T12:00:41Z', clock_out: '2026-10-26T20:30:07Z', hourly_rate: '18.00' }
/**
 * Ends at 5:00 PM a day later, so the form already says 17:00. Setting that again must not pull
 * the end back to the first day.
 */
const long = { ...stored, clock_out: '2026-10-27T21:00:07Z' }
const editOf = (shift: Parameters<typeof formOf>[0]) =>
  new Changes(formOf(shift), { columns: columnsOf, together: TOGETHER })

// Each row has a name, the fields changed, the columns expected and, if needed, another stored
// shift. An end earlier than the start falls on the next day. When the clocks go back, 01:30 means
// the first of the two, but 01:55 the second if the shift began at the second 01:40. A skipped
// 02:30 becomes 07:30 UTC, which the clock shows as 3:30.
it.each<[string, Partial<ShiftForm>, object, typeof stored?]>([
  ['nothing', {}, {}],
  ['only the rate', { rate: 2050 }, { hourly_rate: 20.5 }],
  ['only the rate of a shift longer than a day', { rate: null, out: '17:00' }, { hourly_rate: null }, long],
  ['the clock-out', { out: '17:00' }, { clock_out: '2026-10-26T21:00:00.000Z' }],
  ['the clock-in', { in: '07:45' }, { clock_in: '2026-10-26T11:45:00.000Z' }],
  ['the day', { date: '2026-10-27' }, { clock_in: '2026-10-27T12:00:00.000Z', clock_out: '2026-10-27T20:30:00.000Z' }],
  [
    'a clock-out after midnight',
    { in: '22:00', out: '01:30' },
    { clock_in: '2026-10-27T02:00:00.000Z', clock_out: '2026-10-27T05:30:00.000Z' },
  ],
  ['a clock-out taken away', { out: '' }, { clock_out: null }],
  ['a shift of no length', { out: '08:00' }, { clock_out: stored.clock_in }],
  [
    'the night the clocks go back',
    { date: '2026-10-31', in: '22:00', out: '01:30' },
    { clock_in: '2026-11-01T02:00:00.000Z', clock_out: '2026-11-01T05:30:00.000Z' },
  ],
  [
    'a shift within the hour that the clocks skip',
    { date: '2026-03-08', in: '01:45', out: '02:30' },
    { clock_in: '2026-03-08T06:45:00.000Z', clock_out: '2026-03-08T07:30:00.000Z' },
  ],
  [
    'a clock-out in the hour that the clocks skip',
    { date: '2026-03-07', in: '22:00', out: '02:30' },
    { clock_in: '2026-03-08T03:00:00.000Z', clock_out: '2026-03-08T07:30:00.000Z' },
  ],
  [
    'a clock-out in the hour that the clocks show again',
    { in: '01:40', out: '01:55' },
    { clock_out: '2026-11-01T06:55:00.000Z' },
    { ...stored, clock_in: '2026-11-01T06:40:10Z', clock_out: '2026-11-01T09:00:00Z' },
  ],
])('sends %s', (_, change, expected, shift = stored) => {
  const edit = editOf(shift)
  Object.assign(edit.form, change)
  expect(edit.columns()).toEqual(expected)
})

it('a new start leaves the clock-out that came meanwhile, and one that is put back is the old one to the second', () => {
  const edit = editOf({ ...stored, clock_out: null })
  edit.form.in = '07:45'
  // Brings in a newer stored shift during the edit: the untouched clock-out follows it, while the
  // start typed before stays.
  edit.take(formOf(stored))
  const early = '2026-10-26T11:45:00.000Z'
  expect(edit.form.out).toBe('16:30')
  expect(edit.columns()).toEqual({ clock_in: early })
  edit.take(formOf({ ...stored, clock_in: early }))
  // The early start is the stored one by now, so 08:00 is a change again. It has to come back as
  // 12:00:41 UTC, not as the full minute.
  edit.form.in = '08:00'
  expect(edit.columns()).toEqual({ clock_in: stored.clock_in })
})

it.each([
  ['beside another', ['16:30', '18:00'], ''],
  [
    'over the end of another',
    ['16:00', '18:00'],
    'This person has a shift at that time: Mon, Oct 26, 8:00 AM – 4:30 PM.',
  ],
  ['of one that overlapped before', ['16:00', '18:00'], '', ['15:00', '18:00']],
  ['without a length', ['18:00', '18:00'], ''],
  ['of somebody on the clock', ['21:00', '23:00'], 'This person has a shift at that time: Mon, Oct 26, 6:30 PM – now.'],
  ['that still goes on', ['18:00', null], '', ['18:00', '19:00']],
  [
    'that would end later',
    ['18:00', '20:00'],
    "A shift can't lie ahead. Leave the clock-out blank while the person still works.",
    ['18:00', '19:00'],
  ],
  ['without a length, to approve', ['18:00', '18:00'], 'The clock-out has to be after the clock-in.', undefined, true],
  ['without an end, to approve', ['18:00', null], 'The clock-out has to be after the clock-in.', undefined, true],
])('a shift %s', (_, times, fault, former?: string[], approves = false) => {
  const on = ([clock_in, clock_out]: (string | null)[]) => ({
    clock_in: `2026-10-26T${clock_in}-04:00`,
    clock_out: clock_out && `2026-10-26T${clock_out}-04:00`,
  })
  // One neighbor is over at 4:30 PM, the other began at 6:30 PM and is still open at 7:00 PM, the
  // present of these tests. An open shift has no end to stay clear of, so even 9:00 PM collides
  // with it.
  const others = [on(['08:00', '16:30']), on(['18:30', null])]
  const now = '2026-10-26T19:00-04:00'
  // The former times matter because an overlap that was there before is let through, so that such
  // a shift can still be corrected. An end after the present is refused even then.
  expect(timesFault(on(times), { others, before: former && on(former), approves, now })).toBe(fault)
})
