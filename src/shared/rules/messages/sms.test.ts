/*
 * Covers what customers read in texts and on the legal pages, and how a text's length turns into
 * billed parts. The expected strings are exact, so a change of wording has to be made here, too.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaSms from './sms.ts'

describe('phones', () => {
  it.each([
    ['555-123-4567', '+15551234567'],
    ['+1 555 123 4567', '+15551234567'],
    [15551234567, '+15551234567'],
    ['5551234', null],
    ['25551234567', null],
    ['+44 20 7946 0958', null],
    [null, null],
  ])('%o is texted as %o', (typed, e164) => expect(TovrenaSms.toE164(typed)).toBe(e164))

  it('shows the last ten digits, and what is too short as it stands', () => {
    expect(['+15551234567', '12345', null].map(TovrenaSms.displayPhone)).toEqual(['(555) 123-4567', '12345', ''])
  })
})

describe('templates', () => {
  it('fills once, drops keys without a value and leaves other braces alone', () => {
    // `{eta} $&` must come out as typed: inserted values are not searched for placeholders again,
    // and `$&` has no special meaning because the replacement is a function.
    const values = { first_name: '{eta} $&', eta: 5, gone: null }
    expect(TovrenaSms.fillTemplate('{first_name}|{eta}|{gone}|{unknown}|{constructor}|{Name}|{a1}', values)).toBe(
      '{eta} $&|5||||{Name}|{a1}',
    )
  })
})

describe('segments', () => {
  const a = (count: number) => 'a'.repeat(count)
  // A single text holds 160 characters, but parts of a longer one hold 153 each: 306 fill two, and
  // 307 need a third. The euro sign counts double, so 159 + 2 = 161. One character outside the
  // alphabet switches the whole text to limits of 70 and 67, counted in UTF-16 units, where the
  // car takes two: 68 + 2 = 70 still fits one.
  it.each([
    ['', 0, 0, false],
    [a(160), 160, 1, false],
    [a(161), 161, 2, false],
    [a(306), 306, 2, false],
    [a(307), 307, 3, false],
    [`${a(159)}€`, 161, 2, false],
    ['Ünïcode'.replace('ï', 'ì'), 7, 1, false],
    ['\f', 1, 1, true],
    [`${a(68)}🚗`, 70, 1, true],
    [`${a(69)}🚗`, 71, 2, true],
    [`🚗${a(132)}`, 134, 2, true],
    [`🚗${a(133)}`, 135, 3, true],
  ])('%o', (body, chars, segments, unicode) => expect(TovrenaSms.segments(body)).toEqual({ chars, segments, unicode }))
})

// Rounding comes before the split into hours, so 59.5 reads "1 h" and not "60 min". Whatever gives
// less than one minute is raised to one.
it.each([
  [0, '1 min'],
  ['soon', '1 min'],
  [-5, '1 min'],
  [59.5, '1 h'],
  ['75', '1 h 15 min'],
  [120, '2 h'],
])('an arrival in %o minutes reads %s', (minutes, label) => expect(TovrenaSms.etaLabel(minutes)).toBe(label))

describe('legal texts', () => {
  it('names the business and ends with whatever contact it has', () => {
    expect(TovrenaSms.legalText('terms', {})).toMatch(/^Terms of Service — This business\n\n.*\n\nQuestions\.$/s)
    const withPhone = TovrenaSms.legalText('terms', { name: 'Shine', phone: '555-0100' })
    expect(withPhone).toContain('help, or call 555-0100.')
    expect(withPhone).toMatch(/Questions: 555-0100\.$/)
    const privacy = TovrenaSms.legalText('privacy', { name: 'Shine', email: 'a@b.co', address: '1 Main St' })
    expect(privacy.split('\n\n')).toHaveLength(6)
    // Contact details take the place of the full stop here, while the terms put one after them.
    expect(privacy).toContain('your information: a@b.co · 1 Main St\n\n')
  })
})

// Null means that nothing is to be written. For a known customer a "no" leaves the stored consent
// alone; only a new one gets it recorded as false.
it.each([
  [true, null, { sms_marketing_opt_in: true }],
  [false, null, { sms_marketing_opt_in: false }],
  [true, { sms_marketing_opt_in: null }, { sms_marketing_opt_in: true }],
  [true, { sms_marketing_opt_in: true }, null],
  [false, { sms_marketing_opt_in: true }, null],
])('a booking answering %o for customer %o changes %o', (answer, existing, patch) =>
  expect(TovrenaSms.marketingOptIn(answer, existing)).toEqual(patch),
)

it.each([
  ['promotional', '10% off', '10% off Reply STOP to opt out.'],
  ['promotional', '10% off. rePly Stop to end.', '10% off. rePly Stop to end.'],
  ['promotional', '', ''],
  ['informational', 'Closed on Monday.', 'Closed on Monday.'],
])('a campaign (%s) with %o reads %o', (category, body, text) =>
  expect(TovrenaSms.campaignText(category, body)).toBe(text),
)
