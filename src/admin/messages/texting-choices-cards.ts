/*
 * Draws the cards for the automatic texts and for the business's own legal texts. Both read the
 * choices they are given and report each edit through set, which in texting.ts copies it onto the
 * form being edited and redraws. Nothing is saved from here; that waits for the pane's Save
 * button.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { BUSINESS_ID } from '../../shared/business/backend.ts'
import { AUTOMATIC_TEXTS } from '../../shared/rules/messages/automatic.ts'
import { publicOrigin } from '../../shared/rules/messages/public-origin.ts'
import { switchRow } from '../../shared/ui/fields/switch.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { rows } from '../../shared/ui/lists/row.ts'
import { field } from '../../shared/ui/sheet/edit-sheet.ts'
import { LONGEST_LEGAL_TEXT, type TextingChoices } from './texting-choices.ts'

/**
 * Takes just the fields that changed. They are merged one level deep, so a nested value such as
 * toggles must be passed whole.
 */
type Set = (to: Partial<TextingChoices>) => void

export const choiceCards = (choices: TextingChoices, set: Set) => html`${automaticTexts(choices, set)}
  ${legalTexts(choices, set)}`

function automaticTexts({ toggles }: TextingChoices, set: Set): TemplateResult {
  // One switch for each entry of AUTOMATIC_TEXTS, whose key names both the element and the toggle.
  const switches = AUTOMATIC_TEXTS.map(({ key, label }) =>
    switchRow({
      id: `tx-${key}`,
      label,
      checked: toggles[key],
      // The other toggles are copied along, because { toggles: { reminder_24h: false } } alone
      // would replace the whole record and lose them.
      onChange: (on) => set({ toggles: { ...toggles, [key]: on } }),
    }),
  )
  return card(
    { title: 'Automatic texts' },
    html`${rows(switches)}
      <p class="fld-help">
        Confirmations and reminders go to customers who ticked text messages on the booking page; review requests only
        to customers who agreed to offers. Anyone who replies STOP never gets another text.
      </p>`,
  )
}

/**
 * Turning the switch off hides the two text areas but leaves their texts in the form, so turning
 * it on again before saving brings them back. Saving while it is off stores empty legal
 * preferences.
 */
function legalTexts({ ownLegal, terms, privacy }: TextingChoices, set: Set): TemplateResult {
  // The limit here counts what is typed, blanks included; columnsOf trims first and then cuts to
  // the same length.
  const text = (id: string, label: string, value: string, onInput: (value: string) => void) =>
    field({ id, label, value, onInput, tag: 'textarea', attrs: { rows: 6, maxlength: LONGEST_LEGAL_TEXT } })
  return card(
    { title: 'Terms & Privacy' },
    html`<p class="fld-help">
        Your booking page links to these pages. They are written for you from your business details.
      </p>
      <p class="tx-links">${legalLink('terms', 'View Terms')} ${legalLink('privacy', 'View Privacy')}</p>
      ${rows(
        switchRow({
          id: 'tx-own-legal',
          label: 'Use my own text',
          checked: ownLegal,
          onChange: (on) => set({ ownLegal: on }),
        }),
      )}
      ${
        ownLegal
          ? html`${text('tx-terms', 'Terms of Service', terms, (value) => set({ terms: value }))}
            ${text('tx-privacy', 'Privacy Policy', privacy, (value) => set({ privacy: value }))}
            <p class="fld-help">
              Keep the SMS lines (STOP, HELP, message frequency, no sharing of phone numbers) — carriers check them.
            </p>`
          : nothing
      }`,
  )
}

/**
 * The link carries only the business and the document, so edits not yet saved do not travel with
 * it. It opens in a new tab, which leaves the pane and those edits in place.
 */
const legalLink = (doc: 'terms' | 'privacy', label: string) => html`<a
  href="${publicOrigin()}/legal/?b=${encodeURIComponent(BUSINESS_ID)}&doc=${doc}"
  target="_blank"
  rel="noopener"
  >${label}</a
>`
