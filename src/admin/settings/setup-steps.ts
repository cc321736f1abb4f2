/*
 * Works out which setup steps a business has finished, purely from its public settings and whether
 * it has a catalog.
 */
import type { PublicSettings } from '../../shared/platform/config.ts'
import { FIRST_COLOURS } from '../../shared/rules/settings/brand.ts'

export interface SetupStep {
  /** The part of Preferences where it is done. */
  key: 'branding' | 'services' | 'booking' | 'payments'
  label: string
  isDone: boolean
}

/** What a new business does before customers can book and pay. */
export function setupSteps(settings: PublicSettings, hasCatalog: boolean): SetupStep[] {
  // An empty or missing colour falls back to the first one and so doesn't count as chosen. The
  // comparison is exact: '#ff8c00' against '#FF8C00' is already an own colour.
  const hasOwnColour = Object.entries(FIRST_COLOURS).some(([column, first]) => (settings[column] || first) !== first)
  return [
    { key: 'branding', label: 'Branding — colors & logo', isDone: Boolean(settings.logo_url) || hasOwnColour },
    { key: 'services', label: 'Services & pricing — review your catalog', isDone: hasCatalog },
    {
      key: 'booking',
      label: 'Availability — days, hours, deposit %',
      isDone: settings.booking_settings_confirmed === true,
    },
    { key: 'payments', label: 'Payments — connect Square', isDone: settings.square_enabled === true },
  ]
}
