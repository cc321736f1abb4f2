/*
 * Holds three small settings panes: defaults for new proposals, what is printed on PDFs, and the
 * reminder and offer choices for new customers. All three take the same path: a merge function
 * makes the draft from its column, the inputs patch it, and the same function shapes it again on
 * saving. None of them has a check of its own. The columns are separate, so saving one pane does
 * not write the others.
 */
import { html } from 'lit-html'
import {
  mergeCustomer,
  mergePdf,
  mergeProposal,
  type PdfPrefs,
  VALID_DAYS,
} from '../../../shared/rules/settings/prefs-documents.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Pane } from '../../core/slots/panes.ts'
import { switches } from '../fields.ts'

/** What new estimates, invoices and customers start from. */

export const proposalPane: Pane<ReturnType<typeof mergeProposal>> = {
  saveLabel: 'Save Proposal',
  read: (row) => mergeProposal(row.proposal_prefs),
  columns: (draft) => ({ proposal_prefs: mergeProposal(draft) }),
  // The select works with texts, so valid_days goes out through String and comes back through
  // Number. A 0 is shown as "No expiry", because the label tests the number for being truthy; 30
  // would read "30 days".
  draw: ({ draft, set }) =>
    card(
      { label: 'Proposal' },
      html`${field({
        id: 'propp-valid',
        label: 'New proposals are valid for',
        value: draft.valid_days,
        options: VALID_DAYS.map((days) => [String(days), days ? `${days} days` : 'No expiry']),
        onInput: (days) => set({ valid_days: Number(days) }),
      })}
      ${field({
        id: 'propp-comment',
        label: 'Default comment',
        tag: 'textarea',
        value: draft.comment,
        attrs: { rows: 4, maxlength: 1000, placeholder: 'Pre-fills the Notes of every new proposal' },
        onInput: (comment) => set({ comment }),
      })}`,
    ),
}

export const pdfPane: Pane<PdfPrefs> = {
  saveLabel: 'Save PDF',
  read: (row) => mergePdf(row.pdf_prefs),
  columns: (draft) => ({ pdf_prefs: mergePdf(draft) }),
  // The form is passed on whole because switches works on the draft by key. A switch added here
  // needs its key in PdfPrefs.
  draw: (form) =>
    card(
      { label: 'PDF' },
      html`${field({
        id: 'pdfp-memo',
        label: 'Terms & notes',
        tag: 'textarea',
        value: form.draft.memo,
        attrs: {
          rows: 5,
          maxlength: 2000,
          placeholder: 'Printed at the bottom of every invoice. Leave empty to hide.',
        },
        onInput: (memo) => form.set({ memo }),
      })}
      ${switches(form, 'pdfp', [
        ['hide_business_address', 'Hide business address'],
        ['hide_customer_info', 'Hide customer info (phone, email, address)'],
        ['hide_pricing', 'Hide pricing'],
        ['hide_qty_unit', "Hide each line item's quantity and unit price"],
        ['require_signature', 'Ask the customer to sign before paying online'],
      ])}`,
    ),
}

export const customerPane: Pane<ReturnType<typeof mergeCustomer>> = {
  saveLabel: 'Save Customer',
  read: (row) => mergeCustomer(row.customer_prefs),
  columns: (draft) => ({ customer_prefs: mergeCustomer(draft) }),
  // Both settings are plain yes or no choices, so switches draws the whole content of the card
  // from their keys.
  draw: (form) =>
    card(
      {
        title: 'New customers',
        sub: 'Defaults for customers you add from now on. Existing customers keep their own choice (change it on their profile).',
      },
      switches(form, 'custp', [
        ['default_reminders', 'Receive automated reminders'],
        ['default_offers', 'Receive exclusive offers and news'],
      ]),
    ),
}
