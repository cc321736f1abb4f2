/** The vehicle identification numbers of the seed, as the stand-in of the vehicle database decodes them. */
export const VINS = {
  '5TDKZRFH2PS900101': ['2023', 'TOYOTA', 'Highlander', 'XLE', 'Sport Utility Vehicle (SUV)', 'MPV'],
  '1FTBW2CM9NKA90102': ['2022', 'FORD', 'Transit', 'T-250', 'Cargo Van', 'TRUCK'],
  '1FTBW2CM0NKA90103': ['2022', 'FORD', 'Transit', 'T-250', 'Cargo Van', 'TRUCK'],
  '1FTBW2CM2NKA90104': ['2022', 'FORD', 'Transit', 'T-250', 'Cargo Van', 'TRUCK'],
  '3C6LRVDG8ME590105': ['2021', 'RAM', 'ProMaster', '2500', 'Cargo Van', 'TRUCK'],
  '3C6LRVDGXME590106': ['2021', 'RAM', 'ProMaster', '2500', 'Cargo Van', 'TRUCK'],
} as const satisfies Record<string, readonly [string, string, string, string, string, string]>

export type SeedVin = keyof typeof VINS

/** The columns of a vehicle that a scan of its number fills. */
export function decoded(vin: SeedVin) {
  const [year, make, model, trim, bodyClass, vehicleType] = VINS[vin]
  const name = make === 'RAM' ? 'Ram' : make.charAt(0) + make.slice(1).toLowerCase()
  return {
    vin,
    year,
    make: name,
    model,
    trim,
    vin_decoded: { year, make, model, trim, bodyClass, vehicleType, errorCode: '0' },
  }
}
