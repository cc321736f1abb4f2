/*
 * Draws a complete gift card as an SVG string from a theme, two colours and the words to print.
 * `svg` first settles every option, falling back to the plain design and the standard colours,
 * then layers ground, motif, accent bar and text. `texts` decides which lines appear and where,
 * and `text` turns each into an element. Motifs are clipped to the card's rounded outline, so they
 * may reach past its edges.
 */
import { bandInk, PRIMARY, SECONDARY } from '../rules/invoices/document-colours.ts'
import { formatCode } from '../rules/money/gift.ts'
import { blend } from '../rules/settings/brand.ts'
import { type Markup, markup } from '../rules/values/markup.ts'
import { cut } from '../rules/values/text.ts'
import { usd } from '../rules/values/usd.ts'
import { DESIGNS, type Design } from './giftcard-designs.ts'

/** The picture of a gift card, drawn from plain shapes and system fonts, so that it looks alike wherever it is placed. */

const WIDTH = 600
const HEIGHT = 375
const SANS = 'Helvetica Neue, Helvetica, Arial, sans-serif'
const MONO = 'Menlo, Consolas, monospace'

type Theme = keyof typeof DESIGNS
/**
 * Checks own keys only, so that an inherited name such as "toString" doesn't count as a theme.
 */
const isTheme = (key: unknown): key is Theme => typeof key === 'string' && Object.hasOwn(DESIGNS, key)

/** What each design says. */
export const titles = Object.fromEntries(
  Object.entries(DESIGNS).map(([key, { greeting }]) => [key, greeting]),
) as Record<Theme, string>

export interface GiftCardPicture {
  /** A key of `titles`. */
  theme?: string | null
  businessName?: string | null
  /** The business's colours. */
  primary?: unknown
  secondary?: unknown
  amount?: number | string | null
  name?: string | null
  /** Printed only when given. */
  code?: string | null
  width?: number
}

/** The card as SVG markup; the same options always give the same text. */
export function svg(options: GiftCardPicture): string {
  // Changes only the outer size, while the drawing stays in its 600 by 375 space: a width of 300
  // gives a height of 187.5, rounded to 188.
  const { businessName, width = WIDTH } = options
  const key = isTheme(options.theme) ? options.theme : 'none'
  const design: Design = DESIGNS[key]
  const primary = colourOr(options.primary, PRIMARY)
  const secondary = colourOr(options.secondary, SECONDARY)
  const ink = bandInk(primary)
  // A light card gets dark letters, which a deep shadow would swallow.
  const shadow = ink === '#ffffff' ? 0.45 : 0.15
  // Left without its end on purpose: the markup below closes it once as the clip shape and once
  // with a fill as the ground, so both have the same corners.
  const corners = markup`<rect width="${WIDTH}" height="${HEIGHT}" rx="26"`
  return String(
    markup`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${WIDTH} ${HEIGHT}" width="${width}"
      height="${Math.round((width * HEIGHT) / WIDTH)}" data-theme="${key}" role="img"
      aria-label="${design.greeting} gift card from ${businessName}">
      <defs>
        <linearGradient id="gc-ground-${key}" x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stop-color="${blend(primary, '#ffffff', 0.08)}"/>
          <stop offset="1" stop-color="${blend(primary, '#000000', shadow)}"/>
        </linearGradient>
        <clipPath id="gc-card-${key}">${corners}/></clipPath>
      </defs>
      ${corners} fill="url(#gc-ground-${key})"/>
      <g clip-path="url(#gc-card-${key})">${design.motif(secondary)}</g>
      <rect x="36" y="74" width="42" height="3" fill="${secondary}"/>
      <g fill="${ink}">${texts(options, design.greeting)}</g>
    </svg>`,
  )
}

/**
 * Accepts six hex digits only; a short form such as "#abc" gets the standard colour as well.
 */
const colourOr = (value: unknown, standard: string) =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : standard

function texts({ businessName, amount, name, code }: GiftCardPicture, greeting: string): (Markup | false)[] {
  const said = name?.trim() === greeting ? '' : cut(name ?? '', 40)
  const value = amountText(amount)
  // Ordered from top to bottom. Greetings of more than 16 characters get the smaller size: "Happy
  // Thanksgiving" has 18 and is set at 30, "Happy Halloween" has 15 and is set at 38. The line
  // anchored at x 564 keeps the same margin of 36 on the right as the others on the left.
  return [
    text(58, 18, cut((businessName ?? '').toUpperCase(), 32), { 'letter-spacing': 1.5 }),
    text(180, greeting.length > 16 ? 30 : 38, greeting),
    said !== '' && text(214, 17, said, { 'font-weight': 400, opacity: 0.82 }),
    value !== '' && text(300, 50, value),
    text(345, 13, 'EGIFT CARD', { x: 564, 'text-anchor': 'end', 'letter-spacing': 2, opacity: 0.8 }),
    Boolean(code) &&
      text(345, 15, formatCode(code), {
        'font-family': MONO,
        'font-weight': 400,
        'letter-spacing': 2,
        opacity: 0.75,
      }),
  ]
}

function text(y: number, size: number, content: string, more: Record<string, string | number> = {}): Markup {
  // `more` is spread last, so that a line can replace any default, such as its x or weight.
  const look = { x: 36, y, 'font-size': size, 'font-family': SANS, 'font-weight': 700, ...more }
  return markup`<text${Object.entries(look).map(([name, value]) => markup` ${name}="${value}"`)}>${content}</text>`
}

function amountText(amount: GiftCardPicture['amount']): string {
  // Number() turns null and an empty string into 0, so without these tests a missing amount would
  // be printed as $0.
  if (amount === null || amount === undefined || amount === '' || Number.isNaN(Number(amount))) return ''
  return usd(amount).replace(/\.00$/, '')
}
