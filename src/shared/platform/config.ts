import { setPublicOrigin } from '../rules/messages/public-origin.ts'
import { expectedDepositAmount } from '../rules/money/deposit.ts'
import { type BrandTokens, brandTokens, inkOn, isViolet, type ThemeMode } from '../rules/settings/brand.ts'
import { readSettingsFrom } from '../rules/time/tz.ts'
import { usd } from '../rules/values/usd.ts'
import { readFormerNamesFrom, rowOfType } from '../rules/vehicles/priced-type.ts'
import { backEndFetch } from './back-end-fetch.ts'
import { DEMO_ADDONS, DEMO_ID, DEMO_SERVICES, demoSettings } from './demo-tenant.ts'
import { BACKEND_URL, PUBLIC_KEY, PUBLIC_ORIGIN } from './settings.ts'

/**
 * The open business's public configuration. Every feature reads it from the page's first moment on and always at the
 * moment of use, because the console changes it in place after its own loads and saves.
 *
 * Pages outside this code base load this file alone, so it imports nothing heavy.
 */

/** A row of `business_settings_public`; the built-in demo settings carry only some of its columns. */
export type PublicSettings = Record<string, unknown> & {
  business_id?: string
  status?: string | null
  name?: string | null
  logo_url?: string | null
  primary_color?: string | null
  secondary_color?: string | null
  accent_color?: string | null
  background_color?: string | null
  deposit_percentage?: number | null
  locale_prefs?: unknown
  vehicle_types?: unknown
  former_vehicle_types?: unknown
}

export interface ConfigService {
  category?: string | null
  package?: string | null
  vehicle_type?: string | null
  price?: number | null
  duration_minutes?: number | null
  [column: string]: unknown
}

export interface ConfigAddon {
  id?: string
  name: string
  price?: number | null
  category?: string | null
  is_active?: boolean
  [column: string]: unknown
}

const WAX_TIERS: Record<string, string> = { small: 'Small', mid: 'Mid', large: 'Large' }

export const APP_CONFIG = {
  businessId: businessInAddress(location.search),
  settings: null as PublicSettings | null,
  services: [] as ConfigService[],
  addons: [] as ConfigAddon[],
  loaded: false,

  applyBranding,

  getServicePrice(category: string, packageKey: string, vehicleType: string): number | null {
    const rows = APP_CONFIG.services.filter((row) => row.category === category && row.package === packageKey)
    const row = rowOfType(rows, vehicleType)
    return row ? Number(row.price) : null
  },

  getDeposit(total: number): number {
    return expectedDepositAmount({ total }, APP_CONFIG.settings)
  },

  getAddonsByCategory(category: string): ConfigAddon[] {
    return APP_CONFIG.addons.filter((addon) => addon.category === category && addon.is_active !== false)
  },

  getWaxPrice(tier: string): number | null {
    const name = `Machine Applied Wax - ${Object.hasOwn(WAX_TIERS, tier) ? WAX_TIERS[tier] : tier}`
    const row = APP_CONFIG.addons.find((addon) => addon.category === 'machine_wax_tier' && addon.name === name)
    return row ? Number(row.price) : null
  },

  formatCurrency(amount: number): string {
    return usd(amount)
  },

  formatDate(date: Date | string | number): string {
    return new Date(date).toLocaleDateString('en-US', {
      weekday: 'long',
      year: 'numeric',
      month: 'long',
      day: 'numeric',
    })
  },
}

declare global {
  interface Window {
    APP_CONFIG: typeof APP_CONFIG
  }
  interface DocumentEventMap {
    appConfigLoaded: CustomEvent<typeof APP_CONFIG>
  }
}

let missed = false
/** Whether the business may have settings of its own that could not be read. */
export const settingsMissed = () => missed

window.APP_CONFIG = APP_CONFIG
readSettingsFrom(() => APP_CONFIG.settings)
readFormerNamesFrom(() => APP_CONFIG.settings?.former_vehicle_types)
setPublicOrigin(PUBLIC_ORIGIN)
void load()

/** What was stored of them since, here or on another device: the page takes its colours, too. */
export function takeSettings(columns: object): void {
  const settings = ownSettings()
  if (settings) applyBranding(Object.assign(settings, columns))
}

/** The open business's own settings: the demo's, which stand in when they cannot be read, are not this business. */
export function ownSettings(): PublicSettings | null {
  const { settings, businessId } = APP_CONFIG
  return settings?.business_id === businessId ? settings : null
}

/** Runs the work as soon as the configuration is in place, also when that has already happened. */
export function whenConfigured(work: () => void): void {
  if (APP_CONFIG.loaded) work()
  else document.addEventListener('appConfigLoaded', work, { once: true })
}

function businessInAddress(search: string): string {
  return (new URLSearchParams(search).get('b') || DEMO_ID).toLowerCase()
}

async function load(): Promise<void> {
  const business = encodeURIComponent(APP_CONFIG.businessId)
  const list = (table: string) => readList(`${table}?business_id=eq.${business}&is_active=eq.true&select=*`)
  const [settings, services, addons] = await Promise.all([
    readSettings(`business_settings_public?business_id=eq.${business}&select=*&is_active=eq.true`),
    list('business_services'),
    list('business_addons'),
  ])
  if (settings) finish(settings, services as ConfigService[], addons as ConfigAddon[])
  else finish(demoSettings(PUBLIC_ORIGIN), [...DEMO_SERVICES], [...DEMO_ADDONS])
}

/** Null when there are none: then the whole demo business stands in. */
async function readSettings(path: string): Promise<PublicSettings | null> {
  try {
    const found = await read(path)
    if (Array.isArray(found) && found.length > 0) return found[0]
    tellFallback(`no business_settings row for "${APP_CONFIG.businessId}"`)
  } catch (error) {
    missed = true
    tellFallback(reasonOf(error))
  }
  return null
}

/** A missing list says nothing about the business, and the demo's prices are not its own. */
async function readList(path: string): Promise<unknown[]> {
  try {
    return ((await read(path)) ?? []) as unknown[]
  } catch (error) {
    console.warn(`APP_CONFIG: going on without a list — ${reasonOf(error)}`)
    return []
  }
}

const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

function tellFallback(reason: string): void {
  console.warn(`APP_CONFIG: falling back to hardcoded demo-tenant defaults — ${reason}`)
}

async function read(path: string): Promise<unknown> {
  const headers: Record<string, string> = { apikey: PUBLIC_KEY, Authorization: `Bearer ${PUBLIC_KEY}` }
  if (/^\/(admin|technician)\//.test(location.pathname)) headers['x-tovrena-business'] = APP_CONFIG.businessId
  const answer = await backEndFetch(`${BACKEND_URL}/rest/v1/${path}`, { headers })
  if (!answer.ok) throw new Error(`Supabase REST error ${answer.status} for ${path}`)
  return answer.json()
}

function finish(settings: PublicSettings, services: ConfigService[], addons: ConfigAddon[]): void {
  Object.assign(APP_CONFIG, { settings, services, addons, loaded: true })
  try {
    applyBranding(settings)
  } catch (error) {
    console.error('APP_CONFIG: branding apply failed', error)
  }
  document.dispatchEvent(new CustomEvent('appConfigLoaded', { detail: APP_CONFIG }))
}

/** Colours the page from any settings-shaped object. */
function applyBranding(settings: PublicSettings): void {
  const root = document.documentElement
  const set = (name: string, value: unknown) => root.style.setProperty(name, value ? String(value) : '')

  set('--brand-primary', settings.primary_color)
  set('--brand-secondary', settings.secondary_color)
  set('--brand-accent', settings.accent_color)
  set('--brand-bg', settings.background_color)

  if (root.dataset.themeSystem === 'v2') {
    // The theme owns the backgrounds here; the brand drives only the accent and the seal.
    const shades = (mode: ThemeMode): BrandTokens => brandTokens(settings.accent_color, mode)
    const dark = shades('dark')
    set('--acc', dark.base)
    set('--acc-hi', dark.hi)
    set('--acc-lo', dark.lo)
    set('--acc-ink', dark.ink)
    set('--acc-glow', dark.glow)
    set('--acc-text-dark', dark.text)
    set('--acc-text-light', shades('light').text)
    root.toggleAttribute('data-violet-brand', isViolet(settings.accent_color))
    if (settings.primary_color) {
      set('--brand-seal', settings.primary_color)
      set('--brand-seal-ink', inkOn(settings.primary_color))
    }
  } else {
    set('--blue', settings.primary_color)
    set('--orange', settings.secondary_color)
    set('--gold', settings.accent_color)
    set('--dark', settings.background_color)
  }

  const title = document.querySelector('title[data-tenant-title]')
  if (settings.name && title) document.title = `${title.textContent} | ${settings.name}`
}
