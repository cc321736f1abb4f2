import { saveVehicle } from '../business/customers.ts'
import { findCustomer, VEHICLE_TYPES } from '../business/store.ts'
import type { Row } from '../platform/database.ts'
import { messageOf } from '../platform/rows.ts'
import { label, toRow } from '../rules/vehicle-info.ts'
import * as TovrenaEditSheet from '../ui/edit-sheet.ts'

interface VehicleOptions {
  customerId: string
  vehicleId?: string
}

/** One of a customer's vehicles, or a new one; answers with what was saved. */
export function openVehicle({ customerId, vehicleId }: VehicleOptions): Promise<Row<'vehicles'>[]> {
  const vehiclesOf = () => findCustomer(customerId)?.vehicles ?? []
  const stored = vehiclesOf().find(({ id }) => id === vehicleId)
  const id = vehicleId ?? crypto.randomUUID()
  const form = { typed: stored ? label(stored) : '', size: stored?.vehicle_type ?? '' }
  return new Promise((resolve) => {
    TovrenaEditSheet.open({
      title: stored ? 'Edit vehicle' : 'Add vehicle',
      saveLabel: 'Save vehicle',
      body: [
        TovrenaEditSheet.field({
          id: 'vh-name',
          label: 'Make and model',
          value: form.typed,
          attrs: { placeholder: '2021 Honda Civic', maxlength: 120, autocomplete: 'off' },
          onInput: (text) => {
            form.typed = text
          },
        }),
        TovrenaEditSheet.field({
          id: 'vh-type',
          label: 'Type',
          value: form.size,
          options: [['', 'Choose a type'], ...VEHICLE_TYPES.map((type) => [type, type] as const)],
          onInput: (type) => {
            form.size = type
          },
        }),
      ],
      validate: () => ({ 'vh-name': form.typed.trim() ? '' : 'Add the make and model.' }),
      onSave: async () => {
        try {
          await saveVehicle(customerId, id, toRow(form))
        } catch (error) {
          throw new Error(`Couldn't save the vehicle: ${messageOf(error)}`)
        }
      },
      onClose: (reason) => resolve(reason === 'saved' ? vehiclesOf().filter((vehicle) => vehicle.id === id) : []),
    })
  })
}
