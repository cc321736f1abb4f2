import type { SupabaseClient } from '@supabase/supabase-js'
import { ADDON, CUSTOMER } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

/** A taxable detail of $240 and $40 of untaxed pet hair. */
async function newJob(owner: SupabaseClient, customer_id: string): Promise<string> {
  const job = { customer_id, package: 'Full Detail', status: 'Confirmed', service_date: '2031-05-06' }
  const { data } = await owner.from('jobs').insert(job).select('id').single().throwOnError()
  const p_items = [
    { kind: 'service', name: 'Full Detail', qty: 1, unit_price: 240 },
    { kind: 'addon', addon_id: ADDON.untaxed, name: 'Pet hair', qty: 1, unit_price: 40 },
  ]
  await owner.rpc('job_save_items', { p_job: data.id, p_items }).throwOnError()
  return data.id
}

const sheet = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
const totals = (page: Page) => page.getByRole('region', { name: 'Line items' }).locator('.totals')

async function adjust(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'Apply adjustment' }).click()
  await page.getByRole('menuitem', { name, exact: true }).click()
}

test('a job gets a code, a fee and its tax, and the database agrees with every line', async ({ page, owner }) => {
  const job = await newJob(owner, CUSTOMER.priya)
  await signIn(page, 'owner')
  await openJob(page, job)
  await expect(totals(page)).toContainText('Subtotal $280.00')

  await adjust(page, 'Coupon')
  await sheet(page, 'Apply code').getByLabel('Code').fill('spr')
  await sheet(page, 'Apply code').getByRole('button', { name: 'Apply' }).click()
  await expect(sheet(page, 'Apply code')).toContainText("This code isn't valid")
  await sheet(page, 'Apply code').getByLabel('Code').fill('spring 10')
  await sheet(page, 'Apply code').getByRole('button', { name: 'Apply' }).click()
  await expect(totals(page)).toContainText('Code SPRING10 −$28.00')

  await adjust(page, 'Fee')
  await sheet(page, 'Fee').getByRole('button', { name: 'Travel fee · $25.00' }).click()
  await sheet(page, 'Fee').getByRole('button', { name: 'Add fee' }).click()
  await expect(totals(page)).toContainText('Travel fee +$25.00')

  await adjust(page, 'Tax rate')
  await sheet(page, 'Tax rate').getByLabel('Rate (%)').fill('8')
  await expect(sheet(page, 'Tax rate')).toContainText('Tax on this job: $18.99 (taxable lines only)')
  await sheet(page, 'Tax rate').getByRole('button', { name: 'Apply' }).click()
  await expect(totals(page)).toContainText('Tax 8% +$18.99')
  await expect(totals(page)).toContainText('Total $295.99')
  await expect(totals(page)).toContainText('Amount due $295.99')

  const { data } = await owner.from('jobs').select('total,balance_due').eq('id', job).single()
  expect(data).toEqual({ total: 295.99, balance_due: 295.99 })
})
