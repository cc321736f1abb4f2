/*
 * Edits the name, contact details and address of the business, and the separate address for
 * internal notices. In the draft all fields are texts and a missing value is an empty one, while
 * the row holds null for it. The list CONTACTS drives reading and saving through eachContact; the
 * name is handled apart because it must not be blank. The stored step gives the shell its identity
 * anew.
 */
import { html, type TemplateResult } from 'lit-html'
import { mailFault } from '../../../shared/rules/values/text.ts'
import { shellIdentity } from '../../../shared/shell/identity.ts'
import * as TovrenaShell from '../../../shared/shell/shell.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { type FieldOptions, field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import { settingsRow } from '../../core/settings-row.ts'
import type { Form, Pane, Settings } from '../../core/slots/panes.ts'

/**
 * A key added here is read and saved without further code, but has to be a column of the row and
 * needs an input in draw.
 */
const CONTACTS = ['email', 'phone', 'website', 'address', 'city', 'state', 'zip', 'notification_email'] as const

type BusinessDraft = Record<'name' | (typeof CONTACTS)[number], string>

/** Who the business is, as customers read it. */
export const businessPane: Pane<BusinessDraft> = {
  saveLabel: 'Save Business Info',
  read: (row) => ({ name: row.name, ...eachContact((key) => row[key] ?? '') }),
  // The stored address goes along with the typed one, and is undefined while there is no settings
  // row. Phone, website and postal address are not checked.
  check: (draft) => ({
    'set-biz-name': draft.name.trim() ? '' : 'Enter the name of your business.',
    'set-biz-email': mailFault(draft.email, settingsRow.now?.email),
    'set-biz-notif-email': mailFault(draft.notification_email, settingsRow.now?.notification_email),
  }),
  // A contact of nothing but spaces becomes null, which clears it. The name has no such fallback,
  // since check reports a blank one.
  columns: (draft) => ({ name: draft.name.trim(), ...eachContact((key) => draft[key].trim() || null) }),
  stored() {
    TovrenaShell.setIdentity(shellIdentity())
    return undefined
  },
  draw,
}

/**
 * Calls the function once per contact key and gathers the answers under the same keys. As a const
 * it is ready when read and columns run, but not while businessPane is being built.
 */
const eachContact = <Value>(of: (key: (typeof CONTACTS)[number]) => Value) =>
  Object.fromEntries(CONTACTS.map((key) => [key, of(key)])) as Record<(typeof CONTACTS)[number], Value>

function draw({ draft, set }: Form<BusinessDraft>): TemplateResult {
  // Ties an input to the draft field of the same key; the type keeps callers from passing a value
  // or handler of their own.
  const text = (key: keyof BusinessDraft & keyof Settings, options: Omit<FieldOptions, 'value' | 'onInput'>) =>
    field({ ...options, value: draft[key], onInput: (typed) => set({ [key]: typed }) })
  return html`${card(
    { title: 'Your business', sub: 'Shown on invoices, estimates and the pages your customers open.' },
    html`${text('name', { id: 'set-biz-name', label: 'Business Name', attrs: { autocomplete: 'organization' } })}
      <div class="pane-pair">
        ${text('email', { id: 'set-biz-email', label: 'Email', type: 'email', attrs: { autocomplete: 'email' } })}
        ${text('phone', { id: 'set-biz-phone', label: 'Phone', type: 'tel', attrs: { autocomplete: 'tel' } })}
      </div>
      ${text('website', { id: 'set-biz-website', label: 'Website', type: 'url', attrs: { autocomplete: 'url' } })}`,
  )}
  ${card(
    { title: 'Address' },
    html`${text('address', { id: 'set-biz-address', label: 'Address', attrs: { autocomplete: 'street-address' } })}
      <div class="pane-pair">
        ${text('city', { id: 'set-biz-city', label: 'City', attrs: { autocomplete: 'address-level2' } })}
        ${text('state', { id: 'set-biz-state', label: 'State', attrs: { autocomplete: 'address-level1' } })}
        ${text('zip', { id: 'set-biz-zip', label: 'ZIP', attrs: { autocomplete: 'postal-code' } })}
      </div>`,
  )}
  ${card(
    { title: 'Notices to you' },
    text('notification_email', {
      id: 'set-biz-notif-email',
      label: 'Internal Notification Email',
      type: 'email',
      help: 'For your own inbox. Customers write to the email above.',
      attrs: { autocomplete: 'email' },
    }),
  )}`
}
