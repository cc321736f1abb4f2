/*
 * Pairs phones as typed with phones as shown. "+5550100199" has ten digits, too, but a plus
 * without a 1 makes it foreign, so it stays ungrouped.
 */
import { expect, it } from 'vitest'
import { formatPhoneUS } from './phone.ts'

it.each([
  ['15550100199', '(555) 010-0199'],
  [' +1 555.010.0199 ', '(555) 010-0199'],
  ['+44 555 010 0199', '+44 555 010 0199'],
  ['\u202a+65 9123 4567\u202c', '+65 9123 4567'],
  ['+5550100199', '+5550100199'],
  ['555 010 0199 ext', '555 010 0199 ext'],
  ['555010019', '555010019'],
  [null, ''],
])('shows the phone %o as %o', (phone, shown) => expect(formatPhoneUS(phone)).toBe(shown))
