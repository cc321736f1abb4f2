/*
 * Holds the demo customers, the contacts of the one business customer and all their vehicles, and
 * inserts them in that order. Small builders turn a key and a few words into a full row, and their
 * last argument overrides anything derived. The keys tie the tables together: a vehicle or contact
 * finds its customer through the fixed id in CUSTOMER. seedCustomers adds the creation dates and
 * can cut all three lists down to the customers it is asked for.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { CONTACT, CUSTOMER, VEHICLE } from './ids.ts'
import { PLACES, type PlaceName } from './places.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'
import { decoded } from './vins.ts'

type Name = keyof typeof CUSTOMER

/**
 * The last name is the last word of the full name, and the e-mail is made from the key unless more
 * replaces it. A null place leaves the address null, as for a lead who has given none yet.
 */
const person = (key: Name, full_name: string, last4: string, place: PlaceName | null, more: Row = {}): Row => ({
  id: CUSTOMER[key],
  business_id: DEMO_ID,
  full_name,
  last_name: full_name.split(' ').at(-1),
  phone: `(732) 555-${last4}`,
  email: `${key}@example.com`,
  address: place && PLACES[place].address,
  ...more,
})

/** An address as the customer form keeps it, with its parts. */
function addressEntry(label: string, name: PlaceName, more: Row): Row {
  const { address, lat, lng } = PLACES[name]
  // Expects 'street, city, state zip', split at comma and space first and then at the space. With
  // no third part, region falls back to an empty string, so the second split still works and
  // leaves state empty and zip undefined.
  const [street, city, region = ''] = address.split(', ')
  const [state, zip] = region.split(' ')
  return { label, address, street, city, state, zip, place_id: `local-${name}`, lat, lng, ...more }
}

/**
 * The order of this list sets the creation dates, one customer a week, so a row put in the middle
 * moves all later ones. The two Delgados share an e-mail and a place, so neither field identifies
 * a single customer. The business row spreads person first and then overwrites it, because a last
 * name cut from a company name would make no sense.
 */
const CUSTOMERS: Row[] = [
  person('nora', 'Nora Whitfield', '0121', 'nora', {
    stage: 'existing',
    notes: 'Gate code 4471. The dog is friendly.',
    phones: [
      { label: 'Mobile', number: '(732) 555-0121' },
      { label: 'Work', number: '(732) 555-0161' },
    ],
    emails: [
      { label: 'Home', email: 'nora@example.com' },
      { label: 'Work', email: 'n.whitfield@harborlaw.example.com' },
    ],
    addresses: [
      addressEntry('Home', 'nora', { notes: 'Gate code 4471', isDefault: true }),
      addressEntry('Office', 'noraOffice', { notes: 'Ask at the desk for the garage.' }),
    ],
  }),
  person('siobhan', "Siobhán O'Keefe", '0122', 'siobhan'),
  person('grace', 'Grace Delgado', '0123', 'delgado', { email: 'delgado.family@example.com' }),
  person('marcus', 'Marco Delgado', '0124', 'delgado', { email: 'delgado.family@example.com' }),
  person('walt', 'Walt Jernigan', '0125', 'walt', { email: null, notes: 'No e-mail. Call before noon.' }),
  person('priya', 'Priya Raman', '0126', 'priya', { sms_marketing_opt_in: true }),
  person('dale', 'Dale Kowalski', '0127', 'dale', { sms_marketing_opt_in: true, receive_offers: false }),
  person('terry', 'Terry Voss', '0128', 'terry', { receive_reminders: false }),
  person('hannah', 'Hannah Lindqvist', '0129', null, { stage: 'lead', notes: 'Asked about a ceramic coating.' }),
  person('leo', 'Leo Abernathy', '0130', 'leo', { stage: 'new' }),
  person('imani', 'Imani Brooks', '0131', 'imani', { stage: 'contacted' }),
  person('victor', 'Victor Salas', '0132', 'victor'),
  person('ruth', 'Ruth Calloway', '0133', 'ruth'),
  person('owen', 'Owen Fairchild', '0134', 'owen', { email: 'owen@fairchild.example.com' }),
  {
    ...person('bayline', 'Bayline Rentals', '0140', 'bayline'),
    last_name: null,
    business_name: 'Bayline Rentals',
    customer_type: 'business',
    email: 'office@bayline.example.com',
    billing_address: PLACES.bayline.address,
    payment_terms: 'net_30',
    fleet_discount_percent: 12.5,
  },
]

/**
 * Every contact belongs to the business customer, and the e-mail is made from the key at that
 * customer's domain.
 */
const contact = (
  key: keyof typeof CONTACT,
  sort: number,
  name: string,
  role: string,
  last4: string,
  more: Row,
): Row => ({
  id: CONTACT[key],
  business_id: DEMO_ID,
  customer_id: CUSTOMER.bayline,
  sort,
  name,
  role,
  phone: `(732) 555-${last4}`,
  email: `${key}@bayline.example.com`,
  ...more,
})

const CONTACTS = [
  contact('carla', 0, 'Carla Munoz', 'Fleet manager', '0141', { is_main: true }),
  contact('accounts', 1, 'Ben Ashworth', 'Accounts payable', '0142', {}),
  contact('dispatch', 2, 'Joy Tran', 'Dispatch', '0143', { no_texts: true }),
]

/**
 * The name is cut at spaces into year, make and the rest as model: '2019 Lakeline 21 Sport' gives
 * '2019', 'Lakeline' and '21 Sport', so a make has to be one word. Vehicles are the default unless
 * told otherwise, which means a second one for the same owner must pass is_default: false, as the
 * boat and the motorcycle do.
 */
const vehicle = (key: keyof typeof VEHICLE, owner: Name, vehicle_type: string, name: string, more: Row = {}): Row => {
  const [year, make, ...model] = name.split(' ')
  return {
    id: VEHICLE[key],
    business_id: DEMO_ID,
    customer_id: CUSTOMER[owner],
    vehicle_type,
    vehicle_class: 'auto',
    year,
    make,
    model: model.join(' '),
    is_default: true,
    ...more,
  }
}

/**
 * The decoded VIN is spread over the parts cut from the fixed name, so where both give a field the
 * decoded value wins. The parameter type is borrowed from decoded, which limits the VINs to those
 * it accepts. Only fleet1 is the default, leaving the customer with one default among five vans.
 */
const fleet = (key: keyof typeof VEHICLE, vin: Parameters<typeof decoded>[0], plate: string, stock: string): Row =>
  vehicle(key, 'bayline', 'Large SUVs/Trucks', '2022 Ford Transit', {
    ...decoded(vin),
    color: 'White',
    license_plate: plate,
    stock_numbers: [stock],
    is_default: key === 'fleet1',
  })

/**
 * The old convertible is written out without the builder because it has no year, make, model or
 * type, just a display name and a color.
 */
const VEHICLES: Row[] = [
  vehicle('noraSuv', 'nora', 'Mid-Size/Compact SUVs', '2023 Toyota Highlander', {
    ...decoded('5TDKZRFH2PS900101'),
    color: 'Blue',
    license_plate: 'DEMO 21',
    extra_plates: ['NORA 1'],
  }),
  vehicle('noraBoat', 'nora', 'Boat', '2019 Lakeline 21 Sport', {
    vehicle_class: 'marine',
    hin: 'LKL90121A919',
    stored_at: 'Slip 14, Ellery Marina',
    is_default: false,
  }),
  {
    id: VEHICLE.noraClassic,
    business_id: DEMO_ID,
    customer_id: CUSTOMER.nora,
    display_name: "Dad's old convertible",
    color: 'Cream',
  },
  vehicle('siobhanHatch', 'siobhan', 'Cars/Sedans', '2020 Volkswagen Golf', { color: 'Red' }),
  vehicle('graceVan', 'grace', 'Minivans', '2021 Honda Odyssey', { color: 'Silver', notes: 'Two child seats.' }),
  vehicle('marcusTruck', 'marcus', 'Small Trucks', '2018 Nissan Frontier', { color: 'Gray' }),
  vehicle('waltTruck', 'walt', 'Large SUVs/Trucks', '2015 Chevrolet Silverado', { color: 'Black' }),
  vehicle('priyaSedan', 'priya', 'Cars/Sedans', '2022 Honda Accord', { color: 'White' }),
  vehicle('daleSuv', 'dale', 'Large SUVs/Trucks', '2017 Ford Expedition', { color: 'Black' }),
  vehicle('hannahSedan', 'hannah', 'Cars/Sedans', '2024 Toyota Camry', { color: 'Green' }),
  vehicle('leoCoupe', 'leo', 'Cars/Sedans', '2016 Ford Mustang', { color: 'Yellow' }),
  vehicle('imaniSuv', 'imani', 'Mid-Size/Compact SUVs', '2021 Mazda CX-5', { color: 'Red' }),
  vehicle('victorTruck', 'victor', 'Large SUVs/Trucks', '2020 Ford F-150', { color: 'Blue' }),
  vehicle('victorMotorcycle', 'victor', 'Motorcycle', '2014 Honda Shadow', {
    vehicle_class: 'moto',
    is_default: false,
  }),
  vehicle('ruthSedan', 'ruth', 'Cars/Sedans', '2012 Toyota Avalon', { color: 'Gold' }),
  vehicle('owenSuv', 'owen', 'Mid-Size/Compact SUVs', '2022 Nissan Rogue', { color: 'Gray' }),
  fleet('fleet1', '1FTBW2CM9NKA90102', 'BAY 101', 'V-01'),
  fleet('fleet2', '1FTBW2CM0NKA90103', 'BAY 102', 'V-02'),
  fleet('fleet3', '1FTBW2CM2NKA90104', 'BAY 103', 'V-03'),
  fleet('fleet4', '3C6LRVDG8ME590105', 'BAY 104', 'V-04'),
  fleet('fleet5', '3C6LRVDGXME590106', 'BAY 105', 'V-05'),
]

/** The customers of the demo business with their contacts and vehicles; the test seed has only the named ones. */
export async function seedCustomers(db: Database, calendar: Calendar, only?: readonly Name[]): Promise<void> {
  // Leaving only out keeps everything, but an empty list is still a list and keeps nothing.
  const wanted = only && new Set(only.map((name) => CUSTOMER[name]))
  // The column names the field that holds the customer id: id on customers themselves, customer_id
  // on contacts and vehicles. One set of wanted ids thus filters all three lists alike.
  const kept = (column: string) => (row: Row) => !wanted || wanted.has(String(row[column]))
  // Dates are set before filtering, so a customer gets the same one in a small seed as in the full
  // one. Index 0 falls on day -150 and index 14 on day -52; from index 22 on, the date would lie
  // in the future.
  const customers = CUSTOMERS.map((row, index) => ({ ...row, created_at: calendar.at(-150 + index * 7, 10) }))
  // Customers go in first, since the contacts and vehicles that follow carry their ids.
  await insert(db, 'customers', customers.filter(kept('id')))
  await insert(db, 'customer_contacts', CONTACTS.filter(kept('customer_id')))
  await insert(db, 'vehicles', VEHICLES.filter(kept('customer_id')))
}
