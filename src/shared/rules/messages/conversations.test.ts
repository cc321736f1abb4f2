/*
 * Pins down how conversations are keyed, labelled, dated and drawn. The functions are pure, so
 * each case stands alone and needs no set-up.
 */
import { expect, it } from 'vitest'
import {
  isNumberKey,
  linksIn,
  membersOf,
  messageTime,
  nameColour,
  nameLetters,
  senderLabel,
  teamKey,
} from './conversations.ts'

it('names a chat the same whoever begins it', () => {
  expect(teamKey('b', 'a')).toBe(teamKey('a', 'b'))
  expect(membersOf(teamKey('b', 'a'))).toEqual(['a', 'b'])
})

// `constructor` finds nothing because the labels are looked up in Maps, not on plain objects.
it.each([
  ['campaign', 'Ann', 'Automatic · Campaign'],
  ['reminder_24h', 'Ann', 'Automatic · 24-hour reminder'],
  ['on_my_way', 'Ann', 'Ann · On my way'],
  ['manual_reply', 'Ann', 'Ann'],
  ['constructor', 'Ann', 'Ann'],
  [null, 'Ann', 'Ann'],
])('a text sent as %s by %s is labelled "%s"', (action, name, label) => expect(senderLabel(action, name)).toBe(label))

// Eight hex digits and a hyphen mark a customer's id, so a short number such as 22000 still counts
// as a number.
it.each([
  ['+17325550199', true],
  ['22000', true],
  [teamKey('b', 'a'), false],
  ['00000000-0000-4000-8000-000000000001', false],
])('%s is the key of a number: %s', (key, isNumber) => expect(isNumberKey(key)).toBe(isNumber))

it('tells the day of what is older than today', () => {
  const now = new Date(2025, 2, 8, 0, 30)
  expect(messageTime(new Date(2025, 2, 8, 0, 5).toISOString(), now)).toBe('12:05 AM')
  // Only some 15 hours earlier, but the calendar day decides, not the time elapsed.
  expect(messageTime(new Date(2025, 2, 7, 9, 5).toISOString(), now)).toBe('3/7/25, 9:05 AM')
})

it('finds links up to the next blank', () => {
  expect(linksIn('Pay: https://a.example/pay?t=1\nThanks')).toEqual([
    { text: 'Pay: ', isLink: false },
    { text: 'https://a.example/pay?t=1', isLink: true },
    { text: '\nThanks', isLink: false },
  ])
})

it.each([
  ['ann mary lou', 'AM'],
  ['Élodie Martin', 'ÉM'],
  ['(732) 555-0199', '#'],
])('stands for %s by %s', (name, letters) => expect(nameLetters(name)).toBe(letters))

// The running sum is kept unsigned: a negative one would give a negative index, and no colour.
it('keeps the colour of a long name within the eight', () => {
  expect(nameColour('Maximiliana Featherstonehaugh-Cholmondeley')).toMatch(/^#[\da-f]{6}$/)
  expect(nameColour('Ann')).toBe(nameColour('Ann'))
})
