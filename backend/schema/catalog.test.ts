/*
 * Runs catalog edits against a database: a CatalogEdit is opened on the stored rows, its draft is
 * changed in place, and the operations it works out go through the SQL function catalog_save and
 * are read back. Behind the edit's back a second writer or a lost answer changes the rows, and the
 * tests say what has to survive. They share one database, so the catalog of the business harbor is
 * reset before each of them: the category Wash with the package Basic, Car at 100 and SUV at 120.
 * The last tests write without an edit, to show that a save is whole or nothing and needs the
 * Owner.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  buildDraft,
  type CatalogDraft,
  CatalogEdit,
  type CatalogOps,
  changesByTable,
  opCount,
  type StoredCatalog,
  validate,
} from '../../src/shared/rules/catalog/catalog.ts'
import { Staff } from './staff.ts'

/** The catalog of a business, edited as in the console and stored. */

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open('test')
})
afterAll(() => staff.db.close())

/** Names that read like ids: `id('wash')`. */
const id = (name: string) => `${Buffer.from(name.padEnd(4)).toString('hex').slice(0, 8)}-0000-4000-8000-000000000000`
/**
 * Undoes `id`, which keeps four bytes: 'SUV' is padded to 'SUV ', becomes 53555620 and comes back
 * trimmed. Longer names are cut, so names that share their first four letters share an id.
 */
const nameOf = (id: string) => Buffer.from(id.slice(0, 8), 'hex').toString().trim()

/**
 * A function, because `staff` is set only in beforeAll, after the module has been read.
 */
const owner = () => staff.who('harborOwner', 'harbor')
const write = (ops: Partial<CatalogOps>, who = owner()) =>
  staff.value(who, 'select catalog_save($1)', [JSON.stringify(changesByTable(ops))])

async function read(): Promise<StoredCatalog> {
  // An empty table gives '[]' instead of null, and the row's text settles the order of rows with
  // the same created_at.
  const rows = <T>(table: string) =>
    staff.value<T[]>(owner(), `select coalesce(jsonb_agg(t order by created_at, t::text), '[]') from ${table} t`)
  return {
    categories: await rows('service_categories'),
    services: await rows('business_services'),
    addons: await rows('business_addons'),
    commissions: await rows('service_commissions'),
  }
}

/**
 * One string for each price, such as 'Basic Car 100'. The cast to float leaves out trailing zeros,
 * and sorting by the string keeps the expected lists independent of the order of writing.
 */
const prices = async () =>
  (
    await staff.rows<{ price: string }>(
      owner(),
      `select concat_ws(' ', package, vehicle_type, price::float) as price from business_services order by 1`,
    )
  ).map(({ price }) => price)

const commissions = async () =>
  (await read()).commissions!.map(({ service_id, commission_pct }) => [nameOf(service_id!), commission_pct])

/**
 * `at` sets both the place and the price: 0 costs 100, 1 costs 120.
 */
const price = (type: string, at: number) => ({
  id: id(type),
  category_id: id('wash'),
  category: 'wash',
  package: 'Basic',
  vehicle_type: type,
  price: 100 + 20 * at,
  sort_order: at,
})
/**
 * The id comes from the first four letters of the slug, so 'wash' and 'wash-2' would get the same
 * one. A second category with such a slug needs an id of its own.
 */
const category = (name: string, slug = name.toLowerCase()) => ({
  id: id(slug),
  name,
  slug,
  visibility: 'public',
  sort_order: 0,
})

beforeEach(async () => {
  // Prices aren't named here, though the same ids are inserted right after: they have to go along
  // with their category.
  await staff.db.exec(`delete from service_categories where business_id = 'harbor';
    delete from business_addons where business_id = 'harbor'`)
  const services = [price('Car', 0), price('SUV', 1)] as unknown as CatalogOps['svcInserts']
  await write({ catInserts: [category('Wash')], svcInserts: services })
})

/**
 * `draft` is the edit's own form and no copy. What a test changes in it is what the edit compares
 * and saves.
 */
async function open() {
  const edit = new CatalogEdit(await read())
  return { edit, draft: edit.form }
}

async function save(edit: CatalogEdit, { isAnswerLost = false } = {}) {
  // Follows the stored rows before anything is worked out, so that slugs and operations are
  // measured against what others have saved meanwhile.
  edit.follow(await read())
  edit.settleSlugs()
  edit.columns()
  await write(edit.ops())
  // The rows are in the database by now, but the edit isn't told: without stored() it can learn of
  // them only when it next follows.
  if (isAnswerLost) return
  edit.stored()
  edit.follow(await read())
}

/** A private category Ceramic with one package for cars, and an add-on only for it. */
function addCeramic(draft: CatalogDraft) {
  const [wash] = draft.categories
  const [basic] = wash!.packages
  // A copy of the Car price under a new id. The same object goes into the draft and back to the
  // caller, who can change the price later.
  const row = { ...basic!.rows[0]!, id: id('gold'), price: 300 }
  const gold = { ...basic!, key: id('gold'), name: 'Gold', commissionPct: 12, rows: [row] }
  draft.categories.push({
    id: id('cera'),
    name: 'Ceramic',
    slug: '',
    visibility: 'private',
    packages: [gold],
    _fresh: true,
  })
  // Built from a bare row, so that the add-on has the other fields that a draft expects.
  const [addon] = buildDraft([], [], [{ id: id('top'), name: 'Topper' }]).addons
  draft.addons.push({ ...addon!, category_ids: [id('cera')] })
  return row
}

it('goes on after a lost answer, and keeps what another Owner has saved', async () => {
  const { edit, draft } = await open()
  // Saved after the edit was opened, so the draft still says 120 for SUV. As nobody touched that
  // price here, the save must leave 130 alone.
  await write({ svcUpdates: [{ id: id('SUV'), patch: { price: 130 } }] })

  draft.categories[0]!.packages[0]!.rows[0]!.price = 110
  const gold = addCeramic(draft)
  await save(edit, { isAnswerLost: true })
  edit.follow(await read())
  // What the lost answer stored is found again and not taken for something deleted elsewhere.
  expect(edit.forgetDeleted()).toEqual([])

  gold.price = 310
  await save(edit)
  expect(await prices()).toEqual(['Basic Car 110', 'Basic SUV 130', 'Gold Car 310'])
  expect((await read()).addons).toMatchObject([{ name: 'Topper', category_ids: [id('cera')], is_active: true }])
  expect(await commissions()).toEqual([['gold', 12]])
  expect(opCount(edit.ops())).toBe(0)
})

// Each step undoes something that the edit was never told is stored. Operations therefore have to
// be measured against the rows as last read, not against those at opening.
it('puts back and takes away what a lost answer has stored', async () => {
  const { edit, draft } = await open()
  const [basic] = draft.categories[0]!.packages
  const wrong = { ...basic!, key: id('wrong'), name: 'Wrong', rows: [{ ...basic!.rows[0]!, id: id('wrong') }] }
  draft.categories[0]!.packages.push(wrong)
  await save(edit, { isAnswerLost: true })
  draft.categories[0]!.packages.pop()
  basic!.rows[0]!.price = 1
  await save(edit, { isAnswerLost: true })
  // This is the price from the opening, but the database holds 1 by now, so 100 has to be sent.
  basic!.rows[0]!.price = 100
  basic!.commissionPct = 90
  await save(edit, { isAnswerLost: true })
  // A commission is stored for each price of the package: one for Car and one for SUV.
  expect(await commissions()).toHaveLength(2)
  basic!.commissionPct = null
  edit.follow(await read())
  // The draft is back to no commission, as at the opening, yet two of 90 are stored and have to
  // go.
  expect(opCount(edit.ops())).toBeGreaterThan(0)
  await save(edit)
  expect([await prices(), await commissions()]).toEqual([['Basic Car 100', 'Basic SUV 120'], []])
  expect(opCount(edit.ops())).toBe(0)
})

it('offers an add-on with the categories that two Owners chose', async () => {
  const ids = (...names: string[]) => names.map(id)
  const wax = { id: id('wax'), name: 'Wax', category: 'exterior', category_ids: ids('a', 'wash') }
  await write({
    catInserts: ['A', 'B', 'C'].map((name) => category(name)),
    addonInserts: [wax] as unknown as CatalogOps['addonInserts'],
  })
  const { edit, draft } = await open()
  // Both start from a and wash. The other Owner adds b; here a is taken out and c is added. The
  // merge keeps both additions and the removal: wash, b, c.
  await write({ addonUpdates: [{ id: wax.id, patch: { category_ids: ids('a', 'wash', 'b') } }] })
  draft.addons[0]!.category_ids = ids('wash', 'c')
  await save(edit)
  expect((await read()).addons[0]!.category_ids!.map(nameOf)).toEqual(['wash', 'b', 'c'])
})

it('lets go of what was deleted elsewhere, but not of packages that were added to it here', async () => {
  const { edit, draft } = await open()
  const [wash] = draft.categories
  wash!.packages[0]!.rows[0]!.price = 110
  const [basic] = wash!.packages
  wash!.packages.push({ ...basic!, key: id('add'), name: 'Added', rows: [{ ...basic!.rows[0]!, id: id('add') }] })
  // Takes Wash with its prices away while the draft holds a changed Basic and a new package in it.
  await write({ catDeletes: [id('wash')] })

  edit.follow(await read())
  // Basic is let go despite its new price, and its name is returned. Wash stays in the draft for
  // the sake of Added and is stored again under its old id and slug.
  expect(edit.forgetDeleted()).toEqual(['Basic'])
  await save(edit)
  expect((await read()).categories).toMatchObject([{ id: id('wash'), name: 'Wash', slug: 'wash' }])
  expect(await prices()).toEqual(['Added Car 110'])
})

it('gives each new category a link of its own, and keeps the one that a lost answer has stored', async () => {
  const { edit, draft } = await open()
  const fresh = { name: 'Wash', slug: 'new-category', visibility: 'public', _fresh: true } as const
  draft.categories.push({ ...fresh, id: id('a'), packages: [] }, { ...fresh, id: id('b'), packages: [] })
  // Stands for an earlier save whose answer was lost: a is stored as wash-2. So a keeps that slug,
  // and b gets the next free one, wash-3.
  await write({ catInserts: [{ ...category('Wash', 'wash-2'), id: id('a') }] })
  edit.follow(await read())
  edit.settleSlugs()
  expect(draft.categories.map(({ slug }) => slug)).toEqual(['wash', 'wash-2', 'wash-3'])
})

it('makes way for what another device has added, but not under the same name', async () => {
  const { edit, draft } = await open()
  const fresh = { slug: '', visibility: 'public', _fresh: true } as const
  draft.categories.push({ ...fresh, id: id('a'), name: 'Boats!', packages: [] })
  draft.categories.push({ ...fresh, id: id('b'), name: 'Ceramic ', packages: [] })
  // 'Boats!' and 'Boats' are different names that make the same slug, so the new one moves to
  // boats-2. 'Ceramic ' and 'ceramic' differ only in case and a blank, which counts as the same
  // name.
  await write({ catInserts: [category('Boats'), category('ceramic')] })
  edit.follow(await read())
  edit.settleSlugs()
  expect(draft.categories.find((each) => each.id === id('a'))?.slug).toBe('boats-2')
  expect(validate(draft)).toEqual(['Two categories are named "Ceramic".'])
})

it('a vehicle type that is renamed price by price is still found by its former name', async () => {
  const settings = `from business_settings where business_id = 'harbor'`
  // Without a list of vehicle types, the prices alone tell which types there are. beforeEach
  // doesn't reset these settings.
  await staff.db.exec(`update business_settings set vehicle_types = null, former_vehicle_types = '{"Jeeps": "SUV"}'
    where business_id = 'harbor'`)
  const gold = { ...price('SUV', 1), id: id('gold'), package: 'Gold' }
  await write({ svcInserts: [gold] as unknown as CatalogOps['svcInserts'] })
  const rename = async (name: string, vehicle_type: string) => {
    await write({ svcUpdates: [{ id: id(name), patch: { vehicle_type } }] })
    return staff.value(null, `select former_vehicle_types ${settings}`)
  }
  // Gold still has SUV, so the type isn't renamed yet. Once Gold follows, SUV leads to Trucks, and
  // Jeeps, which led to SUV, is moved along.
  expect(await rename('SUV', 'Trucks')).toEqual({ Jeeps: 'SUV' })
  expect(await rename('gold', 'Trucks')).toEqual({ Jeeps: 'Trucks', SUV: 'Trucks' })
  await rename('gold', 'SUV')
  // Renamed back, SUV is in use again and no longer a former name; Trucks has become one.
  expect(await rename('SUV', 'SUV')).toEqual({ Jeeps: 'SUV', Trucks: 'SUV' })
  // A single price is for all types.
  expect(await rename('Car', '')).toEqual({ Jeeps: 'SUV', Trucks: 'SUV' })
  // With a list of its own the business decides on the types, so taking the last price from SUV
  // records nothing.
  await staff.db.exec(`update business_settings set vehicle_types = '["Car", "SUV"]' where business_id = 'harbor'`)
  await rename('gold', 'Car')
  expect(await rename('SUV', 'Car')).toEqual({ Jeeps: 'SUV', Trucks: 'SUV' })
})

it.each<[what: string, ops: Partial<CatalogOps>, message: string]>([
  ['a price that is gone', { svcUpdates: [{ id: id('gone'), patch: { package: 'Gold' } }] }, 'Nothing was changed.'],
  ['a link that is taken', { catInserts: [{ ...category('Wash'), id: id('b') }] }, 'service_categories'],
  ['a commission of 200%', { commissionUpserts: [{ service_id: id('SUV'), commission_pct: 200 }] }, 'commission_pct'],
])('stores nothing of a change with %s', async (_, { svcUpdates = [], ...ops }, message) => {
  // Two valid renames travel with the faulty change. If prices still say Basic afterwards, the
  // whole save was undone.
  const renamed = ['Car', 'SUV'].map((type) => ({ id: id(type), patch: { package: 'Gold' } }))
  await expect(write({ ...ops, svcUpdates: [...renamed, ...svcUpdates] })).rejects.toThrow(message)
  expect(await prices()).toEqual(['Basic Car 100', 'Basic SUV 120'])
})

it.each<[what: string, ops: Partial<CatalogOps>]>([
  ['change', { svcUpdates: [{ id: id('Car'), patch: { price: 1 } }] }],
  ['delete', { catDeletes: [id('wash')] }],
  ['add', { catInserts: [category('Boats')] }],
])('nobody but the Owner can %s something', async (_, ops) => {
  // Either refusal will do; the checks below make sure that the rows stayed as they were.
  await expect(write(ops, staff.who('both', 'harbor'))).rejects.toThrow(/^You may not|^Nothing was changed/)
  expect(await prices()).toEqual(['Basic Car 100', 'Basic SUV 120'])
  expect((await read()).categories).toHaveLength(1)
})
