/*
 * Opens the address sheet with a filled example, and puts both sheets and the address completion
 * on `window`, where code outside the modules can reach them.
 */
import { openAddress } from '../shared/customers/address-sheet.ts'
import { openVehicle } from '../shared/customers/vehicle-sheet.ts'
import { initAddressAutocomplete, pickedPlace } from '../shared/platform/address-completion.ts'

/** A sheet with everything a sheet can have. */
export function openAddressSheet(): void {
  openAddress({
    address: {
      label: 'Home',
      street: '12 Main St',
      city: 'Austin',
      state: 'TX',
      zip: '78701',
      notes: 'Gate code 4512',
    },
    canDelete: true,
    // Stays pending for 900 ms, so the sheet can be seen while it saves.
    onSave: () => new Promise((resolve) => setTimeout(resolve, 900)),
    onDelete: () => undefined,
  })
}

Object.assign(window, { TovrenaCustomerSheets: { openAddress, openVehicle }, initAddressAutocomplete, pickedPlace })
