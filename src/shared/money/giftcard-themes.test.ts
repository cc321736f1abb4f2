/*
 * Renders gift cards and checks the words, letter colours and fallbacks in the resulting SVG text.
 * The helper collects the contents of the text elements in drawing order, still escaped.
 */
import { expect, it } from 'vitest'
import { THEMES } from '../rules/money/gift.ts'
import { svg, titles } from './giftcard-themes.ts'

const textsIn = (card: string) => [...card.matchAll(/<text[^>]*>([^<]*)<\/text>/g)].map(([, text]) => text)
const shop = { businessName: `Ann & "Bob"'s <Detailing>` }

it('draws every design on offer', () => {
  expect(Object.keys(titles).sort()).toEqual(THEMES.map(({ key }) => key).sort())
  expect(svg({ theme: 'birthday', amount: 100 })).toContain('Happy Birthday')
})

// The shop's name leads every row. A name equal to the greeting appears once, and an unknown theme
// gets the plain design.
it.each([
  ['whole and broken dollars', { amount: 100 }, ['Gift Card', '$100', 'EGIFT CARD']],
  ['', { amount: '100.5' }, ['Gift Card', '$100.50', 'EGIFT CARD']],
  ['no amount', { amount: 'x' }, ['Gift Card', 'EGIFT CARD']],
  ['a name once', { name: 'Gift Card', theme: 'unknown' }, ['Gift Card', 'EGIFT CARD']],
  [
    'a name of its own, and its code',
    { name: '<b>', code: 'ABCDEFGHJKLM' },
    ['Gift Card', '&lt;b&gt;', 'EGIFT CARD', 'ABCD-EFGH-JKLM'],
  ],
])('says %s', (_, options, texts) => {
  expect(textsIn(svg({ ...shop, ...options }))).toEqual(['ANN &amp; &quot;BOB&quot;&#39;S &lt;DETAILING&gt;', ...texts])
})

it('never cuts through a letter, a picture or a flag', () => {
  // Index 0 is the business name, cut at 32, and index 2 the card's name, cut at 40. The emoji
  // takes two UTF-16 units, so after 39 letters it would end at 41 and is dropped whole.
  const end = (name: string) => textsIn(svg({ name, businessName: name }))
  expect(end(`${'x'.repeat(39)}🎉`)[2]).toBe('x'.repeat(39))
  expect(end(`${'x'.repeat(30)}🇺🇸!`)[0]).toBe('X'.repeat(30))
})

it('writes on light cards in dark letters', () => {
  const inkOn = (primary: string) => /<g fill="([^"]+)">\s*<text/.exec(svg({ primary }))?.[1]
  expect(['#ffffff', '#fff8dc', '#98ffcc', '#ffd166'].map(inkOn)).toEqual(Array(4).fill('#1b2430'))
  expect(inkOn('#104872')).toBe('#ffffff')
})

it('takes only colours from the settings', () => {
  const standard = svg({})
  for (const colour of ['#abc', 'red', '"/><script>', null]) {
    expect(svg({ primary: colour, secondary: colour })).toBe(standard)
  }
  // Shows that a valid colour does change the picture, without which the loop above would prove
  // little.
  expect(svg({ primary: '#000000' })).not.toBe(standard)
})
