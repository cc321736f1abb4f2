/*
 * These entries cover what is saved in the console's preferences, shops and catalog. Each open
 * fills in a form and returns its save button, or returns null where the page shows nothing left
 * to do. Many values are read back from one settings row that both ways overwrite, so each way
 * writes a value of its own and expected is worked out from the way. The shop that closes is
 * shared and opened again in prepare, while the gift card that is deleted is the one made by the
 * entry before it.
 */
import { expect, type Page } from '@playwright/test'
import { ADDON, SHOP } from '../../backend/seed/ids.ts'
import { openCatalogForms, openPane } from '../console.ts'
import type { Way, WrittenKind } from './kind.ts'

/**
 * Makes a stored function for one column of the settings. If the row can't be read, the result is
 * undefined; callers that reach into the value then fail instead of comparing.
 */
const setting =
  (column: string): WrittenKind['stored'] =>
  async (owner) => {
    const { data } = await owner.from('business_settings').select(column).eq('business_id', 'demo').single()
    return (data as Record<string, unknown> | null)?.[column]
  }

async function openCatalog(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Products & Services', exact: true }).click()
  // The editor is inert until it can be used, so the forms are opened only after that has ended.
  await expect(page.locator('.cat-editor:not([inert])')).toBeVisible()
  await openCatalogForms(page)
}

export const CONSOLE_SETTINGS: WrittenKind[] = [
  {
    name: 'a pane of Preferences',
    open: async (page, way) => {
      await openPane(page, 'Proposal')
      await page.getByLabel('Default comment').fill(`Leave the gate open, ${way}.`)
      return page.getByRole('button', { name: 'Save Proposal' })
    },
    stored: async (owner, way) => ((await setting('proposal_prefs')(owner, way)) as { comment: string }).comment,
    expected: (way: Way) => `Leave the gate open, ${way}.`,
    log: ['Proposal preferences saved'],
  },
  {
    name: 'reminders of what is past due',
    open: async (page, way) => {
      await openPane(page, 'Past due reminders')
      // The field takes text but the column holds a number, which is why expected has 60 and 90
      // without quotes.
      await page.getByLabel('First reminder').fill(way === 'again' ? '60' : '90')
      return page.getByRole('button', { name: 'Save reminders' })
    },
    stored: async (owner, way) =>
      ((await setting('past_due_prefs')(owner, way)) as { first_after_days: number }).first_after_days,
    expected: (way: Way) => (way === 'again' ? 60 : 90),
    log: ['Past due reminders preferences saved'],
  },
  {
    name: 'the name of a vehicle type',
    open: async (page, way) => {
      await openPane(page, 'Vehicle types')
      await page.getByLabel('Vehicle type', { exact: true }).first().fill(`Sedans ${way}`)
      return page.getByRole('button', { name: 'Save Vehicle types' })
    },
    // The first field on the pane is the first element of the stored list; the other types are
    // left out of the comparison.
    stored: async (owner, way) => ((await setting('vehicle_types')(owner, way)) as string[])[0],
    expected: (way: Way) => `Sedans ${way}`,
    log: ['Vehicle types preferences saved'],
  },
  {
    name: 'a new shop',
    open: async (page, way) => {
      await openPane(page, 'Shops')
      await page.getByRole('button', { name: 'Add shop' }).click()
      // The fields are looked for inside the dialog, so that those of shops already on the pane
      // are not filled by mistake.
      const form = page.getByRole('dialog', { name: 'Add shop' })
      await form.getByLabel('Name').fill(`Pier ${way}`)
      await form.getByLabel('Address').fill('3 Pier Road')
      return form.getByRole('button', { name: 'Save shop' })
    },
    // Counts the shops of this name: saved once gives 1, saved twice would give 2.
    stored: async (owner, way) => (await owner.from('shops').select('name').eq('name', `Pier ${way}`)).data?.length,
    expected: 1,
  },
  {
    name: 'a shop that closes',
    // Both ways close the same shop. It has to be active again before each, or the second would
    // find no button.
    prepare: async (owner) => owner.from('shops').update({ is_active: true }).eq('id', SHOP.airport).throwOnError(),
    open: async (page) => {
      await openPane(page, 'Shops')
      const shop = page.locator('#settab-shops').getByRole('group', { name: 'Airport Bay' })
      // isVisible does not wait, so the shop must be there before a missing button can mean that
      // it is closed.
      await expect(shop).toBeVisible()
      const button = shop.getByRole('button', { name: 'Deactivate' })
      return (await button.isVisible()) ? button : null
    },
    stored: async (owner) => (await owner.from('shops').select('is_active').eq('id', SHOP.airport).single()).data,
    expected: { is_active: false },
  },
  {
    name: 'the travel fee',
    open: async (page, way) => {
      await openPane(page, 'Shops')
      await page.getByLabel('Default travel fee').fill(way === 'again' ? '41' : '42')
      return page.getByRole('button', { name: 'Save travel fee' })
    },
    stored: setting('travel_fee_default'),
    expected: (way: Way) => (way === 'again' ? 41 : 42),
  },
  {
    name: 'the catalog',
    open: async (page, way) => {
      await openCatalog(page)
      const addon = page.locator(`#addon-${ADDON.untaxed}-description`)
      const save = page.getByRole('button', { name: 'Save catalog' })
      // Has to be read before the field is filled, as afterwards the text would be there in any
      // case.
      const isThere = (await addon.inputValue()) === `Hair, ${way}`
      await addon.fill(`Hair, ${way}`)
      // Null needs both signs: the text was there already and no save button shows. If the text
      // was there but the button still shows, the catalog has unsaved changes and is saved again.
      return isThere && !(await save.isVisible()) ? null : save
    },
    stored: async (owner) =>
      (await owner.from('business_addons').select('description').eq('id', ADDON.untaxed).single()).data?.description,
    expected: (way: Way) => `Hair, ${way}`,
    log: ['Products & Services updated'],
  },
  {
    name: 'a new gift card for sale',
    open: async (page, way) => {
      await openCatalog(page)
      await page.getByRole('button', { name: 'Add gift card' }).click()
      // The way in the name lets the next entry find this very card and delete it.
      await page.getByLabel('Name', { exact: true }).fill(`Shine ${way}`)
      return page.getByRole('button', { name: 'Save gift card' })
    },
    // The first one makes their category.
    stored: async (owner, way) => [
      (await owner.from('gift_card_products').select('name').eq('name', `Shine ${way}`)).data?.length,
      (await owner.from('service_categories').select('name').eq('name', 'Gift Cards')).data?.length,
    ],
    expected: [1, 1],
  },
  {
    name: 'a gift card for sale that is deleted',
    open: async (page, way) => {
      await openCatalog(page)
      const card = page.locator('#gcp-section').getByRole('group', { name: `Shine ${way}` })
      // A card that is no longer listed has been deleted, so no button is returned.
      return (await card.isVisible()) ? card.getByRole('button', { name: 'Delete' }) : null
    },
    confirm: 'Remove',
    // Reads the rows themselves and not their number, so a deleted card gives an empty list.
    stored: async (owner, way) =>
      (await owner.from('gift_card_products').select('name').eq('name', `Shine ${way}`)).data,
    expected: [],
  },
]
