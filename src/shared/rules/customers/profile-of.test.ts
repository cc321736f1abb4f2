/*
 * Literal customers and jobs go into two functions, and the expected lists are compared in order
 * as well as by value. The first two cases cover how jobs are matched to addresses and vehicles
 * and how a default is found. The last covers the figures, with a fixed today wherever the date
 * decides the result.
 */
import { expect, it } from 'vitest'
import { customerFigures, profileOf } from './profile-of.ts'

const customer = {
  address: '1 Main St',
  addresses: [
    { label: 'Home', address: '1 Main St' },
    { label: 'Work', address: '2 Elm St', isDefault: true },
  ],
  vehicles: [
    { id: 'truck', make: 'Ford' },
    { id: 'boat', display_name: 'Boat', is_default: true },
  ],
}

it('gathers addresses and vehicles with the jobs done there', () => {
  // Ids win over the name: the first job counts for the truck although it says Boat, while the
  // second has an empty id list and falls back to the name. The shop job counts for both vehicles
  // but for no address.
  const { addresses, vehicles } = profileOf(customer, [
    { address: ' 1 Main St', vehicleIds: ['truck'], vehicle: 'Boat' },
    { address: '9 Dock Rd', vehicleIds: [], vehicle: 'Boat' },
    { address: '9 Dock Rd', vehicle: '—' },
    { address: '1 Main St', locationType: 'shop', vehicleIds: ['truck', 'boat'] },
    { address: '' },
  ])
  expect(addresses.map(({ entry, isDefault, isStored, jobs }) => [entry.text, isDefault, isStored, jobs])).toEqual([
    ['1 Main St', false, true, 1],
    ['2 Elm St', true, true, 0],
    ['9 Dock Rd', false, false, 2],
  ])
  expect(vehicles.map(({ row, isDefault, jobs }) => [row.id, isDefault, jobs])).toEqual([
    ['truck', false, 2],
    ['boat', true, 2],
  ])
})

it('has a default as soon as there is something stored', () => {
  const { addresses, vehicles } = profileOf({ address: '1 Main St', vehicles: [{ id: 'car' }] }, [])
  expect([addresses[0]?.isDefault, vehicles[0]?.isDefault]).toEqual([true, true])
  // An address that only jobs name is never the default, even when it is the sole one.
  expect(profileOf({ vehicles: [] }, [{ address: '9 Dock Rd' }]).addresses[0]?.isDefault).toBe(false)
})

it('tells the last service that took place and the most frequent one', () => {
  const job = (day: number, service: string, status: string, total: number, undated = false) => ({
    ...{ date: new Date(2026, 5, day), service, status, total, undated },
  })
  // Newest first, because the first match becomes lastService: on June 12 that is the Completed
  // job of June 10. Quote and Cancelled jobs still count in the average: 350.01 / 5 = 70.002,
  // rounded to 70.
  const jobs = [
    job(20, 'Wash', 'Confirmed', 100),
    job(12, 'Wash', 'In Progress', 0),
    job(12, 'Interior', 'Quote', 50, true),
    job(11, 'Interior', 'Cancelled', 200.01),
    job(10, 'Wash', 'Completed', 0),
  ]
  const serviceOf = ({ service }: { service: string }) => service
  expect(customerFigures(jobs, new Date(2026, 5, 12), serviceOf)).toEqual({
    averageTicket: 70,
    lastService: new Date(2026, 5, 10),
    favoriteService: 'Wash',
  })
  expect(customerFigures([], new Date(), serviceOf)).toEqual({
    averageTicket: 0,
    lastService: null,
    favoriteService: '',
  })
  const details = ['Cars', 'Boats', 'Boats'].map((category) => ({ ...job(1, 'Detail', 'Completed', 0), category }))
  const { favoriteService } = customerFigures(
    details,
    new Date(),
    ({ service, category }) => `${service} (${category})`,
  )
  expect(favoriteService).toBe('Detail (Boats)')
})
