/**
 * The built-in demo business. Pages show it when the business in the address cannot be read, and the local back end
 * seeds its demo business from the same rows.
 */

export const DEMO_ID = 'demo'

const CANCELLATION_POLICY =
  'A 25% non-refundable deposit is required to confirm your booking. Cancellations or rescheduling with less than ' +
  '72 hours notice will forfeit the deposit. Our technicians rely on scheduled appointments for their income. Please ' +
  'be aware of your arrival window — if your vehicle is not available within 15 minutes of technician arrival, a $50 ' +
  'late fee will apply.'

export function demoSettings(publicOrigin: string) {
  return {
    business_id: DEMO_ID,
    status: 'approved',
    name: 'Demo Detailing Co',
    email: null,
    phone: null,
    city: null,
    state: null,
    website: publicOrigin,
    primary_color: '#104872',
    secondary_color: '#FF8C00',
    accent_color: '#FFAA00',
    background_color: '#0a1628',
    deposit_percentage: 25,
    cancellation_hours: 72,
    late_fee: 50,
    cancellation_policy: CANCELLATION_POLICY,
    booking_url: `${publicOrigin}/booking/`,
    admin_url: `${publicOrigin}/admin/`,
    technician_url: `${publicOrigin}/technician/`,
    square_app_id: null,
    square_location_id: null,
    square_environment: 'production',
    square_enabled: false,
    stripe_enabled: false,
    resend_enabled: false,
    twilio_enabled: false,
  }
}

type Tier = 'small' | 'mid' | 'large'
type PriceRow = [vehicleType: string, price: number, tier: Tier]

const PRICES: [category: string, packageKey: string, includesWax: boolean, rows: PriceRow[]][] = [
  [
    'full',
    'essential',
    false,
    [
      ['Cars/Sedans', 208.99, 'small'],
      ['Mid-Size/Compact SUVs', 238.99, 'mid'],
      ['Small Trucks', 268.99, 'mid'],
      ['Minivans', 268.99, 'large'],
      ['Large SUVs/Trucks', 268.99, 'large'],
    ],
  ],
  [
    'full',
    'premium',
    true,
    [
      ['Cars/Sedans', 288.99, 'small'],
      ['Mid-Size/Compact SUVs', 308.99, 'mid'],
      ['Small Trucks', 308.99, 'mid'],
      ['Minivans', 378.99, 'large'],
      ['Large SUVs/Trucks', 378.99, 'large'],
    ],
  ],
  [
    'interior',
    'interior',
    false,
    [
      ['Cars/Sedans', 239.99, 'small'],
      ['Compact/Mid-Size SUV', 264.99, 'mid'],
      ['Small Truck', 264.99, 'mid'],
      ['Large SUV/3rd Row SUVs', 284.99, 'large'],
      ['Large Truck', 284.99, 'large'],
    ],
  ],
  [
    'exterior',
    'exterior',
    true,
    [
      ['Car', 159.99, 'small'],
      ['Compact/Midsize SUV', 189.99, 'mid'],
      ['Truck', 189.99, 'mid'],
      ['Minivan', 189.99, 'large'],
      ['Large/XL SUV', 219.99, 'large'],
      ['XL SUV, Truck or Van', 244.99, 'large'],
    ],
  ],
]

export const DEMO_SERVICES = PRICES.flatMap(([category, packageKey, includesWax, rows]) =>
  rows.map(([vehicleType, price, tier]) => ({
    business_id: DEMO_ID,
    category,
    package: packageKey,
    vehicle_type: vehicleType,
    price,
    duration_minutes: 180,
    description: '',
    included_items: { tier, includesWax },
    is_active: true,
  })),
)

const addon = (name: string, price: number, category: string, varies = false) => ({
  id: name,
  name,
  price,
  category,
  is_active: true,
  price_varies: varies,
  description: varies ? 'Final price may vary' : null,
})

export const DEMO_ADDONS = [
  addon('Pet Hair Removal', 50, 'interior', true),
  addon('Leather Seat Conditioning', 50, 'interior'),
  addon('New Car Smell Air Cabin Treatment', 50, 'interior'),
  addon('UV Protective Dressing – Interior Plastics', 50, 'interior'),
  addon('Ozone Treatment', 125, 'interior'),
  addon('Sap/Tar Removal', 75, 'exterior', true),
  addon('Black Trim Restoration', 125, 'exterior'),
  addon('Machine Applied Wax - Small', 50, 'machine_wax_tier'),
  addon('Machine Applied Wax - Mid', 60, 'machine_wax_tier'),
  addon('Machine Applied Wax - Large', 70, 'machine_wax_tier'),
]
