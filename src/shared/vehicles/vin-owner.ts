import { db } from '../business/backend.ts'
import { rowsOf } from '../platform/rows.ts'

/** Says whose other vehicle has this VIN. Only a warning: no answer is as good as nobody. */
export async function vinOwnerWarning(vin: string, vehicleId: string): Promise<string> {
  try {
    const [owner] = rowsOf(await db.rpc('vehicle_vin_owner', { p_vin: vin, p_exclude: vehicleId }))
    if (!owner) return ''
    const whose = owner.customer_name
      ? `${owner.customer_name}'s ${owner.vehicle_label || 'vehicle'}`
      : 'another vehicle'
    return `This VIN is already on ${whose}.`
  } catch {
    return ''
  }
}
