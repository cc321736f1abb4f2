/** Accent shades from a business's brand colour, readable in both themes whatever colour was picked. */

export type ThemeMode = 'dark' | 'light'

/** The colours that a new business begins with. */
export const FIRST_COLOURS = {
  primary_color: '#104872',
  secondary_color: '#FF8C00',
  accent_color: '#FFAA00',
  background_color: '#0a1628',
} as const

export interface BrandTokens {
  base: string
  hi: string
  lo: string
  /** Text on the accent. */
  ink: string
  glow: string
  /** The accent used as text. */
  text: string
}

type Rgb = [number, number, number]

const DEFAULT_ACCENT: Rgb = [255, 170, 0]
const WHITE: Rgb = [255, 255, 255]
const BLACK: Rgb = [0, 0, 0]
const INK: Rgb = [11, 22, 38]
/** The least friendly surface that accent text stands on in each theme. */
const BACKDROP: Record<ThemeMode, Rgb> = { dark: [19, 42, 71], light: [238, 240, 243] }
const READABLE = 4.5
/** How much of its own colour chosen and highlighted accent text stands on (`--acc-soft`). */
const SOFT = 0.12

export const isColour = (text: string) => /^#[0-9a-f]{6}$/i.test(text)

function parse(colour: unknown): Rgb {
  const hex = /^#?([0-9a-f]{6})$/i.exec(String(colour ?? '').trim())?.[1]
  if (!hex) return DEFAULT_ACCENT
  return [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as Rgb
}

const toHex = (rgb: Rgb) => `#${rgb.map((part) => Math.round(part).toString(16).padStart(2, '0')).join('')}`

const mix = (from: Rgb, to: Rgb, share: number): Rgb =>
  from.map((part, i) => part + ((to[i] ?? 0) - part) * share) as Rgb

function luminance(rgb: Rgb): number {
  const [r, g, b] = rgb.map((part) => {
    const s = part / 255
    return s <= 0.04045 ? s / 12.92 : ((s + 0.055) / 1.055) ** 2.4
  }) as Rgb
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

function contrast(a: Rgb, b: Rgb): number {
  const [dark, light] = [luminance(a), luminance(b)].sort((x, y) => x - y) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

/** Contrast of two `#rrggbb` colours, from 1 to 21. */
export const contrastOf = (a: string, b: string) => contrast(parse(a), parse(b))

/** A `#rrggbb` colour moved towards another by a share of the way. */
export const blend = (colour: string, to: string, share: number) => toHex(mix(parse(colour), parse(to), share))

/** Text on a brand colour. Between the theme's ink and white lie mid-tones on which only black is dark enough. */
export const inkOn = (colour: unknown) => toHex(inkFor(parse(colour)))

function inkFor(colour: Rgb): Rgb {
  return [INK, WHITE].find((ink) => contrast(colour, ink) >= READABLE) ?? BLACK
}

/** Violet is the colour of jobs in progress; beside a brand of the same colour they take another one. */
export function isViolet(colour: unknown): boolean {
  const [r, g, b] = parse(colour)
  return b > 90 && b - g > 60 && r - g > 20 && r < b * 1.1
}

export function brandTokens(colour: unknown, mode: ThemeMode): BrandTokens {
  const base = parse(colour)
  const ink = inkFor(base)
  const shade = (to: Rgb, share: number) => {
    const shaded = mix(base, to, share)
    return toHex(contrast(shaded, ink) >= READABLE ? shaded : base)
  }
  return {
    base: toHex(base),
    hi: shade(WHITE, 0.12),
    lo: shade(BLACK, 0.08),
    ink: toHex(ink),
    glow: `rgb(${base.map(Math.round).join(' ')} / 0.28)`,
    text: toHex(textShade(base, mode)),
  }
}

function textShade(base: Rgb, mode: ThemeMode): Rgb {
  const backdrop = BACKDROP[mode]
  let text = base
  for (let share = 0; contrast(text, mix(backdrop, text, SOFT)) < READABLE && share < 1; share += 0.02) {
    text = mix(base, mode === 'dark' ? WHITE : BLACK, share)
  }
  return text
}
