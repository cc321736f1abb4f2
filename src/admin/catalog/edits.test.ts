/*
 * Checks how the editing functions change a draft in memory: which vehicle types the prices of a
 * package get, and what becomes of add-ons when a category goes. Each test builds its own draft,
 * so none depends on another.
 */
import { describe, expect, it } from 'vitest'
import type { CatalogDraft } from '../../shared/rules/catalog/catalog.ts'
import { addAddon, addCategory, addPackage, addPrice, removeCategory, setPricing } from './edits.ts'

const TYPES = ['Car', 'SUV']
const emptyDraft = (): CatalogDraft => ({ categories: [], addons: [] })

describe('prices', () => {
  const types = (pack: ReturnType<typeof addPackage>) => pack.rows.map((row) => row.vehicle_type)

  it('are asked for every type of vehicle, then for one that is missing', () => {
    const pack = addPackage(addCategory(emptyDraft()), TYPES)
    expect(types(pack)).toEqual(TYPES)
    // Takes away the price for Car. The first new price fills that gap, and the second finds no
    // type left and stays without one.
    pack.rows.shift()
    addPrice(pack, TYPES)
    addPrice(pack, TYPES)
    expect(types(pack)).toEqual(['SUV', 'Car', ''])
  })

  it('become one and keep its type for the way back', () => {
    const pack = addPackage(addCategory(emptyDraft()), TYPES)
    setPricing(pack, 'single', TYPES)
    expect(types(pack)).toEqual(['Car'])
    // Without a type to return to, the first of the types passed in is used, here SUV.
    pack.rows[0]!.vehicle_type = ''
    setPricing(pack, 'vehicle', ['SUV'])
    expect(types(pack)).toEqual(['SUV'])
  })
})

it('a deleted category switches off the add-ons that only it had', () => {
  const draft = emptyDraft()
  const [wash, detail] = [addCategory(draft), addCategory(draft)]
  addAddon(draft).category_ids = [wash.id]
  addAddon(draft).category_ids = [wash.id, detail.id]
  // Had no categories from the start, so the deletion must leave it switched on, unlike the first
  // one.
  addAddon(draft)
  removeCategory(draft, wash)
  expect(draft.addons.map((addon) => [addon.category_ids, addon.is_active])).toEqual([
    [[], false],
    [[detail.id], true],
    [[], true],
  ])
})
