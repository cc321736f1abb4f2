/** Every address of the seed with its coordinates. The stand-in of the maps service proposes these. */
export const PLACES = {
  mainShop: { address: '12 Harbor Street, Port Ellery, NJ 08799', lat: 39.9537, lng: -74.1979 },
  airportShop: { address: '400 Runway Road, Port Ellery, NJ 08799', lat: 39.9275, lng: -74.2923 },
  garage: { address: '7 Cannery Lane, Port Ellery, NJ 08799', lat: 39.9601, lng: -74.2104 },
  nora: { address: '48 Juniper Court, Port Ellery, NJ 08799', lat: 39.9702, lng: -74.1801 },
  noraOffice: { address: '910 Commerce Parkway, Port Ellery, NJ 08799', lat: 39.9411, lng: -74.2305 },
  siobhan: { address: '5 Mill Pond Road, Eastwick, NJ 08798', lat: 39.9874, lng: -74.1542 },
  delgado: { address: '231 Larkspur Avenue, Port Ellery, NJ 08799', lat: 39.9623, lng: -74.2217 },
  walt: { address: '77 Old Ferry Road, Pine Hollow, NJ 08797', lat: 39.9028, lng: -74.2266 },
  priya: { address: '1604 Bayview Terrace, Port Ellery, NJ 08799', lat: 39.9485, lng: -74.1688 },
  dale: { address: '39 Sycamore Street, Eastwick, NJ 08798', lat: 39.9931, lng: -74.1719 },
  terry: { address: '302 Quarry Road, Pine Hollow, NJ 08797', lat: 39.8954, lng: -74.2481 },
  leo: { address: '18 Beacon Hill Drive, Port Ellery, NJ 08799', lat: 39.9786, lng: -74.2059 },
  imani: { address: '655 Orchard Way, Eastwick, NJ 08798', lat: 40.0012, lng: -74.1893 },
  victor: { address: '92 Tidewater Lane, Port Ellery, NJ 08799', lat: 39.9349, lng: -74.1837 },
  ruth: { address: '11 Chapel Street, Pine Hollow, NJ 08797', lat: 39.9117, lng: -74.2132 },
  owen: { address: '740 Meadowlark Road, Eastwick, NJ 08798', lat: 39.9969, lng: -74.2168 },
  bayline: { address: '2100 Terminal Drive, Port Ellery, NJ 08799', lat: 39.9301, lng: -74.2866 },
} as const

/**
 * Taken from the keys of `PLACES`, so a new address becomes a valid name by itself, and a misspelt
 * name fails the type check. `Plan.place` uses it for a job away from the customer's own address,
 * as with 'noraOffice' for Nora's job in nine days. Renaming an entry therefore means changing the
 * plans that name it, and also `seedBookings`, which reads the entries of Leo and Imani directly.
 */
export type PlaceName = keyof typeof PLACES
