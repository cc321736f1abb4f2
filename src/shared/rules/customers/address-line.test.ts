import { expect, it } from 'vitest'
import { formatAddressLine } from './address-line.ts'

it('joins the parts of an address that exist', () => {
  expect(formatAddressLine({ street: '1 Main St', city: '', state: 'GA', zip: '30303' })).toBe('1 Main St, GA 30303')
})
