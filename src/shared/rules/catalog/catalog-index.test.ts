/*
 * Builds the index of categories and packages from rows, then files loose service texts and
 * calendar jobs under it. The first group turns the index into plain lists, so that the comparison
 * covers order as well as content. The tables after it run on the built-in catalog and need no
 * rows.
 */
import { describe, expect, it } from 'vitest'
import { BUILT_IN_CATALOG, catalogOf, categoryFinder, inferCategoryAndPackage } from './catalog-index.ts'
import type { CategoryIndex } from './job-duration.ts'

const shape = (catalog: CategoryIndex | null) =>
  catalog && [...catalog].map(([key, { label, packages }]) => [key, label, [...(packages?.keys() ?? [])].join()])

describe('the index of the catalog rows', () => {
  const categories = [
    { id: 'c2', slug: 'coating', name: 'Coatings', sort_order: 2 },
    { id: 'c1', slug: 'wash', name: 'Washes', sort_order: 1 },
    { id: 'c3', slug: 'empty', name: 'Empty' },
  ]
  it('follows the order of the categories, then of the rows', () => {
    // The id 'gone' is unknown, so that row falls back to its text 'full' and comes last. Package
    // '9' precedes '10' by its sort order; as texts they would stand the other way round.
    const rows = [
      { category: 'full', category_id: 'gone', package: 'premium', sort_order: 3 },
      { category: 'old', category_id: 'c2', package: '10', sort_order: 2 },
      { category: 'old', category_id: 'c2', package: '9', sort_order: 1 },
      { category: 'wash', package: null },
      { category: 'wash', package: 'Off', is_active: false },
    ]
    expect(shape(catalogOf(rows, categories))).toEqual([
      ['wash', 'Washes', 'Package'],
      ['coating', 'Coatings', '9,10'],
      ['full', 'Full Detail', 'premium'],
    ])
  })
  it('is none without active rows', () => {
    expect(catalogOf([{ category: 'full', is_active: false }], categories)).toBeNull()
  })
})

// 'Full Detail' is the label of a category, so it gets that category's first package; 'Polish'
// matches nothing and falls to the first category.
it.each([
  ['Premium Detail', 'full', 'premium'],
  ['Full Detail', 'full', 'essential'],
  ['Exterior Only', 'exterior', 'Exterior Only'],
  ['Polish', 'full', 'essential'],
])('%o belongs to %s, %s', (text, category, pack) => {
  expect(inferCategoryAndPackage(text, BUILT_IN_CATALOG)).toEqual({ category, package: pack })
})

// 'exter' is not followed by a space in 'exterior only', so it is no match, and 'Polish' then
// decides: the first category.
it.each([
  [{ category: 'Interior' }, 'interior'],
  [{ category: 'EXTERIOR ONLY' }, 'exterior'],
  [{ category: null, service: 'Interior Only' }, 'interior'],
  [{ category: 'exter', service: 'Polish' }, 'full'],
])('the calendar files %o under %s', (job, category) => {
  expect(categoryFinder(BUILT_IN_CATALOG)(job)).toBe(category)
  expect(categoryFinder(new Map())(job)).toBe('')
})
