/*
 * Defines what the demo business sells and writes it to the database: categories, services,
 * add-ons, commissions, shops, a gift card product and the stored pictures. The built-in demo
 * packages and add-ons get fixed ids here, and demoService and demoAddon hand them out as
 * CatalogEntry values, the same shape as the exported constants. The rows in seedCatalog are built
 * from the same lists and constants, so a price changed here changes both the entry and the stored
 * row.
 */
import { DEMO_ADDONS, DEMO_ID, DEMO_SERVICES } from '../../src/shared/platform/demo-tenant.ts'
import { ADDON, CATEGORY, GIFT_PRODUCT, SERVICE, SHOP, seedId } from './ids.ts'
import { LOGO } from './logo.ts'
import { drawnPhoto } from './photo.ts'
import { PLACES, type PlaceName } from './places.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

/**
 * The key picks the fixed id and is stored as the slug; the position in the list becomes
 * sort_order, so moving a line reorders the categories.
 */
const CATEGORIES: [key: keyof typeof CATEGORY, name: string, visibility: string][] = [
  ['full', 'Full Detail', 'public'],
  ['interior', 'Interior Only', 'public'],
  ['exterior', 'Exterior Only', 'public'],
  ['members', 'Members', 'private'],
  ['fleet', 'Fleet', 'hidden'],
]

/**
 * One shape for packages, single services and add-ons. price is the amount in force now, with
 * regular beside it only during a sale.
 */
export interface CatalogEntry {
  id: string
  category: string | null
  name: string
  price: number
  /** Set while the price is a sale price. */
  regular?: number
  /**
   * Null for the entries that demoAddon returns; CHILD_SEAT, also an add-on, does carry its
   * minutes.
   */
  minutes: number | null
}

/**
 * The bucket name in this path has to match the one seedCatalog stores the files under, or the
 * links lead nowhere.
 */
const publicLink = (file: string) => `/storage/v1/object/public/catalog-photos/${file}`
const LOGO_FILE = `${DEMO_ID}/logo.svg`
export const LOGO_LINK = publicLink(LOGO_FILE)

/**
 * The order matters: demoServices gives these out by position within each package.
 */
export const VEHICLE_TYPES = ['Cars/Sedans', 'Mid-Size/Compact SUVs', 'Small Trucks', 'Minivans', 'Large SUVs/Trucks']

/**
 * Keyed by package name. The photo path is used twice, for the stored object and for the link on
 * the service, so both stay in step.
 */
const ABOUT: Record<string, { description: string; photo: string }> = {
  essential: {
    description: '• Hand wash and dry\n• Wheels & tires\n• Vacuum\n• Windows in and out',
    photo: `${DEMO_ID}/essential.png`,
  },
  premium: {
    description: '• Everything in Essential\n• Clay bar and wax\n• Seats and carpets shampooed',
    photo: `${DEMO_ID}/premium.png`,
  },
}

/** Every package in the business's own vehicle types, whatever the built-in prices call them. */
const demoServices = DEMO_SERVICES.flatMap((service, index) => {
  // The distance from the package's first row picks the vehicle type: if a package starts at index
  // 5, its row at index 7 gets entry 2, 'Small Trucks'. This needs the rows of one package to
  // stand together. A sixth row finds no type and is dropped, yet ids and sort_order come from the
  // original index, so the other rows keep theirs.
  const first = DEMO_SERVICES.findIndex((each) => each.package === service.package)
  const vehicle_type = VEHICLE_TYPES[index - first]
  if (!vehicle_type) return []
  const about = ABOUT[service.package]
  return {
    ...service,
    vehicle_type,
    id: seedId(7, 101 + index),
    category_id: CATEGORY[service.category as keyof typeof CATEGORY],
    description: about?.description ?? service.description,
    image_url: about ? publicLink(about.photo) : null,
    sort_order: index,
  }
})

const demoAddons = DEMO_ADDONS.map((addon, index) => ({
  ...addon,
  id: seedId(8, 101 + index),
  business_id: DEMO_ID,
  sort_order: index,
}))

/** A package of the demo business at its price for one type of vehicle. */
export function demoService(name: string, vehicleType: string): CatalogEntry {
  // An unknown pair throws, so a misspelt package or vehicle type stops the seed at once instead
  // of leaving a job with an undefined price.
  const row = demoServices.find((service) => service.package === name && service.vehicle_type === vehicleType)
  if (!row) throw new Error(`No package ${name} for ${vehicleType}`)
  return { id: row.id, category: row.category, name, price: row.price, minutes: row.duration_minutes }
}

export function demoAddon(name: string): CatalogEntry {
  const row = demoAddons.find((addon) => addon.name === name)
  if (!row) throw new Error(`No add-on ${name}`)
  return { id: row.id, category: null, name, price: row.price, minutes: null }
}

/**
 * price holds the sale price and regular the normal one; the stored row has them the other way
 * round, with 899 in price and 799 in sale_price. Using satisfies keeps regular a plain number
 * here, although the interface makes it optional.
 */
export const CERAMIC = {
  id: SERVICE.ceramic,
  category: 'exterior',
  name: 'Ceramic Coating',
  price: 799,
  regular: 899,
  minutes: 480,
} satisfies CatalogEntry

/**
 * Only the name and price are passed on to the stored row. Its duration is the default of 60 in
 * single, so a change of minutes here needs the same change there.
 */
export const FLEET_WASH = {
  id: SERVICE.fleetWash,
  category: 'fleet',
  name: 'Fleet Wash',
  price: 89,
  minutes: 60,
} satisfies CatalogEntry

/** Not taxed, unlike everything else. */
export const CHILD_SEAT = {
  id: ADDON.untaxed,
  category: 'interior',
  name: 'Child Seat Cleaning',
  price: 35,
  minutes: 20,
} satisfies CatalogEntry

/**
 * One price for every vehicle, hence no vehicle_type. Whatever is in more wins over the defaults,
 * as with the 480 minutes of the ceramic coating.
 */
const single = (
  key: keyof typeof SERVICE,
  category: keyof typeof CATEGORY,
  name: string,
  price: number,
  more: Row = {},
) => ({
  id: SERVICE[key],
  business_id: DEMO_ID,
  category,
  category_id: CATEGORY[category],
  package: name,
  pricing: 'single',
  price,
  duration_minutes: 60,
  sort_order: 100,
  ...more,
})

/**
 * more comes after the place, so a shop can override the position it takes from there; the garage
 * sets lat and lng to null this way.
 */
const shop = (key: keyof typeof SHOP, name: string, place: PlaceName, more: Row) => ({
  id: SHOP[key],
  business_id: DEMO_ID,
  name,
  ...PLACES[place],
  phone: '(732) 555-0100',
  ...more,
})

/**
 * The inserts run one after another, with categories ahead of the services that carry their ids,
 * and services ahead of their commissions.
 */
export async function seedCatalog(db: Database, calendar: Calendar): Promise<void> {
  await insert(
    db,
    'service_categories',
    CATEGORIES.map(([key, name, visibility], sort_order) => ({
      id: CATEGORY[key],
      business_id: DEMO_ID,
      name,
      slug: key,
      visibility,
      sort_order,
    })),
  )
  // Postgres reads bytea text that starts with \x as hex. The backslash is doubled because this is
  // a template literal.
  const file = (path: string, content_type: string, content: Buffer) => ({
    bucket: 'catalog-photos',
    path,
    content_type,
    bytes: `\\x${content.toString('hex')}`,
  })
  await insert(db, 'storage.objects', [
    ...Object.values(ABOUT).map(({ photo }) => file(photo, 'image/png', drawnPhoto())),
    file(LOGO_FILE, 'image/svg+xml', Buffer.from(LOGO)),
  ])
  // The ceramic sale starts today and ends on day 14, counted from the seeding calendar, so it is
  // running whenever the database has just been seeded.
  await insert(db, 'business_services', [
    ...demoServices,
    single('memberWash', 'members', 'Member Wash', 49),
    single('fleetWash', 'fleet', FLEET_WASH.name, FLEET_WASH.price),
    single('ceramic', 'exterior', CERAMIC.name, CERAMIC.regular, {
      description: 'Two-year ceramic protection with paint correction.',
      duration_minutes: CERAMIC.minutes,
      at_shop: true,
      sale_price: CERAMIC.price,
      sale_on: true,
      sale_start: calendar.today,
      sale_end: calendar.day(14),
    }),
    single('retired', 'exterior', 'Winter Wash', 79, { is_active: false }),
  ])
  await insert(db, 'business_addons', [
    ...demoAddons,
    {
      id: CHILD_SEAT.id,
      business_id: DEMO_ID,
      name: CHILD_SEAT.name,
      price: CHILD_SEAT.price,
      category: CHILD_SEAT.category,
      duration_minutes: CHILD_SEAT.minutes,
      taxable: false,
      sort_order: 20,
    },
  ])
  await insert(db, 'service_commissions', [
    { service_id: SERVICE.ceramic, business_id: DEMO_ID, commission_pct: 15 },
    { service_id: demoService('premium', 'Cars/Sedans').id, business_id: DEMO_ID, commission_pct: 12 },
    { service_id: demoService('premium', 'Large SUVs/Trucks').id, business_id: DEMO_ID, commission_pct: 12.5 },
  ])
  await insert(db, 'shops', [
    shop('main', 'Main Street Shop', 'mainShop', { is_main: true, capacity_per_slot: 2 }),
    shop('airport', 'Airport Bay', 'airportShop', {}),
    shop('garage', 'Old Garage', 'garage', { is_active: false, lat: null, lng: null }),
  ])
  await insert(db, 'gift_card_products', [
    {
      id: GIFT_PRODUCT.egift,
      business_id: DEMO_ID,
      category_id: CATEGORY.full,
      name: 'eGift Card',
      description: 'A clean car for somebody you like.',
      fixed_amounts: [50, 100, 200],
      allow_custom: true,
      min_amount: 25,
      max_amount: 500,
    },
  ])
}
