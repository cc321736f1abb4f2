import type { Locator, Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'
import { EVENT } from '../backend/seed/ids.ts'
import { openPane } from './console.ts'

/** A form that changes a stored record, as the journeys over all of them use it. */
export interface EditedForm {
  name: string
  /** The Owner, when left out. */
  as?: string
  /** Opens the form on a page whose person is signed in. */
  open: (page: Page) => Promise<Locator>
  save: string
  /** Where the form writes. */
  writes: RegExp
  /** Two fields of one record; each way fills in a value. */
  fill: { one: (form: Locator, text: string) => Promise<void>; other: (form: Locator, text: string) => Promise<void> }
  /** What `one` holds when the form opens. */
  before: string
  /** A new value for each field. */
  values: { one: string; other: string }
  /** What the database has of both. */
  stored: (owner: SupabaseClient) => Promise<[one: string, other: string]>
}

/** Two columns of one row, as texts. */
const columnsOf =
  (table: string, row: Record<string, string>, one: string, other: string): EditedForm['stored'] =>
  async (owner) => {
    const { data } = await owner.from(table).select(`${one},${other}`).match(row).single().throwOnError()
    const found = data as unknown as Record<string, unknown>
    return [String(found[one] ?? ''), String(found[other] ?? '')]
  }

const labelled = (label: string) => async (form: Locator, text: string) => form.getByLabel(label).fill(text)

export const EDITED_FORMS: EditedForm[] = [
  {
    name: 'a shop',
    open: async (page) => {
      await openPane(page, 'Shops')
      await page.getByRole('group', { name: 'Airport Bay' }).getByRole('button', { name: 'Edit' }).click()
      return page.getByRole('dialog', { name: 'Edit shop' })
    },
    save: 'Save shop',
    writes: /rest\/v1\/shops/,
    fill: { one: labelled('Jobs per time slot'), other: labelled('Phone') },
    before: '1',
    values: { one: '7', other: '555 0100' },
    stored: columnsOf('shops', { name: 'Airport Bay' }, 'capacity_per_slot', 'phone'),
  },
  {
    name: 'an event',
    open: async (page) => {
      await page
        .getByRole('button', { name: /^Ceramic coating consultation/ })
        .first()
        .click()
      return page.getByRole('dialog', { name: 'Edit event' })
    },
    save: 'Save event',
    writes: /rpc\/event_save/,
    fill: { one: labelled('Notes'), other: labelled('Title') },
    before: '',
    values: { one: 'Bring samples', other: 'Coating talk' },
    stored: columnsOf('events', { id: EVENT.consultation }, 'notes', 'title'),
  },
]
