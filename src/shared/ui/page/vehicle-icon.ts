/*
 * Picks an icon name for a vehicle by way of its class, so 'marine' gives 'boat'.
 */
import { classOf, type VehicleClass } from '../../rules/vehicles/vehicle-info.ts'
import type { IconName } from './icons.ts'

/**
 * The `Record` type makes a new class without an icon a compile error.
 */
export const VEHICLE_ICONS: Record<VehicleClass, IconName> = {
  auto: 'car',
  moto: 'moto',
  rv: 'caravan',
  marine: 'boat',
  aviation: 'plane',
}

export const vehicleIcon = (vehicle: Parameters<typeof classOf>[0]): IconName => VEHICLE_ICONS[classOf(vehicle)]
