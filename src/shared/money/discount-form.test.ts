import { expect, it } from 'vitest'
import { checkCode, checkManual, codeError } from './discount-form.ts'

it.each([
  [{ name: ' ', kind: 'percent', value: 10 }, /^Name the discount/],
  [{ name: 'Loyalty', kind: 'percent', value: 101 }, /between 1 and 100/],
  [{ name: 'Loyalty', kind: '', value: 10 }, 'Check the discount.'],
  [{ name: 'Loyalty', kind: 'fixed', value: 10 }, null],
])('%o: %s', (discount, problem) => {
  const found = checkManual(discount)
  if (problem instanceof RegExp) expect(found).toMatch(problem)
  else expect(found).toBe(problem)
})

it('says what is wrong with a code', () => {
  expect([checkCode('spring 10'), checkCode('a b'), codeError('expired'), codeError('toString')]).toEqual([
    null,
    "This code isn't valid",
    'This code has expired',
    "This code isn't valid",
  ])
})
