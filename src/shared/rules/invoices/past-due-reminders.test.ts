/*
 * Checks the past-due reminder rules from three sides: stored preferences laid over the defaults,
 * the typed form turned into preferences or messages, and reminder rows condensed into one line.
 * Each table row is a case of its own, and the expected sentences are compared to the letter, so a
 * change of wording in the rules has to be made here as well.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaPastDue from './past-due-reminders.ts'

// A bad value costs just its own field: 12 sends exceed 10, 2.5 isn't whole and 'true' is text, so
// each falls back. Zero is valid for first_after_days, and the unknown key `extra` is dropped.
it.each([
  [null, {}],
  [[{ enabled: true }], {}],
  ['on', {}],
  [{ enabled: 'true', max_sends: 12, every_days: 2.5, channel: 'fax' }, {}],
  [
    { enabled: true, first_after_days: 0, channel: 'both', extra: 1 },
    { enabled: true, first_after_days: 0, channel: 'both' },
  ],
])('stored %o changes the defaults by %o', (stored, changes) =>
  expect(TovrenaPastDue.merge(stored)).toEqual({ ...TovrenaPastDue.DEFAULTS, ...changes }),
)

describe('form', () => {
  it('reads whole numbers as typed', () => {
    const form = { enabled: true, first_after_days: '007', every_days: ' 5 ', max_sends: '10', channel: 'fax' }
    expect(TovrenaPastDue.build(form)).toEqual({
      prefs: { enabled: true, first_after_days: 7, every_days: 5, max_sends: 10, channel: 'email' },
      errors: {},
    })
  })
  it('names every wrong field', () => {
    expect(TovrenaPastDue.build({ first_after_days: '1000', every_days: '1.5', max_sends: '0' })).toEqual({
      prefs: null,
      errors: {
        first_after_days: 'Enter whole days from 0 to 90.',
        every_days: 'Enter whole days from 1 to 90.',
        max_sends: 'Enter a whole number from 1 to 10.',
      },
    })
    // A field that is absent counts as wrong, like an empty one. The keys come in the order in
    // which `build` reads the fields.
    expect(Object.keys(TovrenaPastDue.build({ every_days: '-1', max_sends: '3' }).errors)).toEqual([
      'first_after_days',
      'every_days',
    ])
  })
})

describe('history', () => {
  // Dates are bare text such as '11-30', because the formatter passed below returns them
  // unchanged.
  const row = (status: string, created_at: string, detail = '', channel = 'email', n = 1) => ({
    status,
    created_at,
    detail,
    channel,
    n,
  })
  // Where two rows share a date, the higher `n` is the newer, hence "latest: no phone". The last
  // case cuts a long reason to 79 characters, "email" and 37 times " x", before the ellipsis.
  it.each([
    ['', []],
    ['', [row('', '11-30')]],
    ['Reminders: none sent. 1 skipped: no email.', [row('skipped', '11-30', 'email: no email')]],
    [
      'Reminders: 2 sent, last 11-30 by email. 1 skipped: no email.',
      [row('sent', '11-23'), row('skipped', '11-16', 'email: no email'), row('sent', '11-30')],
    ],
    [
      'Reminders: 1 sent, last 11-30 by email (text not sent: text not connected).',
      [row('sent', '11-30', 'sms: not connected', 'both')],
    ],
    ['Reminders: 1 sent, last 11-30 by email and text.', [row('sent', '11-30', '', 'both')]],
    ['Reminders: 1 sent, last 11-30 by email.', [row('sent', '11-30', 'email: bounced')]],
    [
      'Reminders: none sent. 2 skipped (latest: no phone). 1 failed. 1 in progress.',
      [
        row('skipped', '11-30', 'no address', 'sms', 1),
        row('skipped', '11-30', 'sms :  no   phone;', 'sms', 2),
        row('failed', '11-29'),
        row('claimed', '11-28'),
      ],
    ],
    [`Reminders: none sent. 1 failed: email${' x'.repeat(37)}….`, [row('failed', '1', `email:${' x'.repeat(60)}`)]],
  ])('%s', (line, rows) => expect(TovrenaPastDue.summary(rows, (at) => at)).toBe(line))
})
