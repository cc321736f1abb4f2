import { html, nothing } from 'lit-html'
import { changeCustomer, changeVehicle } from '../../../shared/business/customers.ts'
import { changeJob } from '../../../shared/business/jobs.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { findCustomer } from '../../../shared/business/store.ts'
import { fieldsOf } from '../../../shared/customers/entry-fields.ts'
import * as TovrenaEditSheet from '../../../shared/ui/edit-sheet.ts'
import { getOrCreateCustomerProfile } from '../../customers/book.ts'
import { sendUnsent } from '../../unsent.ts'
import { leaveNotes } from '../notes.ts'
import { customerColumns, customerFormOf, jobColumns, missingFields, nameOf, vehicleColumns } from './customer-form.ts'
import { logChanges } from './log.ts'

/** Corrects what the job says of its customer, its place and its vehicle, each where it is kept. */
export function openCustomerSheet(job: JobRecord): void {
  // The sheet has the notes as well, and both must not hold a text of their own.
  leaveNotes()
  const customer = findCustomer(job.customerId)
  const [vehicle] = job.vehicleRows
  const opened = customerFormOf(job, vehicle)
  const form = { ...opened }
  const input = fieldsOf('ec', form)
  const isCompany = job.customerType === 'business'
  const noVehicle = vehicle ? {} : { attrs: { disabled: true } }

  TovrenaEditSheet.open({
    title: 'Edit Customer',
    body: html`
      ${
        isCompany
          ? input('first', 'Name')
          : html`<div class="es-grid2">${input('first', 'First Name')} ${input('last', 'Last Name')}</div>`
      }
      ${input('phone', 'Phone', { type: 'tel' })} ${input('email', 'Email', { type: 'email' })}
      ${job.locationType === 'shop' ? nothing : input('address', 'Service Address')}
      <div class="es-grid2">
        ${input('year', 'Vehicle Year', { attrs: { inputmode: 'numeric', maxlength: 4, ...noVehicle.attrs } })}
        ${input('make', 'Vehicle Make', noVehicle)}
      </div>
      <div class="es-grid2">
        ${input('model', 'Vehicle Model', noVehicle)} ${input('color', 'Vehicle Color', noVehicle)}
      </div>
      ${vehicle ? nothing : html`<p class="fld-help">This job has no vehicle yet. Add one under Edit Service.</p>`}
      ${input('notes', 'Notes', { tag: 'textarea' })}
    `,
    validate: () => missingFields(form, job),
    onSave: async () => {
      // Older notes that still wait on the phone would overwrite these.
      await sendUnsent()
      const ofCustomer = customerColumns(opened, form, isCompany)
      const ofVehicle = vehicleColumns(opened, form)
      const ofJob = jobColumns(opened, form, customer?.address)
      const changes = [
        nameOf(form) !== nameOf(opened) && `Customer name: ${nameOf(opened)} → ${nameOf(form)}`,
        form.address !== opened.address && `Address: ${opened.address} → ${form.address}`,
      ]
      if (job.customerId && ofCustomer) await changeCustomer(job.customerId, ofCustomer)
      if (job.customerId && vehicle && ofVehicle) await changeVehicle(job.customerId, vehicle.id, ofVehicle)
      if (ofJob) await changeJob(job, ofJob)
      getOrCreateCustomerProfile(form.email, nameOf(form), form.phone)
      logChanges(job, changes)
    },
  })
}
