/*
 * Checks joining address parts into one line and picking the city out of such a line.
 */
import { expect, it } from 'vitest'
import { cityFromAddress, formatAddressLine } from './address-line.ts'

it('joins the parts of an address that exist', () => {
  expect(formatAddressLine({ street: '1 Main St', city: '', state: 'GA', zip: '30303' })).toBe('1 Main St, GA 30303')
})

// The state is matched in capitals only when it follows the city without a comma, so 'Decatur ga
// 30030' stays whole.
it.each([
  ['12 Elm St, Decatur, GA 30030, USA', 'Decatur'],
  ['12 Elm St, Decatur, GA, 30030', 'Decatur'],
  ['Decatur, GA 30030-1234', 'Decatur'],
  ['Decatur, GA', 'Decatur'],
  ['12 Elm St, Decatur GA 30030', 'Decatur'],
  ['12 Elm St, Decatur ga 30030', 'Decatur ga 30030'],
  ['Decatur', 'Decatur'],
  ['', ''],
])('the city of %o is %o', (address, city) => expect(cityFromAddress(address)).toBe(city))
