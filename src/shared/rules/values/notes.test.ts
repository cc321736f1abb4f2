import { expect, it } from 'vitest'
import { joinNotes } from './notes.ts'

it.each<[string, string[], string, string, string]>([
  ['nobody else wrote', ['Dog'], 'Dog, Rex', 'Dog', 'Dog, Rex'],
  ['they were emptied', ['Dog'], '', 'Dog', ''],
  ['an earlier text from here arrived', ['', 'Do'], 'Dog', 'Do', 'Dog'],
  ['others wrote first', [''], 'Door sticks', 'Gate 12', 'Gate 12\nDoor sticks'],
  ['others added to the same text', ['Dog.'], 'Dog. Door sticks', 'Dog. Gate 12', 'Dog. Gate 12\nDoor sticks'],
  ['others rewrote them', ['Dog'], 'Dog, Rex', 'Cat', 'Cat\nDog, Rex'],
  ['others wrote and they were emptied here', ['Dog'], '', 'Dog. Gate 12', 'Dog. Gate 12'],
  ['others emptied them', ['Dog'], 'Dog, Rex', '', 'Dog, Rex'],
])('when %s', (_, known, typed, stored, joined) => {
  expect(joinNotes(known, typed, stored)).toBe(joined)
  expect(joinNotes(known, typed, joined)).toBe(joined)
})
