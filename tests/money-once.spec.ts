import type { Locator } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { JOB } from '../backend/seed/ids.ts'
import { openJob } from './console.ts'
import { expect, type Page, signIn, test } from './fixtures.ts'

/** Money that is given, charged or taken off moves once, though the person words it anew after a lost answer. */

interface Dialog {
  name: string
  open: (page: Page) => Promise<Locator>
  /** What is typed at first, by the labels of the fields, and what is changed after the lost answer. */
  typed: Record<string, string>
  changed: Record<string, string>
  save: string
  /** Loses the answer, and what the page would learn by reading. */
  switches: Record<string, string>
  /** What the person is told. */
  told: string | RegExp
  stored: (owner: SupabaseClient) => Promise<unknown[] | null>
  expected: unknown[]
}

const adjust = (item: string) => async (page: Page) => {
  await openJob(page, JOB.travelAndTax)
  await page.getByRole('button', { name: 'Apply adjustment' }).click()
  await page.getByRole('menuitem', { name: item, exact: true }).click()
  return page.getByRole('dialog', { name: item === 'Fee' ? 'Fee' : 'Add discount', exact: true })
}

async function openGiftCards(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'eGift Cards' }).click()
  await expect(page.locator('#gc-list')).toBeVisible()
}

const DIALOGS: Dialog[] = [
  {
    name: 'a fee',
    open: adjust('Fee'),
    typed: { Name: 'Long drive', Amount: '30' },
    changed: { Name: 'Long drive to the lake', Amount: '35' },
    save: 'Add fee',
    switches: { 'rpc:job_charge_add': 'lost!', 'rest:jobs': '500!' },
    told: 'Fee added',
    stored: async (owner) =>
      (await owner.from('job_charges').select('name,amount').eq('job_id', JOB.travelAndTax).ilike('name', 'Long%'))
        .data,
    expected: [{ name: 'Long drive to the lake', amount: 35 }],
  },
  {
    name: 'store credit',
    open: async (page) => {
      await openJob(page, JOB.overpaid)
      await page.getByRole('button', { name: 'Walt Jernigan' }).click()
      await page.getByRole('button', { name: 'Add store credit' }).click()
      return page.getByRole('dialog', { name: 'Add store credit' })
    },
    typed: { Amount: '25', Reason: 'Rain' },
    changed: { Reason: 'Rain all day' },
    save: 'Add credit',
    switches: { 'rpc:customer_credit_add': 'lost!', 'rest:customer_credits': '500!' },
    told: '$25.00 credit added by the first try, for “Rain”',
    stored: async (owner) =>
      (await owner.from('customer_credits').select('reason,amount').ilike('reason', 'Rain%')).data,
    expected: [{ reason: 'Rain', amount: 25 }],
  },
  {
    name: 'a gift card',
    open: async (page) => {
      await openGiftCards(page)
      await page.locator('#gc-add').click()
      const form = page.getByRole('dialog', { name: 'New eGift Card' })
      await form.getByLabel('Customer').fill('nora')
      await form.getByRole('button', { name: /Nora Whitfield/ }).click()
      return form
    },
    typed: { Name: 'For the scratch', Amount: '80' },
    changed: { Name: 'For the two scratches' },
    save: 'Create eGift Card',
    switches: { 'rest:gift_cards': 'lost!' },
    told: 'eGift card created.',
    stored: async (owner) =>
      (await owner.from('gift_cards').select('name,balance').ilike('name', 'For the%scratch%')).data,
    expected: [{ name: 'For the two scratches', balance: 80 }],
  },
  {
    name: 'a change of a gift card’s balance',
    open: async (page) => {
      await openGiftCards(page)
      await page.getByRole('button', { name: 'More actions for Birthday card' }).click()
      await page.getByRole('menuitem', { name: 'Adjust balance' }).click()
      return page.getByRole('dialog', { name: 'Adjust balance' })
    },
    typed: { Change: '-5', Reason: 'Wrong amount' },
    changed: { Change: '-6', Reason: 'A wrong amount' },
    save: 'Save change',
    switches: { 'fn:gift-cards': 'lost!' },
    told: /The first try had got through: -\$5\.00, Wrong amount\./,
    stored: async (owner) =>
      (await owner.from('gift_card_redemptions').select('note,amount').ilike('note', '%wrong amount')).data,
    expected: [{ note: 'Wrong amount', amount: -5 }],
  },
]

for (const { name, open, typed, changed, save, switches, told, stored, expected } of DIALOGS) {
  test(`${name} stands once`, async ({ page, owner, local }) => {
    await signIn(page, 'owner')
    const dialog = await open(page)
    const fill = async (fields: Record<string, string>) => {
      for (const [label, text] of Object.entries(fields)) await dialog.getByLabel(label, { exact: true }).fill(text)
    }
    await fill(typed)
    await local('switches', switches)
    await dialog.getByRole('button', { name: save }).click()
    await expect(dialog.getByText('No answer. It may have been saved.')).toBeVisible()
    await local('switches', undefined, 'DELETE')
    await fill(changed)
    await dialog.getByRole('button', { name: save }).click()
    await expect(page.getByText(told)).toBeVisible()
    expect(await stored(owner)).toEqual(expected)
  })
}
