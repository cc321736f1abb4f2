/*
 * Opens the admin page with a business id in the address and reads `window.APP_CONFIG` and the
 * accent colour to see whose settings were applied. Unreadable public settings lead to the
 * complete demo business, an unreadable catalog to an empty one, and in neither case may someone
 * enter the wrong business. Tests wait for `loaded` before reading the configuration.
 */
import { expect, signIn, test } from './fixtures.ts'

const accent = () => getComputedStyle(document.documentElement).getPropertyValue('--brand-accent').trim().toLowerCase()
/**
 * Runs inside the page and may be asked before the configuration exists, hence the optional
 * access.
 */
const loaded = () => window.APP_CONFIG?.loaded

test('a page takes the name and colours of the business in its address', async ({ page }) => {
  await page.goto('/admin/?b=HARBOR')
  await page.waitForFunction(loaded)
  expect(await page.evaluate(() => window.APP_CONFIG.settings?.name)).toBe('Harbor Auto Spa')
  expect(await page.evaluate(accent)).not.toBe('#ffaa00')
})

test('an unknown business, or settings that cannot be read, give the whole demo business', async ({ page, local }) => {
  await page.goto('/admin/?b=nowhere')
  await page.waitForFunction(loaded)
  expect(await page.evaluate(accent)).toBe('#ffaa00')
  // The look is the demo's, but the id from the address is kept.
  expect(await page.evaluate(() => window.APP_CONFIG.businessId)).toBe('nowhere')

  await local('switches', { 'rest:business_settings_public': '500' })
  await page.goto('/admin/?b=harbor')
  await page.waitForFunction(loaded)
  expect(await page.evaluate(() => window.APP_CONFIG.settings?.name)).toBe('Demo Detailing Co')
  // The demo's services come along with its name, so the two are not mixed from different
  // businesses.
  expect(await page.evaluate(() => window.APP_CONFIG.services.length)).toBe(21)
})

test('a business stays itself, and refused, when its catalog cannot be read', async ({ page, local }) => {
  await local('switches', { 'rest:business_addons': '500!', 'rest:business_services': '500!' })
  await page.goto('/admin/?b=harbor')
  await page.waitForFunction(loaded)
  expect(await page.evaluate(() => window.APP_CONFIG.settings?.name)).toBe('Harbor Auto Spa')
  // An empty list, not the demo's services under this business's name.
  expect(await page.evaluate(() => window.APP_CONFIG.services)).toEqual([])
  await signIn(page, 'paused.owner')
  await expect(page.getByRole('alert')).toContainText('Account suspended')
})

test('nobody enters a business whose settings could not be read, and the next try does', async ({ page, local }) => {
  // Nothing clears this switch before "Try again", so the failure must not extend to that second
  // try.
  await local('switches', { 'rest:business_settings_public': '500' })
  await signIn(page, 'harbor.owner')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByRole('complementary', { name: 'Menu' })).toContainText('Harbor Auto Spa')
})
