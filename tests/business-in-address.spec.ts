import { expect, test } from './fixtures.ts'

const accent = () => getComputedStyle(document.documentElement).getPropertyValue('--brand-accent').trim().toLowerCase()
const loaded = () => window.APP_CONFIG?.loaded

test('a page takes the name and colours of the business in its address', async ({ page }) => {
  await page.goto('/admin/?b=HARBOR')
  await page.waitForFunction(loaded)
  expect(await page.evaluate(() => window.APP_CONFIG.settings?.name)).toBe('Harbor Auto Spa')
  expect(await page.evaluate(accent)).not.toBe('#ffaa00')
})

test('an unknown business, or a back end that fails half way, gives the whole demo business', async ({
  page,
  local,
}) => {
  await page.goto('/admin/?b=nowhere')
  await page.waitForFunction(loaded)
  expect(await page.evaluate(accent)).toBe('#ffaa00')
  expect(await page.evaluate(() => window.APP_CONFIG.businessId)).toBe('nowhere')

  await local('switches', { 'rest:business_addons': '500' })
  await page.goto('/admin/?b=harbor')
  await page.waitForFunction(loaded)
  expect(await page.evaluate(() => window.APP_CONFIG.settings?.name)).toBe('Demo Detailing Co')
  expect(await page.evaluate(() => window.APP_CONFIG.services.length)).toBe(21)
})
