/** An address as one line, and a US address that was stored as one line in its parts. */

const STATES =
  'AL AK AZ AR CA CO CT DE DC FL GA HI ID IL IN IA KS KY LA ME MD MA MI MN MS MO MT NE NV NH NJ NM NY NC ND OH OK OR PA PR RI SC SD TN TX UT VT VA WA WV WI WY'.split(
    ' ',
  )

export interface SplitAddress {
  street: string
  city: string
  state: string
  zip: string
}

/** What stands between its commas, but for the country. Some write one before the ZIP, too. */
function partsOfLine(line: string | null | undefined): string[] {
  const parts = (line ?? '')
    .split(',')
    .map((part) => part.trim().replace(/\s+/g, ' '))
    .filter(Boolean)
  if (/^(usa|us|united states)\.?$/i.test(parts.at(-1) ?? '')) parts.pop()
  const [region = '', zip = ''] = parts.slice(-2)
  if (/^[A-Z]{2}$/i.test(region) && /^\d{5}(-?\d{4})?$/.test(zip)) parts.splice(-2, 2, `${region} ${zip}`)
  return parts
}

/** Null unless the line clearly reads street, city, state and, where it has one, ZIP. */
export function parseAddressLine(line: string | null | undefined): SplitAddress | null {
  const parts = partsOfLine(line)
  const [street = '', city = '', region = ''] = parts
  const [, code = '', zip = ''] = /^([a-z]{2})\.?(?: ?(\d{5}(?:-\d{4})?))?$/i.exec(region) ?? []
  const state = code.toUpperCase()
  if (parts.length !== 3 || !STATES.includes(state) || !/\d/.test(street) || /\d/.test(city)) return null
  return { street, city, state, zip }
}

export interface AddressParts {
  street?: string | null
  city?: string | null
  state?: string | null
  zip?: string | null
}

export function formatAddressLine(address: AddressParts): string {
  const region = [address.state, address.zip].filter(Boolean).join(' ')
  return [address.street, address.city, region].filter(Boolean).join(', ')
}

const STATE_ZIP = /^[A-Z]{2}(\s*\d{5}(-?\d{4})?)?$/
const ENDING_STATE_ZIP = /\s+[A-Z]{2}\s*\d{5}(-?\d{4})?$/

/** The town in a one-line address, for places where the whole address is too long. */
export function cityFromAddress(address: string | null | undefined): string {
  const parts = partsOfLine(address)
  if (parts.length > 2) return parts.at(-2)!
  const [first = '', second] = parts
  if (second === undefined || STATE_ZIP.test(second)) return first
  return second.replace(ENDING_STATE_ZIP, '')
}
