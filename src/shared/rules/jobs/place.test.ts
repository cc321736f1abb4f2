/*
 * Follows a job to its place and from there to the printed line, the map link and the point on the
 * map, then checks which kind of place a new job starts with. The cases share two shops, one
 * closed but complete and one without address or coordinates, so both the lookup and its fallbacks
 * are covered.
 */
import { describe, expect, it } from 'vitest'
import { defaultKind, mapsUrl, placeLine, placeOf, pointOf } from './place.ts'

/**
 * The latitude of 0 is deliberate: it is a valid coordinate, so a check for truthiness in place of
 * the number type would lose this shop's point.
 */
const shops = [
  { id: 's1', name: 'North', address: '1 Main St, Salem & Co', is_active: false, lat: 0, lng: 5 },
  { id: 's2', name: 'South', address: null, lat: null, lng: null },
]

describe('place of a job', () => {
  it.each([
    [
      { location_type: 'shop', locationType: 'field', shop_id: 's1', address: 'x' },
      { kind: 'shop', name: 'North', address: '1 Main St, Salem & Co' },
      'Drop-off at North, 1 Main St, Salem & Co',
      'https://maps.test/maps/search/?api=1&query=1%20Main%20St%2C%20Salem%20%26%20Co',
    ],
    [{ locationType: 'shop', shopId: 's2' }, { kind: 'shop', name: 'South', address: '' }, 'Drop-off at the shop', ''],
    [{ locationType: 'shop', shopId: 'gone' }, { kind: 'shop', name: 'Shop', address: '' }, 'Drop-off at the shop', ''],
    [
      { service_address: 'Here', address: 'There' },
      { kind: 'field', name: null, address: 'Here' },
      'Here',
      'https://maps.test/maps/search/?api=1&query=Here',
    ],
    [{ location_type: 'field' }, { kind: 'field', name: null, address: '' }, '', ''],
  ])('%o', (job, place, line, url) => {
    // In the first case the row's location_type wins over locationType, and the closed shop's
    // address replaces the job's own. A shop that is not found still gives a shop place, with the
    // name Shop and no address, hence no link.
    expect(placeOf(job, shops)).toEqual(place)
    expect(placeLine(placeOf(job, shops))).toBe(line)
    expect(mapsUrl(placeOf(job, shops), 'https://maps.test')).toBe(url)
  })
})

describe('point of a job', () => {
  const found = { lat: 0, lng: -84.4, geocoded_address: 'Here' }
  // Saved coordinates count only while geocoded_address equals the present address. Once the job
  // moves from Here to There they would point to the old place, so the result is null.
  it.each([
    ['its coordinates', { ...found, address: 'Here' }, { lat: 0, lng: -84.4 }],
    ['none after a move', { ...found, address: 'There' }, null],
    ['none without coordinates', { ...found, lat: null, address: 'Here' }, null],
    ['none without any address', { lat: 1, lng: 1 }, null],
    ['that of its shop', { ...found, address: 'Here', location_type: 'shop', shop_id: 's1' }, { lat: 0, lng: 5 }],
    ['none at a shop not found yet', { locationType: 'shop', shopId: 's2' }, null],
  ])('%s', (_, job, point) => expect(pointOf(job, shops)).toEqual(point))
})

describe('default place of a new job', () => {
  const services = [{ id: 'in', at_shop: true }, { id: 'out', at_shop: false }, { at_shop: true }]
  const service = (id: string | null) => ({ kind: 'service', service_id: id })
  // Add-ons neither make a shop job nor prevent one. A single service line that is not done at the
  // shop, or has no service id, keeps the whole job in the field.
  it.each([
    ['field', []],
    ['field', [{ kind: 'addon', service_id: 'in' }]],
    ['shop', [service('in'), { kind: 'addon' }]],
    ['field', [service('in'), service('out')]],
    ['field', [service('in'), service(null)]],
  ])('%s for %o', (kind, lines) => expect(defaultKind(lines, services)).toBe(kind))
})
