/*
 * Opens one sheet over three records: the customer, the vehicle and the job. Each has a
 * `RecordForm` of its own, and the sheet draws, validates and closes them together. Saving goes
 * from customer to vehicle to job and skips a form that yields no columns, so an error in one step
 * keeps the later ones from running. After that the contact details go on to the customer profile.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { changeCustomer, changeVehicle } from '../../../shared/business/customers.ts'
import { jobPhone } from '../../../shared/business/job-view.ts'
import { changeStoredJob, loadJob } from '../../../shared/business/jobs.ts'
import { RecordForm } from '../../../shared/business/record-form.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { findCustomer, findJob } from '../../../shared/business/store.ts'
import { mailFault } from '../../../shared/rules/values/text.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { getOrCreateCustomerProfile } from '../../customers/book.ts'
import { sendUnsent } from '../../unsent.ts'
import { leaveNotes } from '../notes.ts'
import {
  furtherPhone,
  missingFields,
  nameOf,
  personColumns,
  personOf,
  vehicleColumns,
  vehicleOf,
  visitColumns,
  visitOf,
  withFurtherPhone,
} from './customer-form.ts'
import { changeLines } from './lines.ts'

const { field } = TovrenaEditSheet

/** Corrects what the job says of its customer, its place and its vehicle, each where it is kept. */
export function openCustomerSheet(job: JobRecord): void {
  // The sheet has the notes as well, and both must not hold a text of their own.
  leaveNotes()
  // The office may give the job to another customer meanwhile, who must not get this one's name.
  const { customerId, serviceAddress } = job
  // Looked up anew at each call, so drawing, validating and saving use the customer as the store
  // has it at that moment.
  const customer = () => findCustomer(customerId)
  const [vehicle] = job.vehicleRows
  // Has the job's number if it is a further one of the customer's, and is empty if it is the main
  // one. Its length decides at saving which of the two gets corrected.
  const further = [furtherPhone(customer(), jobPhone(job))].filter(Boolean)
  // `sheet` is declared further down, so it may only be read inside a function that runs later.
  const redraw = () => sheet.redraw()
  const person = new RecordForm({
    find: customer,
    form: (stored) => personOf(stored, jobPhone(findJob(job.id) ?? job)),
    columns: (form) => personColumns(form, customer()),
    redraw,
  })
  const car = new RecordForm({
    find: () => customer()?.vehicles.find(({ id }) => id === vehicle?.id),
    form: vehicleOf,
    // Compared with the vehicle as it was on opening: the trim stays only while year, make and
    // model are the same as there.
    columns: (form) => vehicleColumns(form, vehicle),
    redraw,
  })
  const visit = new RecordForm({
    find: () => findJob(job.id),
    form: (stored = job) => visitOf(stored),
    // `serviceAddress` dates from opening the sheet. An address that the job already had of its
    // own stays stored even if it equals the customer's.
    columns: (form) => visitColumns(form, findCustomer(job.customerId), serviceAddress),
    notes: ['notes'],
    // With the job come its customer and their vehicles.
    read: () => loadJob(job.id),
    redraw,
  })
  const forms = [person, car, visit]
  const typed = <Form extends object>({ form }: { form: Form }) => TovrenaEditSheet.typedInto(form, 'ec')
  // The name before any typing, for the left side of the log line.
  const name = nameOf(person.form)

  const sheet = TovrenaEditSheet.open({
    title: 'Edit Customer',
    body: () => html`
      ${customer() ? personFields(typed(person), job.customerType === 'business') : nothing}
      ${job.locationType === 'shop' ? nothing : field({ ...typed(visit)('address'), label: 'Service Address' })}
      ${vehicleFields(typed(car), vehicle === undefined)}
      ${field({ ...typed(visit)('notes'), label: 'Notes', tag: 'textarea' })}
    `,
    isDirty: () => forms.some(({ isDirty }) => isDirty),
    onClose: () => {
      for (const { close } of forms) close()
    },
    validate: () => {
      const known = customer()
      // The same check on the stored records finds what was missing before. A private customer
      // stored without a phone number can be saved without one, but clearing a stored number is
      // reported.
      const unknown = missingFields(known && personOf(known), visitOf(findJob(job.id) ?? job), job)
      const missing = missingFields(known && person.form, visit.form, job)
      // What nobody knows of the customer keeps nobody from correcting the rest.
      return {
        'ec-email': mailFault(person.form.email, known?.email),
        ...Object.fromEntries(Object.entries(missing).filter(([id, message]) => message && !unknown[id])),
      }
    },
    onSave: async () => {
      if (customerId && isChanged(person)) {
        const now = nameOf(person.form)
        const [line] = changeLines(job, [now !== name && `Customer name: ${name} → ${now}`])
        // A function rather than finished columns, because they depend on the stored record that
        // `changeCustomer` hands in, above all on its list of phones.
        const columnsOver = (stored: CustomerRecord) => {
          const columns = person.columnsOver(stored)
          return further.length ? withFurtherPhone(columns, stored, further) : columns
        }
        await changeCustomer(customerId, columnsOver, line)
        // The entry now goes by the new number, so another correction from this same sheet has to
        // find it under that one too.
        if (further.length) further.push(person.form.phone)
        person.stored()
      }
      if (customerId && vehicle && isChanged(car)) {
        await changeVehicle(customerId, vehicle.id, car.columns())
        car.stored()
      }
      if (isChanged(visit)) await saveVisit()
      const { email, phone } = person.form
      const told = { name: nameOf(person.form), phone: phone.trim(), email: email.trim() }
      // A job without a customer id passes the typed email in its place.
      getOrCreateCustomerProfile(customerId || told.email, told)
    },
  })

  async function saveVisit(): Promise<void> {
    // Notes that still wait on the phone would come after these.
    await sendUnsent()
    await changeStoredJob(job.id, (stored) => {
      const columns = visit.columnsOver(stored)
      // The old address is the stored one at the time of saving, so the log names what is really
      // replaced, even if it changed while the sheet was open.
      const [before, now] = [visitOf(stored).address, visit.form.address.trim()]
      return { columns, lines: changeLines(stored, [now !== before && `Address: ${before} → ${now}`]) }
    })
  }
}

/**
 * A form without columns has nothing to write, and its record is left alone.
 */
const isChanged = (form: { columns(): object }) => Object.keys(form.columns()).length > 0

type Typed<Form> = ReturnType<typeof TovrenaEditSheet.typedInto<Form & object>>

function personFields(text: Typed<ReturnType<typeof personOf>>, isCompany: boolean): TemplateResult {
  const attrs = { autocapitalize: 'words' }
  // `personOf` puts the whole name of a company into `first`, so this one field is enough for it.
  const first = field({ ...text('first'), label: isCompany ? 'Name' : 'First Name', attrs })
  return html`
    ${isCompany ? first : html`<div class="es-grid2">${first} ${field({ ...text('last'), label: 'Last Name', attrs })}</div>`}
    ${field({ ...text('phone'), label: 'Phone', type: 'tel' })} ${field({ ...text('email'), label: 'Email', type: 'email' })}
  `
}

function vehicleFields(text: Typed<ReturnType<typeof vehicleOf>>, isMissing: boolean): TemplateResult {
  // Without a vehicle `onSave` skips these fields, and a text typed here would be lost.
  const attrs = { disabled: isMissing }
  return html`<div class="es-grid2">
      ${field({ ...text('year'), label: 'Vehicle Year', attrs: { inputmode: 'numeric', maxlength: 4, ...attrs } })}
      ${field({ ...text('make'), label: 'Vehicle Make', attrs })}
    </div>
    <div class="es-grid2">
      ${field({ ...text('model'), label: 'Vehicle Model', attrs })}
      ${field({ ...text('color'), label: 'Vehicle Color', attrs })}
    </div>
    ${isMissing ? html`<p class="fld-help">This job has no vehicle yet. Add one under Edit Service.</p>` : nothing}`
}
