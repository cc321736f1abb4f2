/*
 * Checks which addresses a form takes: empty ones, well-formed ones, and a malformed one if it
 * equals the stored text apart from outer blanks.
 */
import { expect, test } from 'vitest'
import { mailFault } from './text.ts'

test.each([
  ["o'keefe@example.com", '', true],
  [' jo+cars@mail.example.co ', '', true],
  ['josé@exämple.com', '', true],
  ['', '', true],
  ['not a mail', '', false],
  ['jo@example', '', false],
  ['jo@example.com, ann@example.com', '', false],
  ['Jo <jo@example.com>', '', false],
  ['call first', 'call first ', true],
  ['call later', 'call first', false],
])('a form takes %o over %o: %o', (typed, stored, isTaken) => expect(mailFault(typed, stored) === '').toBe(isTaken))
