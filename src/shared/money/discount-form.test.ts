/*
 * Pins down which typed codes pass, and which message each database reason gets.
 */
import { expect, it } from 'vitest'
import { checkCode, codeError } from './discount-form.ts'

it('says what is wrong with a code', () => {
  // 'toString' exists on every object by inheritance, so only an own-key lookup gives the
  // fallback.
  expect([checkCode('spring 10'), checkCode('a b'), codeError('expired'), codeError('toString')]).toEqual([
    null,
    "This code isn't valid",
    'This code has expired',
    "This code isn't valid",
  ])
  expect([codeError('from 2999-05-01'), codeError('from now on')]).toEqual([
    'This code begins on May 1, 2999',
    "This code isn't valid",
  ])
})
