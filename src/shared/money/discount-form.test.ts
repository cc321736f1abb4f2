import { expect, it } from 'vitest'
import { checkCode, codeError } from './discount-form.ts'

it('says what is wrong with a code', () => {
  expect([checkCode('spring 10'), checkCode('a b'), codeError('expired'), codeError('toString')]).toEqual([
    null,
    "This code isn't valid",
    'This code has expired',
    "This code isn't valid",
  ])
})
