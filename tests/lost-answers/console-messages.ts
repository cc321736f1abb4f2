/*
 * These entries describe writes that start from the message screens: texts, words to colleagues,
 * stars, blocks, campaigns, a test text and a mail sender. In each, open leads the page up to the
 * button that would do the write and returns it unpressed, or returns null where the screen shows
 * that the write is done. The stored functions then read the outcome through the owner's client,
 * to be held against expected. Texts and customers differ by way, so one way's rows are not taken
 * for the other's. The mail sender is a single setting for both ways and is therefore reset in
 * prepare.
 */
import type { Page } from '@playwright/test'
import { CUSTOMER } from '../../backend/seed/ids.ts'
import { openPane } from '../console.ts'
import { expect } from '../fixtures.ts'
import type { Way, WrittenKind } from './kind.ts'

/** Each way has a customer of its own. */
const customerOf = (way: Way) =>
  way === 'again'
    ? { id: CUSTOMER.imani, name: /^Imani/, phone: '+17325550131' }
    : { id: CUSTOMER.nora, name: /^Nora/, phone: '+17325550121' }

/**
 * The filter keeps the click off hidden buttons of the same name. The returned dialog is a
 * locator, looked up anew at each use.
 */
async function openCenter(page: Page) {
  await page.getByRole('button', { name: 'Message Center' }).filter({ visible: true }).click()
  return page.getByRole('dialog', { name: 'Message Center' })
}

/**
 * Waiting for the region matters to callers: what they fill in next belongs to the conversation
 * just chosen.
 */
async function openConversation(page: Page, way: Way) {
  const center = await openCenter(page)
  await center
    .getByRole('button', { name: customerOf(way).name })
    .first()
    .click()
  await expect(center.getByRole('region', { name: /^Messages with/ })).toBeVisible()
  return center
}

/** The menu names what would be done next. */
const marked = (name: string, item: string, more: Pick<WrittenKind, 'stored' | 'expected'>): WrittenKind => ({
  name,
  open: async (page, way) => {
    // The list has to be loaded before anyone is looked for in it. isVisible answers at once, so
    // on an empty list it would say false and a conversation still to come would pass for a
    // blocked one.
    const center = await openCenter(page)
    await expect(center.getByRole('button', { name: /^Bayline/ })).toBeVisible()
    // A blocked one is no longer among them.
    const conversation = center.getByRole('button', { name: customerOf(way).name }).first()
    if (!(await conversation.isVisible())) return null
    await conversation.click()
    await center.getByRole('button', { name: 'More actions' }).click()
    await expect(page.getByRole('menu')).toBeVisible()
    // What is done already has its opposite there.
    const entry = page.getByRole('menuitem', { name: item, exact: true })
    // The menu is known to be open here, so a missing entry means that its opposite stands there
    // and nothing is left to press.
    return (await entry.isVisible()) ? entry : null
  },
  ...more,
})

/**
 * The way makes the body unique, and the stored functions find their row by it. A text stored
 * twice would come back as two elements.
 */
const written = (way: Way) => `See you at nine, ${way}.`

export const CONSOLE_MESSAGES: WrittenKind[] = [
  {
    name: 'a text',
    open: async (page, way) => {
      const center = await openConversation(page, way)
      await center.getByRole('textbox', { name: 'Message' }).fill(written(way))
      return center.getByRole('button', { name: 'Send', exact: true })
    },
    stored: async (owner, way) => (await owner.from('sms_messages').select('status').eq('body', written(way))).data,
    expected: [{ status: 'sent' }],
    messages: ['See you at nine'],
  },
  {
    name: 'a word to a colleague',
    open: async (page, way) => {
      const center = await openCenter(page)
      await center.getByRole('tab', { name: /^Employees/ }).click()
      await center.getByRole('button', { name: 'Select employee' }).click()
      await center.getByRole('button', { name: /Marcus Bell.*Manager/ }).click()
      await center.getByRole('textbox', { name: 'Message' }).fill(written(way))
      return center.getByRole('button', { name: 'Send', exact: true })
    },
    stored: async (owner, way) => (await owner.from('team_messages').select('body').eq('body', written(way))).data,
    expected: (way: Way) => [{ body: written(way) }],
  },
  marked('a star', 'Star conversation', {
    // The thread's key is the customer's id, while a block is kept under the phone number.
    stored: async (owner, way) =>
      (await owner.from('sms_thread_flags').select('starred').eq('thread_key', customerOf(way).id)).data,
    expected: [{ starred: true }],
  }),
  marked('a blocked number', 'Block number', {
    stored: async (owner, way) =>
      (await owner.from('sms_blocks').select('phone').eq('phone', customerOf(way).phone)).data,
    expected: (way: Way) => [{ phone: customerOf(way).phone }],
  }),
  {
    name: 'a campaign',
    open: async (page, way) => {
      await page.getByRole('button', { name: 'Campaigns', exact: true }).click()
      await page.getByRole('checkbox', { name: 'Priya Raman' }).check()
      await page.getByLabel('Message', { exact: true }).fill(written(way))
      return page.getByRole('button', { name: 'Send now to 1' })
    },
    confirm: 'Send now',
    stored: async (owner, way) =>
      (await owner.from('sms_campaigns').select('sent_count').eq('body', written(way))).data,
    expected: [{ sent_count: 1 }],
    messages: ['See you at nine'],
  },
  {
    name: 'a test text',
    open: async (page) => {
      await openPane(page, 'Text Messages')
      await page.getByLabel('Send a test to').fill('(555) 123-4567')
      return page.getByRole('button', { name: 'Send test' })
    },
    // No table is read for this one; the text that goes out is its only trace.
    stored: async () => null,
    expected: null,
    messages: ['This is a test text'],
  },
  {
    name: 'an own sender of mails with its test',
    // Both ways share the one setting, so the key of an earlier run has to go first, or the form
    // would not be offered.
    prepare: (owner) =>
      owner.functions.invoke('manage-email-domain', { body: { action: 'disconnect_own_key', businessId: 'demo' } }),
    open: async (page) => {
      await openPane(page, 'Notifications')
      const form = page.getByText('Already use Resend?')
      // Either of the two shows that the pane has loaded. Only then does a missing form mean that
      // the account is connected already.
      await expect(form.or(page.getByRole('button', { name: 'Disconnect my Resend account' }))).toBeVisible()
      if (!(await form.isVisible())) return null
      // The text is clicked only while the key field is hidden; fields that are open already are
      // left as they are.
      if (!(await page.getByLabel('Resend API key').isVisible())) await form.click()
      await page.getByLabel('Resend API key').fill('re_12345678')
      await page.getByLabel('Send from', { exact: true }).fill('crew@example.com')
      return page.getByRole('button', { name: 'Test & connect' })
    },
    stored: async (owner) => (await owner.from('business_settings').select('email_mode').single()).data,
    expected: { email_mode: 'own_key' },
    messages: ['Your Resend account works'],
  },
]
