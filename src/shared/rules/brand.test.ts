/*
 * Checks that for ordinary, extreme and unreadable brand colours alike the derived text and ink
 * colours keep a contrast of at least 4.5 to what lies behind them.
 */
import { expect, it } from 'vitest'
import { brandTokens, contrastOf } from './brand.ts'

it.each(['#FFAA00', '#104872', '#ffffff', '#000000', '#ff0000', '#7f7f7f', '#ffff00', 'no colour'])(
  'keeps text readable with the brand colour %s',
  (colour) => {
    const dark = brandTokens(colour, 'dark')
    const light = brandTokens(colour, 'light')
    expect(contrastOf(dark.text, '#132a47')).toBeGreaterThanOrEqual(4.5)
    expect(contrastOf(light.text, '#eef0f3')).toBeGreaterThanOrEqual(4.5)
    expect(contrastOf(dark.ink, dark.base)).toBeGreaterThanOrEqual(4.5)
  },
)
