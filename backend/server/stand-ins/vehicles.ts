/*
 * Answers the vehicle look-ups of the apps from a small fixed table and the seed's VINs.
 * `vehicles` takes the 'vpic' switch, which can make the call fail, wait or come back empty, then
 * picks a look-up by the first part of the path. Each look-up returns a list of records, which is
 * wrapped with its count; an unknown call gets an empty list and no error.
 */
import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { VINS } from '../../seed/vins.ts'
import type { Backend } from '../backend.ts'
import { type Answer, Failure } from '../http.ts'

const TYPE_NAMES = {
  car: 'Passenger Car',
  truck: 'Truck',
  mpv: 'Multipurpose Passenger Vehicle (MPV)',
  motorcycle: 'Motorcycle',
}
type Type = keyof typeof TYPE_NAMES

/**
 * Make, then vehicle type, then models. Make names are in capitals because `modelsOf` puts the
 * asked make in capitals before comparing.
 */
const MODELS: Record<string, Partial<Record<Type, string[]>>> = {
  BMW: { car: ['330i', 'M3'], mpv: ['X3', 'X5'] },
  CHEVROLET: { car: ['Corvette', 'Malibu'], truck: ['Silverado'], mpv: ['Suburban', 'Tahoe'] },
  FORD: { car: ['Mustang'], truck: ['F-150', 'Transit'], mpv: ['Explorer', 'Escape'] },
  'HARLEY-DAVIDSON': { motorcycle: ['Road Glide', 'Street Glide'] },
  HONDA: { car: ['Accord', 'Civic'], truck: ['Ridgeline'], mpv: ['CR-V', 'Odyssey', 'Pilot'], motorcycle: ['Rebel'] },
  RAM: { truck: ['1500', '2500', 'ProMaster'] },
  TESLA: { car: ['Model 3', 'Model S'], mpv: ['Model X', 'Model Y'] },
  TOYOTA: { car: ['Camry', 'Corolla'], truck: ['Tacoma', 'Tundra'], mpv: ['4Runner', 'Highlander', 'RAV4', 'Sienna'] },
}

function isType(text: string | undefined): text is Type {
  // `Object.hasOwn` keeps inherited names such as 'toString' from passing as a type.
  return text !== undefined && Object.hasOwn(TYPE_NAMES, text)
}

function makesOf(type: string | undefined): object[] {
  if (!isType(type)) return []
  return Object.entries(MODELS)
    .filter(([, models]) => models[type])
    .map(([MakeName]) => ({ MakeName, VehicleTypeName: TYPE_NAMES[type] }))
}

function modelsOf(make: string | undefined, type: string | undefined): object[] {
  const models = Object.entries(MODELS).find(([name]) => name === make?.toUpperCase())?.[1] ?? {}
  // No type means the models of all types, while an unknown type means none. 'Ford' with 'truck'
  // gives F-150 and Transit.
  const names = type === undefined ? Object.values(models).flat() : isType(type) ? (models[type] ?? []) : []
  return names.map((Model_Name) => ({ Model_Name }))
}

/**
 * Gives one record even for an unknown number; callers tell the cases apart by `ErrorCode`, '0' or
 * '8', and not by the length of the list.
 */
function decodeVin(vin = ''): object[] {
  const known = Object.entries(VINS).find(([number]) => number === vin.toUpperCase())?.[1]
  if (!known) return [{ ErrorCode: '8', ModelYear: '', Make: '', Model: '', Trim: '', BodyClass: '', VehicleType: '' }]
  const [ModelYear, Make, Model, Trim, BodyClass, VehicleType] = known
  return [{ ErrorCode: '0', ModelYear, Make, Model, Trim, BodyClass, VehicleType }]
}

/** `/local/vpic/api/vehicles/…`: the public vehicle database, with eight makes and the vehicles of the seed. */
export async function vehicles(backend: Backend, _req: IncomingMessage, path: string): Promise<Answer> {
  const value = backend.switches.take('vpic')
  if (value === 'down') throw new Failure(503, 'Service unavailable')
  if (value === 'slow') await wait(9_000)
  // Splits before decoding, so an encoded slash inside a name does not start a new part.
  const [call, ...rest] = path.split('/').map(decodeURIComponent)
  // Picks by position: in 'make/ford/modelyear/2020/vehicletype/truck' the make is the second part
  // and the type the sixth. A shorter path leaves the type undefined.
  const [, make, , , , type] = rest
  const results =
    call === 'GetMakesForVehicleType'
      ? makesOf(rest[0])
      : call === 'GetModelsForMakeYear'
        ? modelsOf(make, type)
        : call === 'DecodeVinValues'
          ? decodeVin(rest[0])
          : []
  const Results = value === 'none' ? [] : results
  return { status: 200, body: { Count: Results.length, Results } }
}
