/** The makes that the vehicle library shows, as they are written. The service knows thousands more. */

const BRANDS = [
  ...['Acura', 'Alfa Romeo', 'AMC', 'Aston Martin', 'Audi', 'Bentley', 'BMW', 'Buick', 'BYD', 'Cadillac', 'Chevrolet'],
  ...['Chrysler', 'Daewoo', 'Daihatsu', 'Dodge', 'Eagle', 'Ferrari', 'Fiat', 'Fisker', 'Ford', 'Genesis', 'Geo', 'GMC'],
  ...['Honda', 'Hummer', 'Hyundai', 'Ineos', 'Infiniti', 'Isuzu', 'Jaguar', 'Jeep', 'Karma', 'Kia', 'Koenigsegg'],
  ...['Lamborghini', 'Land Rover', 'Lexus', 'Lincoln', 'Lotus', 'Lucid', 'Maserati', 'Maybach', 'Mazda', 'McLaren'],
  ...['Mercedes-Benz', 'Mercury', 'MINI', 'Mitsubishi', 'Nissan', 'Oldsmobile', 'Plymouth', 'Polestar', 'Pontiac'],
  ...['Porsche', 'RAM', 'Rivian', 'Rolls-Royce', 'Saab', 'Saturn', 'Scion', 'Scout', 'Smart', 'Subaru', 'Suzuki'],
  ...['Tesla', 'Toyota', 'VinFast', 'Volkswagen', 'Volvo'],
  // Motorcycles
  ...['Aprilia', 'Benelli', 'Bimota', 'BMW Motorrad', 'Buell', 'Can-Am', 'CFMOTO', 'Ducati', 'Harley-Davidson'],
  ...['Honda Powersports', 'Husqvarna', 'Hyosung', 'Indian', 'Kawasaki', 'KTM', 'LiveWire', 'Moto Guzzi', 'MV Agusta'],
  ...['Polaris', 'Royal Enfield', 'Slingshot', 'Triumph', 'Vespa', 'Victory', 'Yamaha', 'Zero'],
]

const IN_CAPITALS = ['BMW', 'GMC', 'RAM', 'MINI', 'KTM', 'BYD', 'MG', 'AMC', 'VPG', 'SRT']

const keyOf = (make: string) => make.toLowerCase().replace(/[^a-z0-9]/g, '')

const BY_KEY = new Map(BRANDS.map((name) => [keyOf(name), name]))

/** "MERCEDES-BENZ" is "Mercedes-Benz"; null for a make that is not on the list. */
export function brand(make: string): string | null {
  return BY_KEY.get(keyOf(make)) ?? null
}

/** A make as it is shown when the list does not know it. */
export function niceMake(make: string): string {
  const name = make.trim()
  const capitals = name.toUpperCase()
  if (IN_CAPITALS.includes(capitals)) return capitals
  return name.toLowerCase().replace(/(^|[\s-])[a-z]/g, (start) => start.toUpperCase())
}
