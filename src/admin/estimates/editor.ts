/*
 * Opens the sheet in which an estimate is written or changed, and saves it. All fields write into
 * one `form`, which `RecordForm` follows, and nearly every input ends in a redraw, because one
 * choice can change several fields. A save goes from the pressed button through `sheet.submit` to
 * `save`, which either adds a new estimate or lays the changes over the row as it is by then. The
 * button also notes in `next` where to go, which is read when the sheet closes. Choosing a
 * customer or a vehicle asks about prices afterwards, since the size may have changed.
 */
import './estimates.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { logLine } from '../../shared/business/activity-log.ts'
import { addEstimate, changeEstimate, readEstimate } from '../../shared/business/estimates.ts'
import { mayNotSeePrices } from '../../shared/business/money.ts'
import { once } from '../../shared/business/once.ts'
import { canDo, mayDo } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { RecordForm } from '../../shared/business/record-form.ts'
import type { ProposalRecord } from '../../shared/business/records/estimate.ts'
import { screens } from '../../shared/business/screens.ts'
import { findCustomer, onChange } from '../../shared/business/store.ts'
import { contactField, fleetSwitch } from '../../shared/job-builder/company-fields.ts'
import { placeOf } from '../../shared/job-builder/state.ts'
import { failureText, overOthers } from '../../shared/platform/rows.ts'
import { state } from '../../shared/rules/invoices/estimates.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { placeForm } from '../../shared/schedule/place-form.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { filters } from '../../shared/ui/lists/filters.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import {
  changesOver,
  chooseContact,
  chooseCustomer,
  chooseVehicle,
  columnsOf,
  EDIT,
  emptyForm,
  errorsOf,
  followName,
  formOf,
  placingLines,
  vehicleText,
} from './form.ts'
import { lineFields } from './line-fields.ts'
import { linesOfVehicle, offerPrices } from './offer-prices.ts'
import { openSend } from './send-sheet.ts'

const { field, typedInto } = TovrenaEditSheet

/** Writes a new estimate, or changes one. */
export function openEditor(estimate?: ProposalRecord): void {
  // Ends silently for whoever lacks the right; writing a new one and changing one are separate
  // rights.
  if (!canDo('proposals', estimate ? 'update' : 'create')) return
  const edit = new RecordForm({
    ...EDIT,
    // The row as it was when the editor opened. For a new estimate there is none, and `form` below
    // starts an empty one.
    find: () => estimate?.row,
    form: (row) =>
      row ? formOf(row, findCustomer(row.customer_id)) : emptyForm(TovrenaTZ.businessDay(), currentPrefs.proposal),
    read: estimate && (() => readEstimate(estimate.id)),
    // Has to be a function of its own: `sheet` is declared further down and has no value yet at
    // this point.
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  const entry = typedInto(form, 'est')
  // A new estimate has no answer yet, so the right to send is enough. An accepted or declined one
  // can still be saved here, but not sent.
  const mayBeSent = () =>
    mayDo('sendEstimate') && (!estimate || !['accepted', 'declined'].includes(state(estimate.row, new Date())))
  // Where to go after saving. Each save button sets it before it submits, and `onClose` reads it.
  let next: 'show' | 'send' = 'show'

  const sheet = TovrenaEditSheet.open({
    title: estimate ? `Edit ${estimate.proposalNumber}` : 'New Estimate',
    className: 'est-editor',
    body: () => html`
      <section class="es-part">${customerFields()} ${placeFields()} ${vehicleFields()}</section>
      <section class="es-part">
        ${text('title', { label: 'Estimate name', optional: true, placeholder: 'e.g. Ceramic coating package' })}
        ${lineFields(form, () => sheet.redraw())}
      </section>
      <section class="es-part">
        ${field({ ...entry('validUntil'), label: 'Valid until', type: 'date' })}
        ${field({
          ...entry('notes'),
          label: 'Notes for the customer',
          optional: true,
          tag: 'textarea',
          attrs: { maxlength: 2000, rows: 3 },
        })}
      </section>
    `,
    foot: () => html`
      <button type="button" class="btn" @click=${() => sheet.requestClose('cancel')}>Cancel</button>
      ${
        mayBeSent()
          ? html`${saveButton('Save draft', 'show')} ${saveButton('Save & send', 'send', 'btn-primary')}`
          : saveButton('Save', 'show', 'btn-primary')
      }
    `,
    // The stored row goes along so that the mail check knows the address that was there before.
    validate: () => errorsOf(form, !mayNotSeePrices(), estimate?.row),
    isDirty: () => edit.isDirty,
    // Both subscriptions end however the sheet closes. The way on needs the id in the form, which
    // `add` has set to the stored one by then.
    onClose: (reason) => {
      stop()
      edit.close()
      if (reason !== 'saved') return
      if (next === 'send') openSend(form.id)
      else screens.openEstimate?.(form.id)
    },
  })
  // Customers and their vehicles are looked up in the store at each drawing, so a change there has
  // to redraw the sheet.
  const stop = onChange(() => sheet.redraw())

  function saveButton(label: string, then: typeof next, className = ''): TemplateResult {
    const press = busyClick(() => {
      next = then
      return sheet.submit(save)
    })
    return html`<button type="button" class="btn ${className}" @click=${press}>${label}</button>`
  }

  // No number means that there was nothing to write. That is no failure, so it passes without a
  // toast.
  async function save(): Promise<void> {
    // `overOthers` gets a function rather than a running save, so that it can call it again; each
    // call reads the row and its version anew.
    const ref = await (estimate ? overOthers(() => saveChanges(estimate)) : add()).catch((error) => {
      throw new Error(failureText("Couldn't save:", error))
    })
    if (ref) showToast(`Estimate ${ref} saved`, 'success')
  }

  async function add(): Promise<string> {
    const row = columnsOf(form)
    // Line ids are made at random, so they are left out of what `once` compares. Otherwise the
    // same estimate typed a second time would look like a different one.
    const typed = { ...row, items: row.items.map((line) => ({ ...line, id: undefined })) }
    const stored = await once(['a new estimate', typed], (id) => addEstimate({ ...row, id }), form.id)
    // The answer may be an estimate stored by an earlier try, so its id replaces the form's before
    // the sheet closes.
    form.id = stored.id
    return stored.proposalNumber
  }

  /** Answers with its number, or with nothing where there was nothing to change. */
  async function saveChanges({ id, proposalNumber: ref }: ProposalRecord): Promise<string | null> {
    // Read again now, as somebody else may have saved since the editor opened. `changesOver`
    // brings that into the form, so the check for errors has to come after it.
    const { row } = await readEstimate(id)
    const changes = changesOver(edit, row, findCustomer(row.customer_id))
    // Two people together may have taken off the last item.
    const wrong = Object.values(errorsOf(form, !mayNotSeePrices(), estimate?.row)).find(Boolean)
    if (wrong) throw new Error(wrong)
    if (!Object.keys(changes).length) return null
    const line = logLine('proposal', 'edited', { id, ref }, `Estimate ${ref} edited`)
    // The version is that of the row just read, the one the changes were worked out against.
    await changeEstimate(id, { ...changes, version: row.version }, line)
    return ref
  }

  function text(
    key: Parameters<typeof entry>[0],
    options: { label: string; optional?: boolean; type?: string; maxlength?: number; placeholder?: string },
  ): TemplateResult {
    // Length and placeholder are attributes of the input itself; the rest are options of `field`.
    const { maxlength = 120, placeholder = '', ...shown } = options
    const { id, value, onInput } = entry(key)
    const typed = (text: string) => {
      onInput(text)
      // A choice may bring back what stood here before.
      sheet.redraw()
    }
    return field({ id, value, onInput: typed, ...shown, attrs: { maxlength, placeholder, autocomplete: 'off' } })
  }

  function customerFields(): TemplateResult {
    const choose = async () => {
      // Closing the picker without a choice leaves the form as it is.
      const customer = findCustomer(await screens.pickCustomer?.())
      if (!customer) return
      chooseCustomer(form, customer)
      sheet.redraw()
      // Comes last, because a customer with a single vehicle has just brought its size along.
      await askForPrices()
    }
    // Runs on the change event, which comes when the field is left and not at each key. A
    // half-typed name would otherwise already drop the chosen contact.
    const nameTyped = () => {
      const customer = findCustomer(form.customerId)
      if (customer) followName(form, customer)
      sheet.redraw()
    }
    return html`
      <div class="apart es-part-head">
        <h3 class="card-title">Customer</h3>
        ${
          screens.pickCustomer
            ? html`<button type="button" class="btn btn-text" id="est-choose" @click=${choose}>
                ${icon('user', 'sm')}${findCustomer(form.customerId) ? 'Change customer' : 'Choose customer'}
              </button>`
            : nothing
        }
      </div>
      <div @change=${nameTyped}>${text('name', { label: 'Name' })}</div>
      ${companyFields()}
      ${text('phone', { label: 'Phone', type: 'tel', maxlength: 40 })}
      ${text('email', { label: 'Email', type: 'email', maxlength: 200 })}
    `
  }

  function companyFields(): TemplateResult | typeof nothing {
    const customer = findCustomer(form.customerId)
    if (customer?.customer_type !== 'business') return nothing
    // The form's own percentage goes before the customer's. With 5 in the form and 10 for the
    // customer the switch is on at 5; turned off, the form holds 0 and the switch offers 10.
    const percent = form.discountPercent || customer.fleet_discount_percent || 0
    return html`${contactField('est', customer.contacts, form.contactId, (id) => {
      chooseContact(form, customer, id)
      sheet.redraw()
    })}
    ${fleetSwitch('est', percent, form.discountPercent > 0, (on) => {
      form.discountPercent = on ? percent : 0
      sheet.redraw()
    })}`
  }

  /** Which shop it is may wait for the job. */
  function placeFields(): TemplateResult {
    // The form's own lines are replaced by those that say something about the place, so custom
    // items and optional extras have no say in it.
    const { kind, shopId } = placeOf({ ...form, items: placingLines(form) })
    return placeForm({
      idp: 'est',
      place: { locationType: kind, shopId, address: form.address },
      onChange: (change) => {
        // Compared with undefined because an emptied address is a change, too. A change that names
        // just a shop has no location type and so settles the place as 'shop'.
        if (change.address !== undefined) form.address = change.address
        // Who corrects the address leaves the place to the services.
        else form.place = change.locationType ?? 'shop'
        if (change.shopId !== undefined) form.shopId = change.shopId ?? ''
        sheet.redraw()
      },
    })
  }

  // A function, so that lines and size are read when it is called, after the choice has been put
  // into the form.
  const askForPrices = () => offerPrices(form, linesOfVehicle(form), form.vehicleType, () => sheet.redraw())

  function vehicleFields(): TemplateResult {
    const customer = findCustomer(form.customerId)
    // Typed text is no longer the chosen vehicle, so the link to it goes. The size stays, and with
    // it the prices for services added later.
    const typed = (value: string) => {
      form.vehicle = value
      form.vehicleId = null
      sheet.redraw()
    }
    return html`<div class="stack-2">
      ${field({
        ...entry('vehicle'),
        onInput: typed,
        label: 'Vehicle',
        optional: true,
        attrs: { maxlength: 120, autocomplete: 'off' },
      })}
      ${customer ? vehicleChoice(customer.id, customer.vehicles) : nothing}
    </div>`
  }

  function vehicleChoice(customerId: string, vehicles: Parameters<typeof chooseVehicle>[1][]): TemplateResult {
    const { openVehicle } = screens
    const NEW = 'new'
    const pick = async (id: string) => {
      // A new vehicle comes back from its own screen as the first of a list. If nothing comes
      // back, the choice is dropped.
      const vehicle = id === NEW ? (await openVehicle?.({ customerId }))?.[0] : vehicles.find((each) => each.id === id)
      if (!vehicle) return
      // The whole list goes along so that the label can tell this vehicle from similar ones.
      chooseVehicle(form, vehicle, vehicles)
      sheet.redraw()
      await askForPrices()
    }
    return filters({
      label: 'Vehicles of this customer',
      value: form.vehicleId ?? '',
      onPick: pick,
      filters: [
        ...vehicles.map((vehicle) => ({ value: vehicle.id, label: vehicleText(vehicle, vehicles) })),
        ...(openVehicle && mayDo('saveVehicle') ? [{ value: NEW, label: '+ New vehicle' }] : []),
      ],
    })
  }
}
