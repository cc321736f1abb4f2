/*
 * Checks what `joinNotes` stores when notes were typed here while others may have changed them.
 * Each row gives the known texts, the typed one, the stored one and the result.
 */
import { expect, it } from 'vitest'
import { joinNotes } from './notes.ts'

// The first known text is what was found; those after it came from here and may be corrected in
// place. So "Gate 1234" as second text becomes "Gate 1243" before "Key", while a found "Gate 12"
// stays and "Gate 1234" follows it on a new line.
it.each<[string, string[], string, string, string]>([
  ['nobody else wrote', ['Dog'], 'Dog, Rex', 'Dog', 'Dog, Rex'],
  ['they were emptied', ['Dog'], '', 'Dog', ''],
  ['an earlier text from here arrived', ['', 'Do'], 'Dog', 'Do', 'Dog'],
  ['others wrote first', [''], 'Door sticks', 'Gate 12', 'Gate 12\nDoor sticks'],
  ['others added to the same text', ['Dog.'], 'Dog. Door sticks', 'Dog. Gate 12', 'Dog. Gate 12\nDoor sticks'],
  ['others rewrote them', ['Dog'], 'Dog, Rex', 'Cat', 'Cat\nDog, Rex'],
  ['others rewrote them and a space was typed last', ['Dog'], 'Dog, Rex ', 'Cat', 'Cat\nDog, Rex'],
  ['others wrote and they were emptied here', ['Dog'], '', 'Dog. Gate 12', 'Dog. Gate 12'],
  ['others wrote what ends the same', [''], '34', 'Gate code 1234', 'Gate code 1234\n34'],
  ['others corrected a word', ['Key under mat'], 'Key under mat. Dog', 'Key under the mat', 'Key under the mat\nDog'],
  ['others corrected a number', ['Gate 1234'], 'Gate 1234. Dog', 'Gate 1243', 'Gate 1243\nDog'],
  ['others wrote within a word', ['Gate 12'], 'Gate 1234', 'Gate 12\nDog', 'Gate 12\nDog\nGate 1234'],
  ['another line was changed here', ['Gate\nDog'], 'Gate 12\nDog', 'Gate\nDog\nKey', 'Gate\nDog\nKey\nGate 12'],
  ['others added after a lost answer', ['Gate'], 'Gate. Dog', 'Gate. Dog\nKey', 'Gate. Dog\nKey'],
  ['others added to what is corrected here', ['', 'Gate 1234'], 'Gate 1243', 'Gate 1234\nKey', 'Gate 1243\nKey'],
  ['others added to what is taken back here', ['Dog', 'Dog, Rex'], 'Dog', 'Dog, Rex. Key', 'Dog. Key'],
  ['others emptied them', ['Dog'], 'Dog, Rex', '', 'Dog, Rex'],
])('when %s', (_, known, typed, stored, joined) => {
  expect(joinNotes(known, typed, stored)).toBe(joined)
  // The same save again, after its answer was lost: the result now stands as stored and must not
  // grow.
  expect(joinNotes(known, typed, joined)).toBe(joined)
})
