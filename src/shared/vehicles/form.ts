/*
 * Draws the vehicle form from the state it is given and keeps nothing itself. The class decides
 * which parts appear, and each part is a function that takes the same form object. Input goes back
 * through set as a partial change, or through a callback of its own for the VIN, finding, scanning
 * and opening more details. The page follows only when the caller draws the form again with the
 * new state.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { defaultSwitch } from '../customers/entry-fields.ts'
import { label, normalizeVin, type VehicleClass } from '../rules/vehicles/vehicle-info.ts'
import { type Segment, segmented } from '../ui/fields/segmented.ts'
import { badge } from '../ui/lists/badge.ts'
import { row } from '../ui/lists/row.ts'
import { icon } from '../ui/page/icons.ts'
import { VEHICLE_ICONS } from '../ui/page/vehicle-icon.ts'
import { type FieldOptions, field } from '../ui/sheet/edit-sheet.ts'
import {
  COLORS,
  chooseClass,
  chooseMode,
  hasVin,
  MOST_PLATES,
  OTHER_COLOR,
  sizeOf,
  suggestedSize,
  type VehicleFormState,
  VIN_LENGTH,
  vinState,
} from './state.ts'

/** The fields of a vehicle. What is typed stands in state.ts; screen.ts opens the form and stores it. */

/** What the form shows, and where its taps go. */
export interface VehicleForm {
  state: VehicleFormState
  /**
   * An empty list leaves out the whole choice of size.
   */
  sizes: readonly string[]
  /** For a vehicle that was the customer's default when the form opened. */
  wasDefault: boolean
  /**
   * A new vehicle gets no switch for making it the default.
   */
  isNew: boolean
  isMoreOpen: boolean
  /**
   * Shown under the VIN field; an empty text shows nothing.
   */
  ownerWarning: string
  /**
   * Gets only the fields that changed, so the caller has to merge them into the state and keep the
   * rest.
   */
  set: (change: Partial<VehicleFormState>) => void
  onFind: () => void
  onVin: (text: string) => void
  onMore: () => void
  onScan?: () => void
}

const CLASSES: readonly Segment<VehicleClass>[] = [
  { value: 'auto', label: 'Auto', icon: VEHICLE_ICONS.auto },
  { value: 'moto', label: 'Moto', icon: VEHICLE_ICONS.moto },
  { value: 'rv', label: 'RV', icon: VEHICLE_ICONS.rv },
  { value: 'marine', label: 'Marine', icon: VEHICLE_ICONS.marine },
  { value: 'aviation', label: 'Aviation', icon: VEHICLE_ICONS.aviation },
]

/**
 * Only a hint to on-screen keyboards: letters from a hardware keyboard stay as typed, and nothing
 * here changes their case.
 */
const IN_CAPITALS = { autocapitalize: 'characters', spellcheck: 'false' }

/**
 * Each key is also the name of the state field that the text is read from and written to, so
 * renaming one means renaming the other. The satisfies check holds the keys to VehicleFormState
 * and still keeps their exact names for keyof.
 */
const TEXTS = {
  name: { id: 'vf-name', label: 'Name', attrs: { maxlength: 120 } },
  hin: {
    id: 'vf-hin',
    label: 'HIN',
    attrs: { ...IN_CAPITALS, maxlength: 20, placeholder: 'Hull identification number' },
  },
  tail: {
    id: 'vf-tail',
    label: 'Tail number (N-number)',
    attrs: { ...IN_CAPITALS, maxlength: 12, placeholder: 'e.g. N123AB' },
  },
  storedAt: { id: 'vf-stored', label: "Where it's kept", attrs: { maxlength: 120 } },
  colorOther: { id: 'vf-color-other', label: 'Other color', attrs: { maxlength: 40, placeholder: 'e.g. Nardo gray' } },
  stock: { id: 'vf-stock', label: 'Stock number(s)', attrs: { maxlength: 200, placeholder: 'Separate with commas' } },
  notes: { id: 'vf-notes', label: 'Notes', tag: 'textarea', attrs: { maxlength: 1000, rows: 3 } },
} satisfies Partial<Record<keyof VehicleFormState, FieldOptions>>

/**
 * Has no auto or moto, since those two are named through identity and never look up an example
 * here.
 */
const EXAMPLES = {
  rv: { name: 'e.g. 2021 Winnebago View', storedAt: '' },
  marine: { name: 'e.g. Sea Ray 320 Sundancer', storedAt: 'Marina and slip' },
  aviation: { name: 'e.g. Citation CJ3+', storedAt: 'Airport or FBO, e.g. KPDK hangar 4' },
}

export function vehicleForm(form: VehicleForm): TemplateResult {
  const { state, set } = form
  const { cls } = state
  const text = (key: keyof typeof TEXTS, placeholder?: string) => {
    // The label, id and tag go to the field as they are; the attributes are taken out so that
    // defaults and a placeholder can be merged with them.
    const { attrs, ...options } = TEXTS[key]
    return field({
      ...options,
      attrs: { autocomplete: 'off', ...attrs, ...(placeholder && { placeholder }) },
      value: state[key],
      // The computed key makes a change to one field: typing in the notes sends only notes.
      onInput: (value) => set({ [key]: value }),
    })
  }

  // Auto and moto get identity and sizes, the other classes a plain name. Marine, for example,
  // shows a name, HIN, where it's kept and colors, but no plates; aviation has the tail number in
  // place of the HIN. Closing the extra details takes stock and notes off the page, while their
  // text remains in the state.
  return html`
    ${segmented({
      label: 'Vehicle class',
      className: 'vf-classes',
      segments: CLASSES,
      value: cls,
      onPick: (picked) => set(chooseClass(state, picked)),
    })}
    ${cls === 'auto' || cls === 'moto' ? [identity(form), sizes(form)] : text('name', EXAMPLES[cls].name)}
    ${hasVin(cls) ? vinField(form) : nothing}
    ${cls === 'marine' ? text('hin') : nothing}
    ${cls === 'aviation' ? text('tail') : nothing}
    ${cls === 'marine' || cls === 'aviation' ? text('storedAt', EXAMPLES[cls].storedAt) : plates(form)}
    ${colors(form)}
    ${state.color === OTHER_COLOR ? text('colorOther') : nothing}
    <div class="stack-3 vf-more">
      <button type="button" class="btn btn-text" aria-expanded=${String(form.isMoreOpen)} @click=${form.onMore}>
        More details (stock #, notes) ${icon(form.isMoreOpen ? 'chevu' : 'chev', 'sm')}
      </button>
      ${form.isMoreOpen ? [text('stock'), text('notes')] : nothing}
    </div>
    ${
      form.isNew
        ? nothing
        : defaultSwitch({
            id: 'vf-default',
            thing: 'vehicle',
            wasDefault: form.wasDefault,
            checked: state.isDefault,
            onChange: (isDefault) => set({ isDefault }),
          })
    }
  `
}

function identity({ state, set, onFind }: VehicleForm): TemplateResult {
  // The heading is a real label only in typed mode, because the input it points to doesn't exist
  // in library mode.
  const isTyped = state.mode === 'typed'
  return html`<div class="stack-2">
    <div class="apart vf-head">
      ${isTyped ? html`<label class="fld-label" for="vf-typed">Vehicle</label>` : html`<span class="fld-label">Vehicle</span>`}
      ${segmented({
        label: 'How to name it',
        segments: [
          { value: 'library', label: 'Library' },
          { value: 'typed', label: 'Type it' },
        ],
        value: state.mode,
        onPick: (mode) => set(chooseMode(state, mode)),
      })}
    </div>
    ${
      isTyped
        ? html`<input
              id="vf-typed"
              class="control"
              placeholder="e.g. 1967 Shelby GT500 restomod"
              maxlength="120"
              autocomplete="off"
              aria-describedby="vf-typed-help"
              .value=${state.typed}
              @input=${(event: Event) => set({ typed: textOf(event) })}
            />
            <p class="fld-help" id="vf-typed-help">
              Write it the way you'd say it. It shows like this on jobs, invoices and estimates.
            </p>`
        : html`<div class="vf-picked">${picked(state, onFind)}</div>`
    }
  </div>`
}

function picked(state: VehicleFormState, onFind: () => void): TemplateResult {
  const id = 'vf-find'
  // With nothing selected the row invites a search. Afterwards the same id and callback serve to
  // change the selection, so both cases open the finder.
  if (!state.sel) return row({ id, lead: 'search', title: 'Find vehicle', sub: 'Year, make, model', onOpen: onFind })
  return row({
    id,
    lead: VEHICLE_ICONS[state.cls],
    title: label(state.sel),
    sub: vinState(state) === 'verified' ? `From VIN · ${state.vin}` : 'From the vehicle library',
    end: html`<span class="vf-change">Change</span>`,
    onPick: onFind,
  })
}

function sizes({ state, sizes, set }: VehicleForm): TemplateResult | typeof nothing {
  if (!sizes.length) return nothing
  // The suggestion only adds a word to its chip. Which chip is pressed comes from sizeOf, so the
  // two can be different chips.
  const suggested = suggestedSize(state, sizes)
  return html`<div class="stack-2">
    <span class="fld-label">Size for pricing</span>
    <div class="chips" role="group" aria-label="Size for pricing">
      ${sizes.map(
        (size) => html`<button
          type="button"
          class="chip"
          aria-pressed=${String(size === sizeOf(state, sizes))}
          @click=${() => set({ size })}
        >
          ${size === suggested ? `${size} · suggested` : size}
        </button>`,
      )}
    </div>
  </div>`
}

function vinField({ state, onVin, onScan, ownerWarning }: VehicleForm): TemplateResult {
  // Drives two separate signs: verified adds the badge, and check adds the note below the field.
  // Any other result shows neither.
  const check = vinState(state)
  return html`<div class="fld">
    <label for="vf-vin"
      >${state.cls === 'rv' ? 'VIN (optional)' : 'VIN'} ${check === 'verified' ? badge('Verified', 'ok') : nothing}</label
    >
    <div class="flow vf-vin">
      <input
        id="vf-vin"
        class="control vf-capitals"
        placeholder="Type, paste or scan"
        maxlength="40"
        autocapitalize="characters"
        autocomplete="off"
        spellcheck="false"
        aria-describedby="vf-vin-notes"
        .value=${state.vin}
        @input=${(event: Event) => onVin(cleanVin(event.currentTarget as HTMLInputElement))}
      />
      ${
        onScan
          ? html`<button type="button" class="btn" aria-label="Scan VIN" @click=${onScan}>${icon('scan')} Scan</button>`
          : nothing
      }
    </div>
    <div id="vf-vin-notes" class="vf-vin-notes" role="status">
      ${check === 'check' ? html`<p>Check the VIN — it doesn't look right. You can still save.</p>` : nothing}
      ${ownerWarning ? html`<p>${ownerWarning}</p>` : nothing}
    </div>
  </div>`
}

/** Cleans the field itself, with the caret where the person is typing. */
function cleanVin(input: HTMLInputElement): string {
  // Counts what is left of the text before the caret after normalizing. If two of five characters
  // before it are dropped, the caret belongs at 3. It has to be read before the value is replaced,
  // since that can move the caret.
  const caret = normalizeVin(input.value.slice(0, input.selectionStart ?? 0)).length
  // Cutting comes after normalizing, so characters that get dropped don't use up the length. The
  // input's maxlength of 40 applies to the raw text.
  input.value = normalizeVin(input.value).slice(0, VIN_LENGTH)
  // A caret past the cut text is set to its end by the browser.
  input.setSelectionRange(caret, caret)
  // Handing back the field's own value keeps the state equal to what is shown.
  return input.value
}

function plates({ state, set }: VehicleForm): TemplateResult {
  // Changes build a new array, by spreading or by with(), and leave this one as it was. That is
  // why its length still gives the old count after set has run in add.
  const { plates } = state
  const add = () => {
    set({ plates: [...plates, ''] })
    // Ids count from 1: with two plates the new one is vf-plate-3. The input must be on the page
    // by now, so this relies on set redrawing before it returns; otherwise nothing gets the focus.
    document.getElementById(`vf-plate-${plates.length + 1}`)?.focus()
  }
  return html`<div class="stack-2">
    <div class="apart vf-head">
      <span class="fld-label">License plate</span>
      ${
        plates.length < MOST_PLATES
          ? html`<button type="button" class="btn btn-text" @click=${add}>+ Add another</button>`
          : nothing
      }
    </div>
    ${plates.map(
      (plate, at) => html`<input
        id="vf-plate-${at + 1}"
        class="control vf-capitals vf-plate"
        aria-label="License plate ${at + 1}"
        maxlength="12"
        autocapitalize="characters"
        autocomplete="off"
        spellcheck="false"
        .value=${plate}
        @input=${(event: Event) => set({ plates: plates.with(at, textOf(event)) })}
      />`,
    )}
  </div>`
}

function colors({ state, set }: VehicleForm): TemplateResult {
  // Pressing the chosen color again clears it, so a vehicle can go back to having none.
  // OTHER_COLOR comes last and makes vehicleForm show the text field for a color of one's own.
  // Each swatch takes its class from the name in lower case, as in vf-red for Red.
  return html`<div class="stack-2" role="group" aria-labelledby="vf-colors">
    <span class="fld-label" id="vf-colors">Color</span>
    <div class="vf-colors">
      ${[...COLORS, OTHER_COLOR].map(
        (name) => html`<button
          type="button"
          aria-pressed=${String(state.color === name)}
          @click=${() => set({ color: state.color === name ? '' : name })}
        >
          <i class="vf-swatch vf-${name.toLowerCase()}"></i>${name}
        </button>`,
      )}
    </div>
  </div>`
}

/**
 * Works only while the event is being handled, as currentTarget is null afterwards; call it
 * directly in the handler and not after an await or a timer.
 */
const textOf = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).value
