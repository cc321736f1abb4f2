/*
 * Exercises the catalog rules from end to end: names, sales, the draft made from stored rows, its
 * validation and the writes that a save needs. Most of the later tests build a draft, change it in
 * place and compare it with the rows it came from. Sales are asked about a fixed day, so the
 * results do not depend on when the tests run.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaCatalog from './catalog.ts'

describe('names', () => {
  // The ampersand turns into a word before other signs become hyphens, and the accent is split
  // from its letter and dropped. Where nothing is left, the fallback word stands in; long names
  // end after 40 characters.
  it.each([
    ['Wheels & Tires', 'wheels-and-tires'],
    ['Café Détail', 'cafe-detail'],
    ['!!!', 'category'],
    [null, 'category'],
    ['x'.repeat(60), 'x'.repeat(40)],
  ])('slug of %o', (name, slug) => expect(TovrenaCatalog.slugify(name)).toBe(slug))

  it('finds a free slug', () => {
    // Counting starts at 2, so with the plain slug and '-2' taken, the next one tried is '-3'.
    expect(TovrenaCatalog.uniqueSlug('Full Detail', ['full-detail', 'full-detail-2'])).toBe('full-detail-3')
  })
  // 'constructor' would find an inherited member if the old names were looked up in a plain
  // object; it has to be read as an ordinary name.
  it.each([
    ['ceramic_coating-pro', 'Ceramic Coating Pro'],
    ['', 'Other'],
    ['full', 'Full Detail'],
    ['constructor', 'Constructor'],
  ])('category %o reads %s', (text, name) => expect(TovrenaCatalog.legacyName(text)).toBe(name))

  // A saved list with just a blank name still counts as the business's own, so it yields no types,
  // whereas an empty list or null falls back to the types of the rows.
  it.each([
    [
      [' Car ', 'SUV', '', 'Car'],
      ['Car', 'SUV'],
    ],
    [[' '], []],
    [[], ['Truck', 'Car']],
    [null, ['Truck', 'Car']],
  ])('vehicle types of %o', (saved, types) => {
    const rows = [
      { vehicle_type: 'Truck' },
      { vehicle_type: ' Car' },
      { vehicle_type: 'Truck' },
      { vehicle_type: null },
    ]
    expect(TovrenaCatalog.vehicleTypes(saved, rows)).toEqual(types)
  })
})

describe('sales', () => {
  // The regular price is 100 throughout. The last case starts and ends on the same day, which is a
  // valid sale of one day.
  it.each([
    [{ sale_price: '' }, null],
    [{ sale_price: '', sale_end: '2026-03-01' }, 'Add a sale price, or clear the dates.'],
    [{ sale_price: -1 }, 'Sale price must be 0 or more.'],
    [{ sale_price: 100 }, 'Sale price must be below the regular price.'],
    [{ sale_price: 90, sale_start: '2026-03-10', sale_end: '2026-03-01' }, "Ends can't be before Starts."],
    [{ sale_price: 90, sale_start: '2026-03-10', sale_end: '2026-03-10' }, null],
  ])('%o: %o', (item, error) => expect(TovrenaCatalog.saleError(item, 100)).toBe(error))

  it('is in effect by its dates, else by its switch', () => {
    const item = { sale_price: 90, sale_on: true, sale_start: '', sale_end: '' }
    const state = (changes: object, regular: number | '' = 100) =>
      TovrenaCatalog.saleState({ ...item, ...changes }, regular, '2026-03-10')
    expect(state({})).toEqual({ show: true, scheduled: false, onSale: true })
    // The switch is still on here, but once there is a date the dates decide, and the end was the
    // day before.
    expect(state({ sale_end: '2026-03-09' })).toEqual({ show: true, scheduled: true, onSale: false })
    expect(state({ sale_price: '' })).toEqual({ show: false, scheduled: false, onSale: false })
    // Without a regular price there is nothing for the sale to undercut, so it is not in effect
    // although its switch is on.
    expect(state({}, '').onSale).toBe(false)
  })
  // The switch is off in every case, so the dates alone start the sale. The last day still belongs
  // to it, and a sale price equal to the regular 100 never gets it going.
  it.each([
    [{ sale_end: '2026-03-10' }, 'Scheduled · on sale until Mar 10'],
    [{ sale_start: '2026-03-10' }, 'Scheduled · on sale now'],
    [{ sale_start: '2026-03-11', sale_end: '2026-04-02' }, 'Scheduled · starts Mar 11'],
    [{ sale_end: '2026-03-09' }, 'Scheduled · ended Mar 9'],
    [{ sale_end: '2026-03-10', sale_price: 100 }, 'Scheduled'],
  ])('a sale with %o reads "%s"', (dates, text) => {
    const sale = { sale_price: 90, sale_on: false, ...dates }
    expect(TovrenaCatalog.saleStatus(sale, 100, '2026-03-10')).toBe(text)
  })

  it('does not start by itself when its last date is cleared', () => {
    const item = { sale_price: 90, sale_on: true, sale_start: '2026-03-01', sale_end: '2026-03-09' }
    // Both calls change the same item, so their order matters: the end date still holds the
    // schedule after the first, and the second clears the last date.
    expect(TovrenaCatalog.setSaleDate(item, 'sale_start', '')).toMatchObject({ sale_on: true, sale_start: '' })
    expect(TovrenaCatalog.setSaleDate(item, 'sale_end', '').sale_on).toBe(false)
  })
})

/**
 * Listed against their sort order, and with a visibility that is not among the known ones, so that
 * a draft has to sort them and read 'odd' as public.
 */
const categories = [
  { id: 'C2', name: 'Wash', slug: 'wash', visibility: 'odd', sort_order: 1 },
  { id: 'C1', name: 'Detail', slug: 'detail', visibility: 'private', sort_order: 0 },
]
/**
 * The id doubles as the vehicle type, so services with different ids get different types unless
 * `changes` says otherwise.
 */
const service = (id: string, changes: object = {}) => ({
  id,
  category: 'detail',
  category_id: 'C1',
  package: 'Basic',
  vehicle_type: id,
  pricing: 'vehicle',
  price: 100,
  duration_minutes: 60,
  is_active: true,
  sort_order: 0,
  ...changes,
})
const draftOf = (services: ReturnType<typeof service>[], commissions?: TovrenaCatalog.CommissionRow[]) =>
  TovrenaCatalog.buildDraft(categories, services, [], commissions)
const firstPackage = (draft: TovrenaCatalog.CatalogDraft) => draft.categories[0]!.packages[0]!

describe('draft', () => {
  // In the first case 60 and 90 both occur twice, and 90 is the default, being the first to reach
  // two. Rows that agree with the default show null, and a duration of 0 counts as none.
  it.each([
    [[60, 90, 90, 60], 90, [60, null, null, 60]],
    [[60, 90], 60, [null, 90]],
    [[null, 0], null, [null, null]],
  ])('durations %o default to %o', (durations, common, shown) => {
    const pack = firstPackage(draftOf(durations.map((duration_minutes, n) => service(`s${n}`, { duration_minutes }))))
    expect([pack.duration, pack.rows.map((row) => row.duration)]).toEqual([common, shown])
  })

  it('sorts categories and gathers services from before categories by their text', () => {
    const old = { category_id: null, category: 'old_stuff' }
    // Service 'a' has no category id, but its text matches the slug of a stored category. 'b' and
    // 'c' share an unknown text and so land together in one new category, while 'd' has no text at
    // all and goes to 'Other'.
    const draft = draftOf([
      service('a', { category_id: null, category: 'wash', package: 'premium' }),
      service('b', old),
      service('c', { ...old, package: 'Other' }),
      service('d', { category_id: null, category: null }),
    ])
    expect(draft.categories.map((each) => [each.name, each.slug, each.packages.map((pack) => pack.name)])).toEqual([
      ['Detail', 'detail', []],
      ['Wash', 'wash', ['Premium Detail']],
      ['Old Stuff', 'old-stuff', ['Basic', 'Other']],
      ['Other', 'other', ['Basic']],
    ])
    expect(draft.categories.map((each) => each.visibility)).toEqual(['private', 'public', 'public', 'public'])
  })

  it('leaves mixed commission and tax alone until a value is typed', () => {
    // Service 'a' says nothing about tax and counts as taxable, which is what makes the package
    // mixed next to 'b'.
    const services = [service('a'), service('b', { taxable: false, sort_order: 1 })]
    const commissions = [{ service_id: 'a', commission_pct: '10' }]
    const draft = draftOf(services, commissions)
    const baseline = { categories, services, addons: [], commissions }
    const pack = firstPackage(draft)
    expect(pack).toMatchObject({ commissionMixed: true, commissionPct: null, taxableMixed: true, taxable: null })
    expect(TovrenaCatalog.diff(baseline, draft)).toMatchObject({ svcUpdates: [], commissionUpserts: [] })
    // Works on a copy, because the checks further down go on with the original draft and its two
    // rows.
    const added = structuredClone(draft)
    firstPackage(added).rows.push({ ...firstPackage(added).rows[0]!, id: 'new' })
    // A new row has no stored value to keep, so in a mixed package it is written as taxable.
    expect(TovrenaCatalog.diff(baseline, added).svcInserts).toMatchObject([{ taxable: true }])

    // Stands for typing a percent, which ends the mixed state. Service 'a' already has '10', equal
    // to 10 as a number, so just 'b' is written.
    Object.assign(pack, { commissionMixed: false, commissionPct: 10 })
    expect(TovrenaCatalog.commissionOps(commissions, draft)).toEqual({
      upserts: [{ service_id: 'b', commission_pct: 10 }],
      deletes: [],
    })
    // An emptied percent removes what is stored, and 'a' is the one service that has a commission.
    pack.commissionPct = ''
    expect(TovrenaCatalog.commissionOps(commissions, draft)).toEqual({ upserts: [], deletes: ['a'] })
    // With null in place of the stored commissions there is nothing to compare with, so the empty
    // percent deletes nothing.
    expect(TovrenaCatalog.diff({ ...baseline, commissions: null }, draft).commissionDeletes).toEqual([])
  })
})

describe('validation', () => {
  it('accepts a stored catalog', () => expect(TovrenaCatalog.validate(draftOf([service('a')]))).toEqual([]))

  it('names every fault once, in order', () => {
    // The ids 'a' and 'A' make two vehicle types that differ in case alone, and 'basic ' becomes a
    // package of its own that clashes with 'Basic' once trimmed and lowercased.
    const draft = draftOf([
      service('a', { package: 'Basic', sale_price: 100 }),
      service('A', { package: 'Basic' }),
      service('', { package: 'basic ', price: -1 }),
      service('x', { package: 'One', pricing: 'single', sale_end: '2026-01-01' }),
      service('y', { package: 'One', pricing: 'single' }),
    ])
    draft.categories[1]!.name = ' DETAIL '
    firstPackage(draft).commissionPct = 101
    // An add-on row with nothing but an id gives a nameless template for the faulty ones below.
    const [addon] = TovrenaCatalog.buildDraft([], [], [{ id: 'x' }]).addons
    draft.addons.push({ ...addon!, name: 'Seal', price: 99_999_999_999 })
    // A price of 0 is valid, so the first of these lacks just its name; the empty price of 'Wax'
    // is refused.
    draft.addons.push({ ...addon!, price: 0 }, { ...addon!, name: 'Wax', price: '' })
    // Follows the walk through the draft: a package's rows come before its commission, and the
    // clash of category names appears when the second category is reached. Messages quote the
    // later spelling, hence 'A' and 'DETAIL'.
    expect(TovrenaCatalog.validate(draft)).toEqual([
      'Basic (a): Sale price must be below the regular price.',
      'Basic has two prices for A.',
      'Basic: Commission % must be 0 to 100.',
      '"basic" appears twice in Detail.',
      'basic: every price needs a vehicle type.',
      'basic: prices must be 0 or more.',
      'One has a single price, so it can only have one price row.',
      'One: Add a sale price, or clear the dates.',
      'Two categories are named "DETAIL".',
      'Seal: That number is too big.',
      'Every add-on needs a name.',
      'Add-on prices must be 0 or more.',
    ])
  })
})

describe('writes', () => {
  // The unknown visibility is replaced, since a draft would read it as public and no longer agree
  // with what is stored.
  const stored = [{ ...categories[0]!, visibility: 'public' }, categories[1]!]
  const services = [
    service('a'),
    service('b', { sort_order: 1, price: null }),
    service('w', { category_id: 'C2', category: 'wash' }),
  ]
  // The price is a text and the category ids are out of order; neither may pass for a change.
  const addons = [{ id: 'x', name: 'Wax', price: '20', category: 'exterior', category_ids: ['C2', 'C1'] }]
  const baseline = { categories: stored, services, addons, commissions: [] }
  // A function, so that each test changes a draft of its own.
  const draft = () => TovrenaCatalog.buildDraft(stored, services, addons, [])

  it('are none without a change, even for a service without a price', () => {
    expect(TovrenaCatalog.opCount(TovrenaCatalog.diff(baseline, draft()))).toBe(0)
  })

  it('carry only what changed', () => {
    const edited = draft()
    const pack = firstPackage(edited)
    pack.rows[0]!.price = 120
    // Takes out 'b' and puts a copy of 'a' in its place, which is why the insert below has sort
    // order 1. Its padded type is written trimmed, and its missing items as an empty object.
    pack.rows.pop()
    pack.rows.push({ ...pack.rows[0]!, id: 'new', vehicle_type: ' Van ', included_items: null })
    edited.addons[0]!.category_ids = ['C1']
    edited.categories[0]!.visibility = 'hidden'
    const ops = TovrenaCatalog.diff(baseline, edited, { skipTaxable: true })
    expect(ops.catUpdates).toEqual([{ id: 'C1', patch: { visibility: 'hidden' } }])
    expect(ops.svcUpdates).toEqual([{ id: 'a', patch: { price: 120 } }])
    expect(ops.svcDeletes).toEqual(['b'])
    expect(ops.svcInserts).toMatchObject([
      { id: 'new', vehicle_type: 'Van', category_id: 'C1', sort_order: 1, included_items: {} },
    ])
    expect(ops.addonUpdates).toEqual([{ id: 'x', patch: { category_ids: ['C1'] } }])
  })

  it('give services from before categories a category and a readable name', () => {
    const old = { category_id: null, category: 'full', package: 'essential' }
    const services = [service('Car', old), service('Van', { ...old, sort_order: 1 })]
    const ops = TovrenaCatalog.diff(
      { categories: [], services, addons: [] },
      TovrenaCatalog.buildDraft([], services, []),
    )
    // The draft makes up the id of the new category, so it is read from the insert; the updates
    // must point to that same id.
    const category_id = ops.catInserts[0]?.id
    expect(ops.catInserts).toMatchObject([{ name: 'Full Detail', slug: 'full', sort_order: 0 }])
    // Both services keep their rows and are updated, not deleted and inserted again.
    expect(ops.svcUpdates).toEqual(
      ['Car', 'Van'].map((id) => ({ id, patch: { package: 'Essential Detail', category_id } })),
    )
    expect([ops.svcInserts, ops.svcDeletes]).toEqual([[], []])
  })

  it('leave the services of a deleted category to its deletion', () => {
    const edited = draft()
    // Drops 'Wash', the last by sort order, and service 'w' with it. The writes name the category
    // alone.
    edited.categories.pop()
    const ops = TovrenaCatalog.diff(baseline, edited)
    expect([ops.catDeletes, ops.svcDeletes]).toEqual([['C2'], []])
  })

  it('switch off an add-on whose categories are all gone, in place of offering it everywhere', () => {
    // 'x' loses its one category and is switched off, because an empty list would mean every
    // category; 'y' still has 'C1' and stays on.
    const addons = [
      { id: 'x', category_ids: ['gone'] },
      { id: 'y', category_ids: ['gone', 'C1'] },
    ]
    expect(TovrenaCatalog.buildDraft(stored, [], addons).addons).toMatchObject([
      { category_ids: [], is_active: false },
      { category_ids: ['C1'], is_active: true },
    ])
  })
})
