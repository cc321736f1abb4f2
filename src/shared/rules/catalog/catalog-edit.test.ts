/*
 * Checks that unsaved edits survive when somebody else changes the stored catalog. Each test
 * builds a CatalogEdit from one stored state and passes a later one to follow. The table compares
 * the service writes that ops gives afterwards, while the single tests read the form or an object
 * taken from it earlier.
 */
import { expect, it } from 'vitest'
import type { CatalogDraft, DraftPackage, ServiceRow } from './catalog-draft.ts'
import { CatalogEdit, type StoredCatalog } from './catalog-edit.ts'

const price = (id: string, columns: object = {}): ServiceRow => ({
  id,
  category_id: 'wash',
  category: 'wash',
  package: 'Basic',
  vehicle_type: id,
  price: 100,
  duration_minutes: 60,
  is_active: true,
  sort_order: 0,
  ...columns,
})

const catalog = (...services: ServiceRow[]): StoredCatalog => ({
  categories: [{ id: 'wash', name: 'Wash', slug: 'wash', sort_order: 0 }],
  services,
  addons: [],
  commissions: [],
  vehicleTypes: ['Car', 'SUV', 'Van'],
})

const basic = (draft: CatalogDraft) => draft.categories[0]!.packages[0]!
const newPrice = (pack: DraftPackage, id: string, type: string) => ({ ...pack.rows[0]!, id, vehicle_type: type })

type Case = [what: string, mine: (pack: DraftPackage) => void, theirs: StoredCatalog, saved: object[]]

/**
 * The different sort_order makes Car rows[0] and SUV rows[1].
 */
const [car, suv] = [price('Car'), price('SUV', { sort_order: 1 })]

it.each<Case>([
  [
    'added a price to a package that I take off online booking',
    (pack) => {
      // The switch belongs to the package, so it must reach Van too, which arrives later.
      pack.active = false
    },
    catalog(car, suv, price('Van', { sort_order: 2 })),
    [
      { id: 'Car', patch: { is_active: false } },
      { id: 'SUV', patch: { is_active: false } },
      { id: 'Van', patch: { is_active: false } },
    ],
  ],
  [
    'gave the package, whose first price is gone, another name',
    (pack) => {
      // Car is gone from the later state, so the package has to be found again through SUV.
      pack.rows[1]!.price = 120
    },
    catalog({ ...suv, sort_order: 0, package: 'Gold' }),
    [{ id: 'SUV', patch: { price: 120 } }],
  ],
  [
    'changed the duration of one price while I change the usual one',
    (pack) => {
      // Both prices follow the default of 60. Car then gets 45 of its own, so only SUV takes the
      // 90.
      pack.duration = 90
    },
    catalog({ ...car, duration_minutes: 45 }, suv),
    [{ id: 'SUV', patch: { duration_minutes: 90 } }],
  ],
  [
    'changed another field of the same price',
    (pack) => {
      pack.rows[0]!.price = 120
    },
    catalog({ ...car, duration_minutes: 45, description: 'Foam' }, { ...suv, description: 'Foam' }),
    [{ id: 'Car', patch: { price: 120 } }],
  ],
  [
    'deleted a price that I left alone',
    (pack) => {
      // SUV is still in the form before follow and must not come back as an insert.
      pack.rows[0]!.price = 120
    },
    catalog(car),
    [{ id: 'Car', patch: { price: 120 } }],
  ],
])('somebody else %s', (_, change, theirs, saved) => {
  const edit = new CatalogEdit(catalog(car, suv))
  change(basic(edit.form))
  edit.follow(theirs)
  // The lists must match in length, but a patch may hold further columns, since toMatchObject
  // checks only the expected keys of an object.
  expect(edit.ops()).toMatchObject({ svcInserts: [], svcUpdates: saved, svcDeletes: [] })
})

it('a price that is still unsaved goes along when its vehicle type gets another name', () => {
  const edit = new CatalogEdit(catalog(car, suv))
  const pack = basic(edit.form)
  pack.rows = [newPrice(pack, 'new', 'SUV'), newPrice(pack, 'other', 'Van')]
  edit.follow({ ...catalog(car, { ...suv, vehicle_type: 'Big' }), vehicleTypes: ['Car', 'Big', 'Van'] })
  expect(pack.rows.map((row) => row.vehicle_type)).toEqual(['Big', 'Van'])
})

it('what was begun before others changed the package still arrives', () => {
  const edit = new CatalogEdit(catalog(car, suv))
  const uploading = basic(edit.form)
  edit.follow(catalog({ ...car, package: 'Gold' }, { ...suv, package: 'Gold' }))
  // Set on the object taken before follow, yet it has to show in the current form.
  uploading.photo = 'photo.jpg'
  expect(basic(edit.form)).toMatchObject({ name: 'Gold', photo: 'photo.jpg' })
})

it('services from before categories stay in the category that is made for them', () => {
  const old = { category_id: null, category: 'full' }
  const edit = new CatalogEdit({ ...catalog(price('Car', old)), categories: [] })
  const ids = edit.form.categories.map(({ id }) => id)
  edit.follow({ ...catalog(price('Car', { ...old, price: 110 })), categories: [] })
  // The made category has no stored id, so a fresh one on each follow would fail here.
  expect(edit.form.categories.map(({ id }) => id)).toEqual(ids)
})
