/*
 * Lists a customer's vehicles and opens the vehicle editor to add or change one. `profileOf`
 * supplies the rows with their default mark and job count, and `entryList` draws them. Both
 * handlers lead to `edit`, which also gives the editor a function that writes the activity log
 * line for what was saved.
 */
import type { TemplateResult } from 'lit-html'
import { logLine } from '../../../shared/business/activity-log.ts'
import { customerName } from '../../../shared/business/customers.ts'
import { mayDo, seesAllJobs } from '../../../shared/business/person.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import { screens } from '../../../shared/business/screens.ts'
import { formatVehicleLine } from '../../../shared/rules/customers/customer-profile.ts'
import { profileOf } from '../../../shared/rules/customers/profile-of.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { typeToday } from '../../../shared/rules/vehicles/priced-type.ts'
import { label } from '../../../shared/rules/vehicles/vehicle-info.ts'
import { vehicleIcon } from '../../../shared/ui/page/vehicle-icon.ts'
import { entryList } from './entries.ts'
import type { Profile } from './state.ts'

export function vehicles({ customer, jobs }: Profile): TemplateResult {
  // Inside the mapping, `jobs` is the vehicle's own count and hides the list of the same name. A
  // vehicle with a plate gets an empty list for its title, as the plate is printed in the first
  // line below. The count is shown to those who see all jobs, since it would be too low for
  // others.
  return entryList({
    sign: 'car',
    none: 'No saved vehicles yet.',
    addLabel: 'Add vehicle',
    onAdd: () => edit(customer),
    mayEdit: mayDo('saveVehicle'),
    entries: profileOf(customer, jobs).vehicles.map(({ row, isDefault, jobs }) => ({
      sign: vehicleIcon(row),
      // The plate stands below.
      title: formatVehicleLine(row, row.license_plate ? [] : customer.vehicles),
      lines: [
        [typeToday(row.vehicle_type), row.license_plate && `Plate: ${row.license_plate}`].filter(Boolean).join(' · '),
        row.notes,
        seesAllJobs() && `${jobs} service(s) on this vehicle`,
      ],
      isDefault,
      onOpen: () => edit(customer, row.id),
    })),
  })
}

/**
 * Without a `vehicleId` this adds a vehicle, with one it edits; the same test picks the action and
 * the wording of the log line.
 */
async function edit(customer: CustomerRecord, vehicleId?: string): Promise<void> {
  const [action, what] = vehicleId ? ['vehicle_edited', 'Vehicle edited'] : ['vehicle_added', 'Vehicle added']
  const target = { id: customer.id, ref: customerName(customer) }
  // Made once, before the editor opens, so repeated calls of `line` for this opening carry the
  // same id.
  const lineId = newId()
  await screens.openVehicle?.({
    customerId: customer.id,
    vehicleId,
    // Takes a list, so several vehicles saved together share one line, their labels joined by
    // commas.
    line: (saved) => logLine('customer', action, target, `${what}: ${saved.map(label).join(', ')}`, lineId),
  })
}
