/*
 * Draws the editable list of a customer's addresses, phones or mails; one table of texts and
 * limits lets the same code serve all three kinds. The rows belong to the caller: handlers write
 * into them directly and, except for a new label, call the caller's `redraw` afterwards. That
 * function has to draw at once, because adding and removing look for a field right after it to set
 * the focus.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { initAddressAutocomplete, pickedPlace } from '../../shared/platform/address-completion.ts'
import { type BookKind, LABELS } from '../../shared/rules/customers/address-book.ts'
import { mapsUrl } from '../../shared/rules/jobs/place.ts'
import { formatPhoneUS } from '../../shared/rules/values/phone.ts'
import { asDropdown } from '../../shared/ui/fields/dropdown.ts'
import { removes } from '../../shared/ui/lists/removes.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { type EntryRow, entryOf, newEntry } from './form-state.ts'

const ENTRY_CONFIG = {
  address: {
    title: 'Addresses',
    noun: 'Address',
    type: 'text',
    placeholder: 'Street, city, state, ZIP',
    maxLength: 300,
  },
  phone: { title: 'Phone Numbers', noun: 'Phone', type: 'tel', placeholder: '(555) 010-0123', maxLength: 40 },
  email: { title: 'Emails', noun: 'Email', type: 'email', placeholder: 'name@example.com', maxLength: 254 },
} as const

export interface EntryRowsOptions {
  kind: BookKind
  rows: EntryRow[]
  help?: string
  redraw: () => void
}

/**
 * Built on the row's own id and not on its position, so it stays with the row when others are
 * removed. The place for the error message has the same id with `-err` at the end.
 */
export const inputId = (row: EntryRow) => `cf-entry-${row.id}`

/** The customer's addresses, phones or mails, each with a label. Edits the caller's list in place. */
export function entryRows(options: EntryRowsOptions): TemplateResult {
  const { kind, rows, help, redraw } = options
  const { title, noun } = ENTRY_CONFIG[kind]
  const add = () => {
    const row = newEntry(kind)
    rows.push(row)
    redraw()
    document.getElementById(inputId(row))?.focus()
  }
  return html`<section class="stack-3 cf-part" aria-label=${title}>
    <div class="apart cf-head">
      <h3 class="card-title">${title}</h3>
      <button type="button" class="btn btn-text" aria-label="Add ${noun.toLowerCase()}" @click=${add}>
        ${icon('plus', 'sm')} Add
      </button>
    </div>
    ${repeat(
      rows,
      ({ id }) => id,
      (row, at) => entryRow(options, row, at),
    )}
    ${help ? html`<p class="fld-help">${help}</p>` : nothing}
  </section>`
}

function entryRow({ kind, rows, redraw }: EntryRowsOptions, row: EntryRow, at: number): TemplateResult {
  const { noun, type, placeholder, maxLength } = ENTRY_CONFIG[kind]
  // Counted from one for people, so the second phone is "Phone 2". The number moves up when an
  // earlier row goes; the id does not.
  const name = `${noun} ${at + 1}`
  const id = inputId(row)
  const typed = ({ currentTarget }: Event) => {
    const input = currentTarget as HTMLInputElement
    row.text = input.value
    // Text and picked place are set together on each input, so the place is asked for again
    // whenever the text changes. The redraw then shows or hides the map link to match.
    row.picked = pickedPlace(input)
    redraw()
  }
  const tidy = () => {
    // Done on `change`, when the typing is finished: formatting on every key would move the cursor
    // under the user's hands.
    if (kind === 'phone') row.text = formatPhoneUS(row.text)
    redraw()
  }
  const remove = () => {
    rows.splice(at, 1)
    redraw()
    // The focus goes to the row that moved into the gap, or to the new last one. Of three rows,
    // removing the second (`at` 1) leads to the former third; removing the third (`at` 2) gives
    // the smaller of 2 and 1, the second. A row is always left, because the remove button is drawn
    // only when there is more than one.
    document.getElementById(inputId(rows[Math.min(at, rows.length - 1)]!))?.focus()
  }
  const placeId = entryOf(kind, row).place_id
  return html`<div class="fld">
    <div class="flow cf-entry cf-entry-${kind}">
      ${labelPicker(kind, row, `${name} label`)}
      <span class="cf-input">
        <input
          id=${id}
          type=${type}
          aria-label=${name}
          placeholder=${placeholder}
          maxlength=${maxLength}
          autocomplete="off"
          .value=${row.text}
          @input=${typed}
          @change=${tidy}
          ${kind === 'address' ? ref(complete) : nothing}
        />
        ${
          placeId
            ? html`<a
                class="btn btn-icon"
                href="${mapsUrl({ kind: 'field', name: null, address: row.text })}&query_place_id=${encodeURIComponent(placeId)}"
                target="_blank"
                rel="noopener"
                aria-label="Open in Google Maps"
                >${icon('pin')}</a
              >`
            : nothing
        }
      </span>
      ${
        rows.length > 1
          ? html`<button type="button" class="btn btn-icon" aria-label="Remove ${name.toLowerCase()}" @click=${removes(name, remove)}>
              ${icon('x')}
            </button>`
          : nothing
      }
    </div>
    <p class="fld-err" id="${id}-err" role="alert"></p>
  </div>`
}

/**
 * lit calls this with the element when it appears and with nothing when it goes, hence the check.
 * As one function for the whole module it stays the same between drawings; a new one each time
 * would be called again on every redraw.
 */
function complete(input?: Element): void {
  if (input) void initAddressAutocomplete(input as HTMLInputElement)
}

function labelPicker(kind: BookKind, row: EntryRow, name: string): TemplateResult {
  // A row without a label shows the first usual one, but `row.label` stays empty until somebody
  // picks.
  const current = row.label || LABELS[kind][0]
  const pick = ({ target }: Event) => {
    row.label = (target as HTMLSelectElement).value
  }
  // A label from elsewhere stays a choice beside the usual ones.
  return html`<select aria-label=${name} @change=${pick} ${asDropdown()}>
    ${[...new Set([...LABELS[kind], current])].map((label) => html`<option .selected=${label === current}>${label}</option>`)}
  </select>`
}
