/*
 * Tests the preference rules through the single import of prefs.ts. Most tables pair a stored
 * value with the fields in which the result differs from the defaults, so an empty object there
 * means that the defaults come back whole. The booking tests set a public origin that outlives a
 * single test and is cleared after each.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { setPublicOrigin } from '../messages/public-origin.ts'
import * as TovrenaPrefs from './prefs.ts'

const defaults = TovrenaPrefs.CAL_DEFAULTS

describe('calendar', () => {
  // The unreadable start "8:00" takes the good end "17:00" down with it, while the step is still
  // kept and turned into a number.
  it.each([
    ['nothing', undefined, {}],
    [
      'a default view that is not shown',
      { views: ['map', 'day'], default_view: 'agenda' },
      { views: ['day', 'map'], default_view: 'day' },
    ],
    [
      'a one-digit hour and a step as text',
      { hours: { start: '8:00', end: '17:00', step: '15' } },
      { hours: { start: '07:00', end: '19:00', step: 15 } },
    ],
    ['hours that end before they start', { hours: { start: '17:00', end: '08:00' } }, {}],
    ['work days as texts', { work_days: ['1', '2'] }, {}],
    ['work days out of order', { work_days: [5, 0, 9] }, { work_days: [0, 5] }],
    ['revenue hidden by a truthy value', { hide_revenue: 1 }, {}],
  ])('merges %s', (_, stored, changed) => {
    // The spread replaces hours as a whole, so a row that changes them has to give all three
    // fields.
    expect(TovrenaPrefs.mergeCalendar(stored)).toEqual({ ...defaults, ...changed })
  })
  it('names everything that is wrong with a draft', () => {
    // Views, work days, hours and step are each missing, which makes four; the default view is not
    // judged without views.
    expect(TovrenaPrefs.validateCalendar(null)).toHaveLength(4)
    expect(TovrenaPrefs.validateCalendar({ ...defaults, views: ['day'] })).toEqual([
      'The default view must be one of the shown views.',
    ])
    expect(TovrenaPrefs.validateCalendar(defaults)).toEqual([])
  })
  it('makes slots from the first hour up to the last', () => {
    const slots = TovrenaPrefs.timeSlots()
    // Twelve hours in steps of 30 minutes make 24 slots, and 7:00 PM is not among them.
    expect([slots.length, slots[0], slots.at(-1)]).toEqual([24, '7:00 AM', '6:30 PM'])
    // One time inside a slot, one before the first, one that cannot be read and one after the
    // last.
    const found = ['7:45 AM', '6:00 AM', 'soon', '11:00 PM'].map((time) => TovrenaPrefs.slotForTime(time, slots))
    expect(found).toEqual(['7:30 AM', '7:00 AM', '7:00 AM', '6:30 PM'])
    expect(TovrenaPrefs.slotForTime('7:00 AM', [])).toBeNull()
  })
  // Months count from 0: the first date is a Sunday in November whose week began on a Monday in
  // October. Starting on Sunday, the same day opens its own week and loses only its time of day.
  // The last date is a Monday already and stays.
  it.each([
    ['mon', new Date(2026, 10, 1, 15), new Date(2026, 9, 26)],
    ['sun', new Date(2026, 10, 1, 15), new Date(2026, 10, 1)],
    ['mon', new Date(2026, 2, 9), new Date(2026, 2, 9)],
  ])('a week that starts on %s', (start, date, first) => expect(TovrenaPrefs.weekStartDate(date, start)).toEqual(first))
})

it.each([
  [{ thousands: '.', decimal: '.' }, {}],
  [
    { thousands: '', time: '24h', timezone: 'Europe/London' },
    { thousands: '', time: '24h', timezone: 'Europe/London' },
  ],
  [{ timezone: 'A'.repeat(65), date_order: 'xyz' }, {}],
])('merges the locale %o', (stored, changed) => {
  // toEqual takes a missing key and an undefined one for the same, so the refused time zone needs
  // no mention in its row.
  expect(TovrenaPrefs.mergeLocale(stored)).toEqual({ ...TovrenaPrefs.LOCALE_DEFAULTS, ...changed })
})

describe('text templates', () => {
  const template = (key: string, body = 'Hello') => ({ key, name: key, body })
  const keys = (templates: unknown) => TovrenaPrefs.mergeJob({ templates }).templates.map(({ key }) => key)
  it('keeps ten at most, each key once, and always "On my way"', () => {
    const many = Array.from({ length: 11 }, (_, n) => template(`t${n}`))
    // Null brings the default templates, while an empty list keeps only the one that is required.
    expect(keys(null)).toEqual(['omw', 'late', 'done'])
    expect(keys([])).toEqual(['omw'])
    // The second "a" repeats a key and "b" has a blank message, so both go.
    expect(keys([template('omw'), template('a'), template('a', 'other'), template('b', ' ')])).toEqual(['omw', 'a'])
    // None of the eleven is "omw", so it is put in front and takes one of the ten places, which
    // leaves nine.
    expect(keys(many)).toEqual(['omw', ...many.slice(0, 9).map(({ key }) => key)])
  })

  const values = { first_name: 'Ann', business: 'Shine & Co', address: '1 Elm St', service: 'Wash' }
  const omw = TovrenaPrefs.TEMPLATE_DEFAULTS[0]!.body
  // An empty placeholder takes the words leading up to it along, so "at {time} on {date}"
  // vanishes, but the "on" of "on time" stays. Unknown names such as {eta} remain as written, even
  // {constructor}, which objects inherit. A value is put in literally: {service} inside a name is
  // not filled again, and $& has none of its meaning in String.replace.
  it.each([
    [omw, {}, "Hi Ann, this is Shine & Co. We're on our way to 1 Elm St."],
    [omw, { address: ' ', first_name: null }, "Hi, this is Shine & Co. We're on our way."],
    ['{first_name} {eta} {constructor}', {}, 'Ann {eta} {constructor}'],
    ['Hi {first_name}, {service}!', { first_name: '{service} $& $1' }, 'Hi {service} $& $1, Wash!'],
    ['See you at {time} {date}.', {}, 'See you.'],
    ['Your {service} at {time} on {date}.', {}, 'Your Wash.'],
    ['Your {service} at {time} on {date}.', { time: '9:00 AM' }, 'Your Wash at 9:00 AM.'],
    ['We are at {address} {date} on time.', {}, 'We are at 1 Elm St on time.'],
    ['Your {service} today', { service: '' }, 'Your today'],
    ['{date} is fine  for us', {}, 'is fine  for us'],
  ])('fills %o with %o', (body, changed, text) => {
    expect(TovrenaPrefs.fillTemplate(body, { ...values, ...changed })).toBe(text)
  })
})

// Tells a stored 0 from null, which Number would make 0 as well. 45 is a number, but not one of
// the choices.
it.each([
  [0, 0],
  ['30', 30],
  [null, 14],
  ['', 14],
  [undefined, 14],
  [45, 14],
])('an estimate stored valid for %o days is valid for %o', (stored, days) => {
  expect(TovrenaPrefs.mergeProposal({ valid_days: stored }).valid_days).toBe(days)
})

describe('booking page', () => {
  afterEach(() => setPublicOrigin(''))
  it('keeps only links and ids that are safe to put into the page', () => {
    // The quote spoils the link, the spaces around the pixel id are trimmed, the tag is raised to
    // upper case, and 0 does not close the page.
    const raw = { redirect_url: 'https://x.io/"onload=', meta_pixel_id: ' 12345 ', google_tag_id: 'aw-ab12', open: 0 }
    expect(TovrenaPrefs.mergeShop(raw)).toEqual({
      open: true,
      redirect_url: '',
      meta_pixel_id: '12345',
      google_tag_id: 'AW-AB12',
    })
    expect(TovrenaPrefs.mergeShop({ google_tag_id: 'G-ABC' }).google_tag_id).toBe('')
    // The two ids bring no message, as they are tidied before they are checked.
    expect(TovrenaPrefs.validateShop(raw)).toEqual(['The redirect must be a full https:// link.'])
  })
  it('links to the page of the business', () => {
    // The slash at the end must not be doubled in the link.
    setPublicOrigin('https://tovrena.test/')
    const url = TovrenaPrefs.bookingUrl('a b&c')
    expect(url).toBe('https://tovrena.test/booking/?b=a%20b%26c')
    // The quote and the ampersand are escaped, or the quote would end the src attribute early.
    expect(TovrenaPrefs.embedCode(`${url}&x="`)).toContain(
      'src="https://tovrena.test/booking/?b=a%20b%26c&amp;x=&quot;"',
    )
  })

  const question = (id: string, more = {}) => ({ id, label: `Question ${id}`, ...more })
  it('drops a choice without two different options and a repeated id', () => {
    // "a" falls because its options differ only in case. The first "b" has an unknown type and
    // becomes a text question without options, and its required of 1 does not count as true.
    const { questions } = TovrenaPrefs.mergeForms({
      questions: [
        question('a', { type: 'choice', options: ['Yes', 'yes '] }),
        question('b', { type: 'odd', required: 1, options: ['x'] }),
        question('b'),
        question('c', { type: 'choice', options: ['Yes', 'No'], required: true }),
      ],
    })
    expect(questions).toEqual([
      { id: 'b', label: 'Question b', type: 'text', required: false, options: [] },
      { id: 'c', label: 'Question c', type: 'choice', required: true, options: ['Yes', 'No'] },
    ])
    // A space is no answer; "b" has none either, but is not required.
    expect(TovrenaPrefs.missingRequired(questions, { c: ' ' })).toEqual(['c'])
    const answers = TovrenaPrefs.collectAnswers(questions, { c: ' No ', b: '' })
    expect(TovrenaPrefs.answersNote(answers)).toBe('Booking answers:\n- Question c: No')
  })
  // The blank option is left out of the count, so the first row passes. "Yes" and "yes " bring
  // only the message about too few options, because equal ones are reported just when nothing else
  // is wrong.
  it.each([
    [['Yes', ' ', 'No'], ''],
    [['Yes', 'yes '], 'A multiple-choice question needs at least 2 different options.'],
    [['Yes', 'No', 'yes'], 'Two options are the same.'],
    [Array.from({ length: 9 }, (_, at) => `Option ${at}`), 'Up to 8 options.'],
    [['No', 'x'.repeat(61)], 'Options up to 60 characters.'],
  ])('refuses options that it could not keep: %j', (options, problem) => {
    const questions = [question('a', { type: 'choice', options })]
    // Joining all messages makes a second, unexpected one fail the test too.
    expect(TovrenaPrefs.validateForms({ questions }).join()).toBe(problem)
  })
})
