import { demoService } from '../backend/seed/catalog.ts'

/** What a customer sends from the booking page. */
export const request = (name: string, more: object = {}) => ({
  businessId: 'demo',
  full_name: name,
  phone: '(732) 555-0177',
  email: `${name.split(' ')[0]?.toLowerCase()}@example.com`,
  address: '9 Willow Way, Red Bank, NJ',
  vehicle: '2019 Subaru Outback',
  vehicle_type: 'Cars/Sedans',
  service_id: demoService('premium', 'Cars/Sedans').id,
  service_date: '2031-05-06',
  service_time: '10:00 AM',
  ...more,
})
