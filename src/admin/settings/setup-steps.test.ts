/*
 * Checks which setup steps count as done for a business's settings and catalog.
 */
import { expect, it } from 'vitest'
import { setupSteps } from './setup-steps.ts'

/**
 * The colours must equal FIRST_COLOURS to the letter, or branding would count as done in the cases
 * that expect it open.
 */
const fresh = {
  logo_url: null,
  primary_color: '#104872',
  secondary_color: '#FF8C00',
  accent_color: '#FFAA00',
  background_color: null,
  booking_settings_confirmed: false,
  square_enabled: false,
}

it.each([
  ['nothing', {}, false, []],
  ['a logo over the first colours', { logo_url: 'https://example.com/logo.png' }, false, ['branding']],
  ['one colour, if only written differently', { secondary_color: '#ff8c00' }, false, ['branding']],
  ['a catalog', {}, true, ['services']],
  [
    'the booking rules and cards',
    { booking_settings_confirmed: true, square_enabled: true },
    false,
    ['booking', 'payments'],
  ],
])('counts what is set up: %s', (_what, settings, hasCatalog, done) => {
  // Only the keys of finished steps are compared, in the order setupSteps lists them.
  const steps = setupSteps({ ...fresh, ...settings }, hasCatalog)
  expect(steps.filter(({ isDone }) => isDone).map(({ key }) => key)).toEqual(done)
})
