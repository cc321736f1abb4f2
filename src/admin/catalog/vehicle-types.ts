/*
 * Lets the Owner name, order, add and remove the vehicle types, and saves the list together with
 * the prices that belong to it. The pane loads the catalog, reads the types out of the settings
 * and the prices, and lets the form change them as new lists. On saving, the draft is compared
 * with the types last read, so that a rename reaches the prices too. Those types and the ones last
 * sent are kept between the calls, because a save may have been stored without an answer.
 */
import './vehicle-types.css'
import { html, type TemplateResult } from 'lit-html'
import { telling } from '../../shared/business/activity-log.ts'
import { db } from '../../shared/business/backend.ts'
import { replaceAll } from '../../shared/business/collections.ts'
import { CATALOG_SERVICES } from '../../shared/business/store.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { counted } from '../../shared/rules/values/text.ts'
import {
  namedPrices,
  namesOf,
  problemsOf,
  renamedTypes,
  typesOf,
  type VehicleType,
} from '../../shared/rules/vehicles/vehicle-type-list.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { movableList } from '../../shared/ui/lists/movable-list.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { confirm } from '../../shared/ui/sheet/edit-sheet/confirm.ts'
import { field } from '../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Form, Pane } from '../core/slots/panes.ts'
import { loadCatalog } from './load.ts'

interface VehiclesDraft {
  types: readonly VehicleType[]
}

const MAX_NAME = 40

/**
 * The types as last read. They are the old side of the comparison that tells store what was
 * renamed.
 */
let known: readonly VehicleType[] = []
/** When no answer came, they may be stored under these names. */
let sent: readonly VehicleType[] = []

/** The sizes that packages are priced by. */
export const vehiclesPane: Pane<VehiclesDraft> = {
  saveLabel: 'Save Vehicle types',
  // The list and the prices together say which price is whose: another Owner may have renamed a type meanwhile.
  async load() {
    if (!(await loadCatalog())) throw new Error('The prices of your packages did not arrive.')
  },
  read() {
    // The right side is worked out before known is replaced, so typesOf still gets the types of
    // the previous read, followed by those last sent.
    known = typesOf(APP_CONFIG.settings?.vehicle_types, CATALOG_SERVICES, [...known, ...sent])
    return { types: known }
  },
  knownBy: { types: 'place' },
  // A problem is tied to its field by position: the second entry goes to vt-name-1, the id that
  // nameField gives the second type. problemsOf must therefore answer in the order of the types.
  check: ({ types }) =>
    Object.fromEntries(problemsOf(types, CATALOG_SERVICES).map((problem, at) => [`vt-name-${at}`, problem])),
  columns: ({ types }) => ({ vehicle_types: namesOf(types) }),
  async store({ types }, p_version, line) {
    const named = namedPrices(types)
    // Set before the call, so that the names are remembered even when the answer gets lost.
    sent = types
    const save = { p_types: namesOf(types), p_prices: named, p_version, p_renamed: renamedTypes(known, types) }
    await telling(db.rpc('vehicle_types_save', save), line).throwOnError()
    // The prices at hand take the new names at once, without waiting for the catalog to be read
    // again. A price that no type claims keeps the name it has.
    const prices = CATALOG_SERVICES.map((price) => ({ ...price, vehicle_type: named[price.id] ?? price.vehicle_type }))
    replaceAll(CATALOG_SERVICES, prices)
  },
  // The reading runs on by itself; nobody waits for it here.
  stored() {
    void loadCatalog()
    return undefined
  },
  draw,
}

function draw(form: Form<VehiclesDraft>): TemplateResult {
  const { types } = form.draft
  const add = () => {
    // The place is the key of the row in the list, so it must stay the same while the name is
    // typed or the row is moved.
    form.set({ types: [...types, { place: newId(), name: '', prices: [] }] })
    // types is still the list from before, so its length is the index of the new row: after three
    // types, the new field is vt-name-3.
    document.getElementById(`vt-name-${types.length}`)?.focus()
  }
  return card(
    {
      title: 'Sizes you price by',
      sub: 'Customers pick one of these when they book, and each package has a price per type. Renaming a type updates every price that uses it. Customers’ saved vehicles keep the size they have.',
    },
    html`${movableList({
      id: 'vt-list',
      label: 'Vehicle types',
      items: types,
      keyOf: ({ place }) => place,
      nameOf,
      content: (type, at) => nameField(form, type, at),
      actions: (type) => removeButton(form, type),
      onMove: (types) => form.set({ types }),
    })}
      <button type="button" id="vt-add" class="btn btn-block" @click=${add}>${icon('plus')}Add vehicle type</button>`,
  )
}

const nameOf = ({ name }: VehicleType) => name.trim() || 'vehicle type'

function nameField({ draft, set }: Form<VehiclesDraft>, type: VehicleType, at: number): TemplateResult {
  return field({
    id: `vt-name-${at}`,
    label: 'Vehicle type',
    hiddenLabel: true,
    value: type.name,
    attrs: { maxlength: MAX_NAME, autocomplete: 'off' },
    // Finds the type by identity and copies it with the new name, so its place and its prices stay
    // with it through a rename.
    onInput: (name) => set({ types: draft.types.map((other) => (other === type ? { ...type, name } : other)) }),
  })
}

function removeButton({ draft, set }: Form<VehiclesDraft>, type: VehicleType): TemplateResult {
  const remove = async () => {
    // Only a type that has prices asks first; an empty one goes at once.
    if (type.prices.length && !(await isSure(type))) return
    set({ types: draft.types.filter((other) => other !== type) })
    // The pressed button disappears with its row, so the focus needs a new home.
    document.getElementById('vt-add')?.focus()
  }
  return html`<button type="button" class="btn btn-icon" aria-label="Remove ${nameOf(type)}" @click=${remove}>${icon('trash')}</button>`
}

function isSure(type: VehicleType): Promise<boolean> {
  const { length } = type.prices
  return confirm({
    title: `Remove ${nameOf(type)}?`,
    message: `${nameOf(type)} has ${counted(length, 'price')} in your packages. Remove it from the list anyway? Those prices stay until you delete them in Products & Services.`,
    confirmLabel: 'Remove',
    danger: true,
  })
}
