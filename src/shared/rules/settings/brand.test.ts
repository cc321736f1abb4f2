/*
 * Checks the accent colours derived from a brand colour against the contrast of 4.5, for light,
 * dark, mid-grey and unparsable input, and the bounds of what counts as violet.
 */
import { expect, it } from 'vitest'
import { brandTokens, contrastOf, inkOn, isViolet } from './brand.ts'

it.each(['#FFAA00', '#104872', '#ffffff', '#000000', '#ff0000', '#7f7f7f', '#7a7a7a', '#ffff00', 'no colour'])(
  'keeps text readable with the brand colour %s',
  (colour) => {
    const dark = brandTokens(colour, 'dark')
    const light = brandTokens(colour, 'light')
    // The two surfaces are the BACKDROP values of brand.ts in hex and must change together with
    // them.
    expect(contrastOf(dark.text, '#132a47')).toBeGreaterThanOrEqual(4.5)
    expect(contrastOf(light.text, '#eef0f3')).toBeGreaterThanOrEqual(4.5)
    for (const shade of [dark.hi, dark.base, dark.lo]) expect(contrastOf(dark.ink, shade)).toBeGreaterThanOrEqual(4.5)
    expect(contrastOf(inkOn(colour), dark.base)).toBeGreaterThanOrEqual(4.5)
  },
)

it('knows brands that look like the colour of jobs in progress', () => {
  const violet = ['#7b3bc4', '#a855f7', '#6d28d9', '#c08bf7', '#8b5cf6']
  // The pink #ec4899 is the near miss: its red, 236, exceeds 1.1 times its blue, 153.
  const others = ['#FFAA00', '#104872', '#0ea5e9', '#1f63b8', '#e11d48', '#ffffff', '#111111', '#ec4899', '#2fb36f']
  expect(violet.filter(isViolet)).toEqual(violet)
  expect(others.filter(isViolet)).toEqual([])
})
