import { type BookRow, serviceAddressFor } from '../customers/address-book.ts'

/** Where a job happens: in the field, at the customer's or a service address, or at one of the business's shops. */

type Text = string | null | undefined

/** A jobs row or a job record of a page; where both forms are present the row's counts. */
export interface PlacedJob {
  location_type?: Text
  locationType?: Text
  shop_id?: Text
  shopId?: Text
  service_address?: Text
  address?: Text
}

export interface LocatedJob extends PlacedJob {
  lat?: number | null
  lng?: number | null
  /** The address that the coordinates belong to. */
  geocoded_address?: Text
  geocodedAddress?: Text
}

export interface Shop {
  id: string
  name?: Text
  address?: Text
  lat?: number | null
  lng?: number | null
}

export interface JobPlace {
  kind: 'shop' | 'field'
  /** Null for a job in the field. */
  name: string | null
  address: string
}

export interface Point {
  lat: number
  lng: number
}

type Shops = readonly Shop[] | null | undefined

/** Inactive shops count: a job keeps its shop after the shop was closed. */
export function placeOf(job: PlacedJob | null | undefined, shops: Shops): JobPlace {
  if (!isShopJob(job)) return { kind: 'field', name: null, address: job?.service_address || job?.address || '' }
  const shop = shopOf(job, shops)
  return { kind: 'shop', name: shop ? (shop.name ?? '') : 'Shop', address: shop?.address || '' }
}

/**
 * The point on the map of a job, or null. A job's saved coordinates outlive a change of its address, so they count
 * only while they belong to the address it has now. A shop job lies where its shop does.
 */
export function pointOf(job: LocatedJob | null | undefined, shops?: Shops): Point | null {
  if (!job) return null
  if (isShopJob(job)) return point(shopOf(job, shops))
  const { address } = placeOf(job, shops)
  return address && (job.geocoded_address || job.geocodedAddress) === address ? point(job) : null
}

/** A new job is done at the shop when every one of its services is. */
export function defaultKind(
  lines: readonly { kind?: Text; service_id?: Text }[] | null | undefined,
  services: readonly { id?: Text; at_shop?: boolean | null }[] | null | undefined,
): 'shop' | 'field' {
  const serviceLines = (lines ?? []).filter((line) => line.kind === 'service')
  const atShop = (id: Text) => Boolean(id) && services?.find((service) => service.id === id)?.at_shop === true
  return serviceLines.length > 0 && serviceLines.every((line) => atShop(line.service_id)) ? 'shop' : 'field'
}

export function mapsUrl(place: JobPlace | null | undefined, mapsOrigin = 'https://www.google.com'): string {
  return place?.address ? `${mapsOrigin}/maps/search/?api=1&query=${encodeURIComponent(place.address)}` : ''
}

/** The place as messages print it. */
export function placeLine(place: JobPlace | null | undefined): string {
  if (!place) return ''
  if (place.kind === 'field') return place.address
  return place.address ? `Drop-off at ${place.name}, ${place.address}` : 'Drop-off at the shop'
}

/** Where a job is to be, as somebody chose it. */
export interface ChosenPlace {
  locationType: 'field' | 'shop'
  shopId: string | null
  address: string
}

/** The columns of a chosen place. Without a service address the job follows that of its customer. */
export function placeColumns({ locationType, shopId, address }: ChosenPlace, customer: BookRow | undefined) {
  const atShop = locationType === 'shop'
  return {
    location_type: locationType,
    shop_id: (atShop && shopId) || null,
    service_address: atShop ? null : serviceAddressFor(customer ?? {}, address),
  }
}

function isShopJob(job: PlacedJob | null | undefined): boolean {
  return (job?.location_type || job?.locationType) === 'shop'
}

function shopOf(job: PlacedJob | null | undefined, shops: Shops): Shop | undefined {
  const id = job?.shop_id || job?.shopId
  return id ? shops?.find((shop) => shop.id === id) : undefined
}

function point(at: { lat?: number | null; lng?: number | null } | undefined): Point | null {
  return typeof at?.lat === 'number' && typeof at.lng === 'number' ? { lat: at.lat, lng: at.lng } : null
}
