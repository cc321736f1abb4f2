/*
 * Checks what the console search finds, how it scores and words the results, and how `comingFirst`
 * orders jobs around a given day.
 */
import { expect, it } from 'vitest'
import { comingFirst, searchAdmin } from './search.ts'

const customers = [
  { key: 'id:1', name: 'Jabari Cole', email: '', phone: '(404) 555-0142' },
  { key: 'ann@x.test', name: 'Ann José-Abel', email: 'ann@x.test', phone: null },
]
const jobs = [
  {
    jobNumber: '004',
    service: 'Abrasive Wash',
    customer: { name: 'Ann' },
    date: new Date(2026, 2, 5),
    status: 'Confirmed',
  },
  { jobNumber: '404', service: 'Wax', customer: null, date: new Date('x'), status: '' },
]

// "ab" begins a word in "Abrasive" and scores 2, but is inside "Jabari" and follows a hyphen in
// "José-Abel", which score 1. A phone match scores 2, so "404" puts the customer before the job of
// that number.
it.each([
  ['a', []],
  ['  ', []],
  ['ab', ['004 2', 'id:1 1', 'ann@x.test 1']],
  ['JOSE', ['ann@x.test 2']],
  ['cole', ['id:1 2']],
  ['555-01', ['id:1 2']],
  ['404', ['id:1 2', '404 2']],
  ['#004', ['004 2']],
  ['42', []],
])('%o finds %o', (query, found) => {
  expect(searchAdmin(query, customers, jobs).map(({ key, score }) => `${key} ${score}`)).toEqual(found)
})

it('tells customers and jobs in one line each, leaving out what is missing', () => {
  const texts = (query: string) => searchAdmin(query, customers, jobs).map(({ title, subtitle }) => [title, subtitle])
  expect(texts('ann')).toEqual([
    ['Ann José-Abel', 'ann@x.test'],
    ['#004 · Abrasive Wash', 'Ann · Mar 5 · Scheduled'],
  ])
  // An invalid date and an empty status leave no text behind, not even a separator.
  expect(texts('wax')).toEqual([['#404 · Wax', '']])
})

it('gives the twenty best, whatever their place in the list', () => {
  // The five "Abby" stand last but match at a word start, so they come first; "Crabb" follows from
  // key 0 until the default limit of 20.
  const many = Array.from({ length: 30 }, (_, n) => ({ key: `${n}`, name: n < 25 ? 'Crabb' : 'Abby' }))
  const found = searchAdmin('ab', many, null)
  expect([found.length, found[0]?.key, found[5]?.key]).toEqual([20, '25', '0'])
})

it('puts what is to be done before what was done, each from today on', () => {
  const today = new Date(2026, 2, 5)
  const jobs = [new Date(2025, 0, 1), new Date(2026, 2, 4), null, new Date(2026, 2, 5), new Date(2027, 0, 1)]
  const order = comingFirst(
    jobs.map((date, place) => ({ date, place })),
    today,
  )
  // Today's job is 0 away and leads, then 2027, the undated one, yesterday and 2025.
  expect(order.map(({ place }) => place)).toEqual([3, 4, 2, 1, 0])
})
