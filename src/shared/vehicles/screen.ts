/*
 * Shows one sheet in which a customer's vehicle is edited or new ones are added, and answers with
 * the saved rows. openVehicle finds the customer and the vehicle, closes the screen that was open
 * and waits for a promise that VehicleScreen.finish settles. Typing, picking, scanning and VIN
 * answers change the one form state held by the RecordForm, and draw shows it again. Saves run
 * through save and store, which collect the stored rows in the array that finish hands over.
 * Lookups answer late, so their results are checked against the present state before they count.
 */
import './vehicles.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { type LogLine, logActivity } from '../business/activity-log.ts'
import { addVehicle, changeVehicle, customerName, deleteVehicle, readCustomer } from '../business/customers.ts'
import { once } from '../business/once.ts'
import { canDo } from '../business/person.ts'
import { RecordForm } from '../business/record-form.ts'
import type { CustomerRecord } from '../business/records/customer.ts'
import type { Screens } from '../business/screens.ts'
import { findCustomer, VEHICLE_TYPES } from '../business/store.ts'
import type { Row } from '../platform/database.ts'
import { latest } from '../platform/latest.ts'
import { failureText, messageOf } from '../platform/rows.ts'
import * as TovrenaVehicleLibrary from '../platform/vehicle-library.ts'
import * as TovrenaVinScan from '../platform/vin-scan.ts'
import { formatPhoneUS } from '../rules/values/phone.ts'
import { label, normalizeVin, vinCheck } from '../rules/vehicles/vehicle-info.ts'
import { noticeBar } from '../ui/layers/notice.ts'
import { showToast } from '../ui/layers/toast.ts'
import { avatar } from '../ui/lists/avatar.ts'
import { row } from '../ui/lists/row.ts'
import { backButton } from '../ui/page/back-button.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { FindView } from './find.ts'
import { vehicleForm } from './form.ts'
import { deleteText } from './open-jobs.ts'
import {
  blankVehicle,
  canSave,
  chooseMode,
  chooseVehicle,
  EDIT,
  rowOf,
  type Selection,
  takeDecoded,
  type VehicleFormState,
  VIN_LENGTH,
  vehicleFrom,
} from './state.ts'
import { vinOwnerWarning } from './vin-owner.ts'

type Options = Parameters<Screens['openVehicle']>[0]
type Saved = Row<'vehicles'>[]

const DEFAULT_SIZES = ['Car', 'SUV', 'Truck']

const library = TovrenaVehicleLibrary.create()
/**
 * The screen that is open now. openVehicle closes it before it makes the next one, and finish
 * clears it.
 */
let current: VehicleScreen | null = null

/** One of a customer's vehicles, or new ones; answers with what was saved once the screen closes. */
export async function openVehicle(options: Options): Promise<Saved> {
  const { customerId, vehicleId } = options
  try {
    // The store is asked first; a read is needed only when it does not have the customer. A
    // failing read ends in the toast below.
    const customer = findCustomer(customerId) ?? (await readCustomer(customerId))
    const stored = customer.vehicles.find(({ id }) => id === vehicleId)
    // Without this stop, a missing vehicle would look like a new one, because the screen takes an
    // undefined stored row for an addition.
    if (vehicleId && !stored) throw new Error('This vehicle does not exist any more.')
    // Comes after the checks, so a failure above leaves the open screen as it is.
    current?.close()
    // The await keeps a throw from the constructor inside this try; a bare return would pass the
    // rejection to the caller.
    return await new Promise((resolve) => {
      current = new VehicleScreen(customer, stored, options, resolve)
    })
  } catch (error) {
    showToast(messageOf(error), 'error')
    // The same answer as for a screen closed without saving, so callers need no handling of their
    // own.
    return []
  }
}

class VehicleScreen {
  private edit
  private readonly saved: Saved = []
  private readonly sizes: readonly string[]
  private readonly sheet: TovrenaEditSheet.SheetHandle
  /**
   * Asking again makes earlier lookups stale. That is why finish, choose and saveAndGoOn call it
   * without using the answer.
   */
  private readonly vinQuestion = latest()
  private find: FindView | null = null
  private canScan = false
  private isMoreOpen: boolean
  /**
   * The latest save, for finish to wait on. It starts resolved so that closing without a save
   * answers at once.
   */
  private saving: Promise<unknown> = Promise.resolve()
  private isClosed = false
  private note = ''
  private problem = ''
  /**
   * The warning is kept with the VIN it is about, and the form shows it only while that VIN is in
   * the field.
   */
  private owner = { vin: '', warning: '' }
  /** The log hears of all vehicles at once, with the last of them. */
  private isUntold = false

  constructor(
    private readonly customer: CustomerRecord,
    private readonly stored: Row<'vehicles'> | undefined,
    private readonly options: Options,
    private readonly resolve: (saved: Saved | Promise<Saved>) => void,
  ) {
    const sizes = VEHICLE_TYPES.length ? VEHICLE_TYPES : DEFAULT_SIZES
    const size = stored && vehicleFrom(stored).size
    // One that the business no longer has stays a choice for the vehicle that has it.
    this.sizes = size && !sizes.includes(size) ? [...sizes, size] : sizes
    // Has to come before the next line, since state reads from edit. The blank counts only for a
    // new vehicle; a stored one starts from its row.
    this.edit = this.editOf(blankVehicle({ cls: 'auto', mode: 'library' }))
    this.isMoreOpen = Boolean(this.state.stock || this.state.notes)
    this.sheet = TovrenaEditSheet.open({
      className: 'vf',
      saveLabel: 'Save vehicle',
      body: () => (this.find ? this.find.view() : this.form()),
      isDirty: () => this.isChanged(),
      beforeClose: (reason) => this.mayClose(reason),
      onSave: () => this.save(true),
      onClose: () => this.finish(),
      deleteLabel: 'Delete vehicle',
      deleteName: stored && label(stored),
      deleteMessage: stored && deleteText(stored.id),
      onDelete: stored && canDo('customers', 'update') ? () => deleteVehicle(customer.id, stored.id) : undefined,
    })
    this.turn()
    void this.askScanner()
  }

  close(): void {
    this.sheet.close()
  }

  private finish(): void {
    // Set first, so that answers arriving from now on no longer draw.
    this.isClosed = true
    this.edit.close()
    this.find?.leave()
    this.vinQuestion()
    // Clears its own entry only, so a late closing can't drop a newer screen.
    if (current === this) current = null
    // What is on its way will be stored, so it still has to reach whoever opened the screen.
    const saved = () => {
      this.tellRest()
      return this.saved
    }
    // Success and failure both lead to saved: when two vehicles were stored and the third fails,
    // the answer still holds the two.
    this.resolve(this.saving.then(saved, saved))
  }

  /** For whoever leaves before the last of them. */
  private tellRest(): void {
    // isUntold is true after a save that was not the last, so a screen left then still gets its
    // one log line here, for all rows in saved.
    const line = this.isUntold && this.options.line?.(this.saved)
    if (line) logActivity(line.entity, line.action, { id: line.entity_id, ref: line.entity_ref }, line.message, line.id)
  }

  /**
   * Escape during the search goes back to the form and keeps the sheet open; all other ways of
   * closing go through.
   */
  private mayClose(reason: string): boolean {
    if (!this.find || reason !== 'escape') return true
    this.showForm()
    return false
  }

  private editOf(blank: VehicleFormState) {
    const { customer, stored } = this
    const { id } = stored ?? blank
    return new RecordForm({
      ...EDIT,
      find: () => this.known(id),
      form: (row?: Row<'vehicles'>) => (row ? vehicleFrom(row) : blank),
      columns: (state) => this.columns(state),
      read: stored && (() => readCustomer(customer.id)),
      redraw: () => this.draw(),
    })
  }

  /**
   * Read this anew after an await: saveAndGoOn replaces edit, and with it the state object.
   */
  private get state(): VehicleFormState {
    return this.edit.form
  }

  private known(id: string): Row<'vehicles'> | undefined {
    return findCustomer(this.customer.id)?.vehicles.find((row) => row.id === id)
  }

  /** The mark of the default only comes: it goes when another vehicle gets it. */
  private columns(state: VehicleFormState) {
    return { ...rowOf(state, this.sizes), ...(state.isDefault && { is_default: true }) }
  }

  private isChanged(): boolean {
    const columns = this.columns(this.state)
    return this.edit.writes(...(Object.keys(columns) as (keyof typeof columns)[]))
  }

  // Drawing

  private set(change: Partial<VehicleFormState>): void {
    // Changes the object in place, because edit compares that same form with what was there
    // before.
    Object.assign(this.state, change)
    this.draw()
  }

  private draw(): void {
    if (this.isClosed) return
    this.sheet.redraw()
    this.sheet.setSaveDisabled(!canSave(this.state))
  }

  private form(): TemplateResult {
    const { state, customer, stored, sizes, canScan, isMoreOpen, owner } = this
    return html`
      ${this.note ? html`<p class="status-line" role="status">${this.note}</p>` : nothing}
      ${row({ lead: avatar({ name: customerName(customer) }), title: customerName(customer), sub: formatPhoneUS(customer.phone) })}
      ${this.problem ? html`<div role="alert">${noticeBar({ tone: 'warn', text: this.problem })}</div>` : nothing}
      ${vehicleForm({
        state,
        sizes,
        isNew: !stored,
        wasDefault: Boolean(this.known(state.id)?.is_default),
        isMoreOpen,
        ownerWarning: owner.vin === state.vin ? owner.warning : '',
        set: (change) => this.set(change),
        onFind: () => this.showFind(),
        onVin: (text) => void this.enterVin(text),
        onMore: () => {
          this.isMoreOpen = !isMoreOpen
          this.draw()
        },
        onScan: canScan ? () => void this.scan() : undefined,
      })}
      ${
        !stored
          ? html`<button
              type="button"
              class="btn"
              ?disabled=${!canSave(state)}
              @click=${() => this.sheet.submit(() => this.saveAndGoOn())}
            >
              + ${this.options.another ?? 'Add another vehicle'}
            </button>`
          : nothing
      }
    `
  }

  /**
   * The focus comes last: turn draws the field and then focuses the sheet itself, which would take
   * the focus away again.
   */
  private showForm(focusId = 'vf-find'): void {
    this.find?.leave()
    this.find = null
    this.turn()
    document.getElementById(focusId)?.focus()
  }

  private showFind(): void {
    this.find = new FindView({
      library,
      redraw: () => this.draw(),
      onPick: (sel) => void this.choose(sel),
      onTypeIt: () => this.typeIt(''),
      onUnavailable: () => this.typeIt('Vehicle library unavailable — type it instead'),
      onScan: this.canScan ? () => void this.scan() : undefined,
    })
    this.turn()
  }

  /** Makes the sheet fit what it shows now. */
  private turn(): void {
    const { sheet, find, stored } = this
    sheet.setTitle(find ? 'Find vehicle' : stored ? 'Edit vehicle' : 'New vehicle')
    sheet.setLeading(find && backButton(() => this.showForm()))
    sheet.setFooterHidden(Boolean(find))
    if (sheet.deleteBtn) sheet.deleteBtn.parentElement!.hidden = Boolean(find)
    sheet.el.classList.toggle('vf-finding', Boolean(find))
    this.draw()
    // After the draw, so that the new content and not the old one starts at the top.
    sheet.body.scrollTop = 0
    sheet.el.focus({ preventScroll: true })
  }

  // Who the vehicle is

  private async choose(sel: Selection): Promise<void> {
    // A VIN that is still being looked up must not replace what the person chose since.
    this.vinQuestion()
    this.problem = ''
    Object.assign(this.state, chooseVehicle(this.state, sel))
    this.showForm()
    // A failed lookup becomes an empty text, and the kind that chooseVehicle set stays.
    const vehicleType = await library.typeOf(sel.year, sel.make, sel.model).catch(() => '')
    // Compares the object, not its text. If somebody picks a second vehicle before the first is
    // answered, sel is another object and the late kind is dropped.
    if (vehicleType && this.state.sel === sel) this.set({ kind: { vehicleType } })
  }

  private typeIt(problem: string): void {
    this.problem = problem
    Object.assign(this.state, chooseMode(this.state, 'typed'))
    this.showForm('vf-typed')
  }

  private async enterVin(text: string): Promise<void> {
    // Asked before the length check, so even deleting one character makes a running lookup stale.
    const isCurrent = this.vinQuestion()
    const vin = normalizeVin(text).slice(0, VIN_LENGTH)
    this.set({ vin })
    if (vin.length < VIN_LENGTH) return
    // Runs beside the decoding and before the validity check, so a full VIN gets its owner warning
    // even when vinCheck rejects it.
    void vinOwnerWarning(vin, this.state.id).then((warning) => {
      if (this.state.vin !== vin) return
      this.owner = { vin, warning }
      this.draw()
    })
    if (!vinCheck(vin).valid) return
    // Remembered to see after the wait whether somebody typed a name or switched the mode
    // meanwhile.
    const { mode, typed } = this.state
    const data = await library.decodeVin(vin).catch(() => null)
    if (!data || !isCurrent()) return
    // Uses the state of now, since the class may have changed during the lookup. It decides
    // whether the answer also names the vehicle.
    const change = takeDecoded(this.state, vin, data)
    // A name that somebody typed meanwhile says it better.
    if (mode !== this.state.mode || typed !== this.state.typed) delete change.mode
    // takeDecoded gives a kind only for a useful answer, so a doubtful one leaves the message
    // standing.
    if (change.kind) this.problem = ''
    this.set(change)
  }

  private async askScanner(): Promise<void> {
    this.canScan = await TovrenaVinScan.available()
    if (this.canScan) this.draw()
  }

  private async scan(): Promise<void> {
    const vin = await TovrenaVinScan.scan()
    if (this.isClosed) return
    if (this.find) this.showForm()
    // A scanned VIN takes the same path as a typed one, with the same checks.
    if (vin) return this.enterVin(vin)
    // When the scanner reports no error, the message shown before stays.
    this.problem = TovrenaVinScan.lastError() || this.problem
    this.draw()
  }

  // Saving

  private save(isLast: boolean): Promise<void> {
    const saving = this.store(isLast)
    // Kept before anybody waits for it, so that closing the sheet meanwhile still finds the
    // running save.
    this.saving = saving
    return saving
  }

  private async store(isLast: boolean): Promise<void> {
    const { customer, stored, state } = this
    // Built before the write, because it goes along with it. The row in the form has no stored
    // version yet, so its columns stand in after the rows saved so far.
    const line = isLast ? this.options.line?.([...this.saved, this.columns(state)]) : undefined
    try {
      // A stored vehicle without changes is not written, but its row still counts among the saved
      // ones.
      if (!stored) await this.add(line)
      else if (this.isChanged()) await changeVehicle(customer.id, stored.id, (now) => this.edit.columnsOver(now), line)
      this.isUntold = !isLast
      this.saved.push(await this.savedRow())
    } catch (error) {
      throw new Error(failureText("Couldn't save the vehicle:", error))
    }
  }

  private async add(line?: LogLine): Promise<void> {
    const { customer, state } = this
    const columns = this.columns(state)
    const save = (id: string) => {
      // Set before isFirst and savedRow, which both look for the vehicle by this id.
      state.id = id
      return addVehicle(customer.id, id, { ...columns, is_default: this.isFirst() }, line)
    }
    await once(['vehicle', customer.id, columns], save, state.id)
  }

  private async saveAndGoOn(): Promise<false | undefined> {
    const { state } = this
    // A failed save throws here, before anything is reset, so the input stays in the form.
    await this.save(false)
    if (this.isClosed) return undefined
    // A lookup for the vehicle just saved must not fill in the next one.
    this.vinQuestion()
    this.note = `Saved ${label(this.saved.at(-1))}. Add the next one.`
    this.problem = ''
    this.isMoreOpen = false
    this.edit.close()
    // The next vehicle takes over class and mode but gets a new id: after a typed motorcycle comes
    // an empty typed motorcycle.
    this.edit = this.editOf(blankVehicle(state))
    this.showForm()
    return false
  }

  /**
   * The vehicle itself does not count. With just its own id in the store it is still the first;
   * with one other vehicle there it is not.
   */
  private isFirst(): boolean {
    return !findCustomer(this.customer.id)?.vehicles.some(({ id }) => id !== this.state.id)
  }

  /** While other changes of the customer wait for their turn, the store does not have the vehicle yet. */
  private async savedRow(): Promise<Row<'vehicles'>> {
    const { id } = this.state
    // Reads the customer once and looks again; a row still missing after that is an error, which
    // store puts into its failure text.
    if (!this.known(id)) await readCustomer(this.customer.id)
    const row = this.known(id)
    if (!row) throw new Error('It is gone already.')
    return row
  }
}
