/*
 * Runs whole edit sessions of the catalog against a back end in memory, to show that a save can be
 * repeated after a lost answer and that changes made elsewhere survive. A test opens a CatalogEdit
 * on a snapshot of the Shelf, changes the draft in place, and changes the Shelf behind its back.
 * The save helper then sends the difference through sendChanges and reads the Shelf again. The
 * last two tests send nothing and look only at what follow and settleSlugs make of the draft.
 */
import { expect, it } from 'vitest'
import {
  buildDraft,
  type CatalogDraft,
  CatalogEdit,
  opCount,
  type StoredCatalog,
  validate,
} from '../../shared/rules/catalog/catalog.ts'
import { type CatalogTable, type CatalogTables, sendChanges } from './send-changes.ts'

type Stored = { id: string; [column: string]: unknown }

/** A back end of three tables; the answer of the next write to `lostAnswer` gets lost after it was stored. */
class Shelf implements CatalogTables {
  lostAnswer: CatalogTable | 'service_commissions' | null = null
  commissions = new Map<string, number>()
  /**
   * The start for each test: one public category and the package Basic, at 100 for Car and 120 for
   * SUV. Commissions are kept apart by service id and start out empty.
   */
  readonly rows: Record<CatalogTable, Map<string, Stored>> = {
    service_categories: new Map([['wash', { id: 'wash', name: 'Wash', slug: 'wash', visibility: 'public' }]]),
    business_services: new Map(['Car', 'SUV'].map((type, at) => [type, price(type, at)])),
    business_addons: new Map(),
  }

  async put(table: CatalogTable, rows: readonly Stored[]) {
    // Merges by id, so the same insert sent twice leaves one row with the later values, and
    // columns that the new row lacks keep what was stored.
    for (const row of rows) this.rows[table].set(row.id, { ...this.rows[table].get(row.id), ...row })
    this.answer(table)
    return rows as { id: string; slug?: string }[]
  }
  async change(table: CatalogTable, id: string, columns: object) {
    const row = this.rows[table].get(id)
    // Unlike put, a change never creates a row: a patch for a row that is gone has to fail.
    if (!row) throw new Error('Nothing was changed.')
    Object.assign(row, columns)
    this.answer(table)
  }
  async remove(table: CatalogTable, ids: readonly string[]) {
    // An id that is already gone is no error, so a delete can be repeated.
    for (const id of ids) this.rows[table].delete(id)
    this.answer(table)
  }
  async putCommissions(rows: readonly { service_id: string; commission_pct: number }[]) {
    for (const row of rows) this.commissions.set(row.service_id, row.commission_pct)
    this.answer('service_commissions')
  }
  /**
   * This one never loses its answer: a lost 'service_commissions' answer strikes only
   * putCommissions.
   */
  async removeCommissions(services: readonly string[]) {
    for (const id of services) this.commissions.delete(id)
  }

  read(): StoredCatalog {
    // Copies the rows, so that edits of the draft's columns do not reach the Shelf unsent. Lists
    // inside a row, such as category_ids, are still shared, so tests replace them instead of
    // changing them.
    const copy = <T>(table: CatalogTable) => [...this.rows[table].values()].map((row) => ({ ...row })) as T[]
    return {
      categories: copy('service_categories'),
      services: copy('business_services'),
      addons: copy('business_addons'),
      commissions: [...this.commissions].map(([service_id, commission_pct]) => ({ service_id, commission_pct })),
    }
  }
  /**
   * Follows the order in which the rows were first stored. Storing a row again under its id keeps
   * its place, so the expected lists depend on that order.
   */
  prices() {
    return [...this.rows.business_services.values()].map((row) => `${row.package} ${row.vehicle_type} ${row.price}`)
  }
  /**
   * Called after the rows were changed, so the caller sees a failure although the data is there.
   * It is reset before the throw, so the next try gets its answer.
   */
  private answer(table: NonNullable<Shelf['lostAnswer']>) {
    if (this.lostAnswer !== table) return
    this.lostAnswer = null
    throw new Error('No connection')
  }
}

const price = (type: string, at: number) => ({
  id: type,
  category_id: 'wash',
  category: 'wash',
  package: 'Basic',
  vehicle_type: type,
  price: 100 + 20 * at,
  sort_order: at,
})

/**
 * The draft is the edit's own form, not a copy: what a test changes in it is what edit.ops()
 * sends.
 */
function open(shelf: Shelf) {
  const edit = new CatalogEdit(shelf.read())
  return { edit, draft: edit.form }
}

/**
 * When sendChanges rejects, stored() and the second follow are skipped, so the edit never hears
 * that the write arrived. The next save begins by reading what the Shelf really holds.
 */
async function save(edit: CatalogEdit, shelf: Shelf) {
  edit.follow(shelf.read())
  edit.settleSlugs()
  edit.columns()
  await sendChanges(edit.ops(), shelf)
  edit.stored()
  edit.follow(shelf.read())
}

/** A private category Ceramic with one package for cars, and an add-on only for it. */
function addCeramic(draft: CatalogDraft) {
  const [wash] = draft.categories
  const [basic] = wash!.packages
  // Copied from the first row of Basic, so it is a price for Car. The draft holds this same
  // object, which is why a test can still change the price through the returned row.
  const row = { ...basic!.rows[0]!, id: 'gold', price: 300 }
  const gold = { ...basic!, key: 'gold', name: 'Gold', commissionPct: 12, rows: [row] }
  draft.categories.push({
    id: 'ceramic',
    name: 'Ceramic',
    slug: '',
    visibility: 'private',
    packages: [gold],
    _fresh: true,
  })
  // Passing a bare add-on through buildDraft fills in the other columns of a draft add-on.
  const [addon] = buildDraft([], [], [{ id: 'topper', name: 'Topper' }]).addons
  draft.addons.push({ ...addon!, category_ids: ['ceramic'] })
  return row
}

it('goes on after a lost answer, and keeps what another Owner has saved', async () => {
  const shelf = new Shelf()
  const { edit, draft } = open(shelf)
  // Another Owner's change, made after the draft was opened with 120.
  await shelf.change('business_services', 'SUV', { price: 130 })

  draft.categories[0]!.packages[0]!.rows[0]!.price = 110
  const gold = addCeramic(draft)
  // Gold is stored at 300 before the error. New rows go before updates, so Car's 110, the
  // commission and the add-on are still unsent.
  shelf.lostAnswer = 'business_services'
  await expect(save(edit, shelf)).rejects.toThrow('No connection')
  edit.follow(shelf.read())
  expect(edit.forgetDeleted()).toEqual([])

  // The row left by the first try says 300, so the second save must correct it, not only skip it
  // as stored.
  gold.price = 310
  await save(edit, shelf)
  expect(shelf.prices()).toEqual(['Basic Car 110', 'Basic SUV 130', 'Gold Car 310'])
  expect(shelf.rows.business_addons.get('topper')).toMatchObject({ category_ids: ['ceramic'], is_active: true })
  expect([...shelf.commissions]).toEqual([['gold', 12]])
  expect(opCount(edit.ops())).toBe(0)
})

it('puts back and takes away what a lost answer may have stored', async () => {
  const shelf = new Shelf()
  const { edit, draft } = open(shelf)
  const [basic] = draft.categories[0]!.packages
  const wrong = { ...basic!, key: 'wrong', name: 'Wrong', rows: [{ ...basic!.rows[0]!, id: 'wrong' }] }
  const tryWith = async (lostAnswer: Shelf['lostAnswer']) => {
    shelf.lostAnswer = lostAnswer
    await expect(save(edit, shelf)).rejects.toThrow('No connection')
  }
  draft.categories[0]!.packages.push(wrong)
  // The wrong package is now in the Shelf, though the edit was told that the save failed. Taking
  // it out of the draft must therefore lead to a delete.
  await tryWith('business_services')
  draft.categories[0]!.packages.pop()
  basic!.rows[0]!.price = 1
  // The price of 1 is stored and its answer lost. sendChanges throws before its deletes, so the
  // wrong package is still there too.
  await tryWith('business_services')
  basic!.rows[0]!.price = 100
  basic!.commissionPct = 90
  await tryWith('service_commissions')
  basic!.commissionPct = null
  // The draft asks for no commission again, but the Shelf still holds the 90, so something must be
  // left to send.
  expect(opCount(edit.ops())).toBeGreaterThan(0)
  await save(edit, shelf)
  expect([shelf.prices(), shelf.commissions.size]).toEqual([['Basic Car 100', 'Basic SUV 120'], 0])
  expect(opCount(edit.ops())).toBe(0)
})

it('offers an add-on with the categories that two Owners chose', async () => {
  const shelf = new Shelf()
  for (const id of ['a', 'b', 'c']) shelf.rows.service_categories.set(id, { id, name: id, slug: id })
  shelf.rows.business_addons.set('wax', { id: 'wax', name: 'Wax', category: 'exterior', category_ids: ['a', 'wash'] })
  const { edit, draft } = open(shelf)
  await shelf.change('business_addons', 'wax', { category_ids: ['a', 'wash', 'b'] })
  // Both began with a and wash. The other Owner added b, this one dropped a and added c, so the
  // result is wash, b and c.
  draft.addons[0]!.category_ids = ['wash', 'c']
  await save(edit, shelf)
  expect(shelf.rows.business_addons.get('wax')).toMatchObject({ category_ids: ['wash', 'b', 'c'] })
})

it('lets go of what was deleted elsewhere, but not of packages that were added to it here', async () => {
  const shelf = new Shelf()
  const { edit, draft } = open(shelf)
  const [wash] = draft.categories
  wash!.packages[0]!.rows[0]!.price = 110
  const [basic] = wash!.packages
  // Copied after the price was set to 110, hence the "Added Car 110" at the end.
  wash!.packages.push({ ...basic!, key: 'added', name: 'Added', rows: [{ ...basic!.rows[0]!, id: 'added' }] })
  shelf.rows.service_categories.clear()
  shelf.rows.business_services.clear()

  edit.follow(shelf.read())
  // Basic goes although its price has an unsaved change. The category is not dropped, because the
  // added package needs it, and the save stores it again.
  expect(edit.forgetDeleted()).toEqual(['Basic'])
  await save(edit, shelf)
  expect(shelf.rows.service_categories.get('wash')).toMatchObject({ name: 'Wash', slug: 'wash' })
  expect(shelf.prices()).toEqual(['Added Car 110'])
})

it('gives each new category a link of its own, and keeps the one that a lost answer has stored', () => {
  const shelf = new Shelf()
  const { edit, draft } = open(shelf)
  const category = { name: 'Wash', slug: 'new-category', visibility: 'public', _fresh: true } as const
  draft.categories.push({ ...category, id: 'a', packages: [] }, { ...category, id: 'b', packages: [] })
  // What a lost answer left behind: a already has wash-2, so it keeps that and b has to take the
  // next free one, wash-3.
  shelf.rows.service_categories.set('a', { id: 'a', name: 'Wash', slug: 'wash-2' })
  edit.follow(shelf.read())
  edit.settleSlugs()
  expect(draft.categories.map(({ slug }) => slug)).toEqual(['wash', 'wash-2', 'wash-3'])
})

it('makes way for what another device has added, but not under the same name', () => {
  const shelf = new Shelf()
  const { edit, draft } = open(shelf)
  const category = { slug: '', visibility: 'public', _fresh: true } as const
  draft.categories.push({ ...category, id: 'a', name: 'Boats!', packages: [] })
  draft.categories.push({ ...category, id: 'b', name: 'Ceramic ', packages: [] })
  // "Boats!" and "Boats" are different names with the same link, so the new category moves on to
  // boats-2. "Ceramic " and "ceramic" differ only in case and a blank, which counts as the same
  // name.
  shelf.rows.service_categories.set('x', { id: 'x', name: 'Boats', slug: 'boats' })
  shelf.rows.service_categories.set('y', { id: 'y', name: 'ceramic', slug: 'ceramic' })
  edit.follow(shelf.read())
  edit.settleSlugs()
  expect(draft.categories.find(({ id }) => id === 'a')?.slug).toBe('boats-2')
  expect(validate(draft)).toEqual(['Two categories are named "Ceramic".'])
})
