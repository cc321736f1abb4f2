/*
 * Holds a greeting and a drawing function for each gift card theme, with the builders for the
 * larger figures. A motif gets the secondary colour and answers markup, or nested lists of it, in
 * the card's space of 600 by 375 units. What comes later in a list is painted over what came
 * before, so the order of the entries matters. Simple pieces come straight from the shapes module,
 * while balloons, firs, pumpkins, bats and baubles are put together here.
 */
import { type Markup, markup } from '../rules/values/markup.ts'
import { burst, dot, heart, leaf, line, shape, snowflake, star } from './giftcard-shapes.ts'

/** The designs of gift cards: what each says, and its picture. */

const WHITE = '#ffffff'
const YELLOW = '#ffd166'
const RED = '#ef476f'
const GREEN = '#06d6a0'

export interface Design {
  greeting: string
  /** Drawn in the right half: the text lives on the left. */
  motif: (secondary: string) => (Markup | Markup[])[]
}

/**
 * `satisfies` checks each entry against `Design` but keeps the literal keys, from which the card
 * renderer derives its theme type.
 */
export const DESIGNS = {
  birthday: {
    greeting: 'Happy Birthday',
    // Confetti goes first so that the balloons cover it.
    motif: (secondary) => [
      confetti(secondary),
      balloon(420, 150, RED),
      balloon(482, 112, YELLOW),
      balloon(540, 158, GREEN),
    ],
  },
  christmas: {
    greeting: 'Merry Christmas',
    motif: () => [
      fir(450, 90, 1, '#2f9e5b'),
      fir(535, 150, 0.75, '#1f7a45'),
      [
        [392, 70, 13],
        [520, 62, 11],
        [570, 110, 14],
        [384, 205, 10],
        [398, 262, 9],
      ].map(([x, y, r]) => snowflake(x!, y!, r!)),
    ],
  },
  congratulations: {
    greeting: 'Congratulations',
    motif: (secondary) => [
      burst(480, 165, 95, 18, YELLOW),
      star(480, 165, 52, WHITE),
      star(400, 285, 17, YELLOW),
      star(560, 275, 21, secondary),
      star(556, 56, 14, WHITE),
    ],
  },
  halloween: {
    greeting: 'Happy Halloween',
    // The two darker dots must follow the pale disc, or it would hide them.
    motif: () => [
      dot(505, 100, 58, '#f6edc9'),
      dot(487, 84, 10, '#e2d6a5'),
      dot(527, 118, 14, '#e2d6a5'),
      pumpkin(440, 265, 1),
      pumpkin(540, 285, 0.7),
      bat(425, 75, 1),
      bat(562, 190, 0.7),
    ],
  },
  holidays: {
    greeting: 'Happy Holidays',
    motif: (secondary) => [
      bauble(395, 95, 21, RED),
      bauble(438, 185, 25, YELLOW),
      bauble(484, 110, 22, WHITE),
      bauble(528, 205, 26, secondary),
      bauble(568, 120, 19, GREEN),
      snowflake(412, 282, 17),
      snowflake(486, 296, 13),
      snowflake(562, 290, 15),
    ],
  },
  newyear: {
    greeting: 'Happy New Year',
    motif: (secondary) => [
      burst(505, 110, 66, 16, YELLOW),
      burst(415, 235, 44, 14, WHITE),
      burst(545, 250, 38, 12, secondary),
      dot(400, 80, 4, YELLOW),
      dot(470, 205, 3.5, YELLOW),
      dot(478, 300, 4, YELLOW),
    ],
  },
  none: {
    greeting: 'Gift Card',
    // Each stripe runs the full height and 150 units to the left, the first from x 450 at the top
    // to 300 at the bottom. The last two start beyond the right edge at 600 and are clipped by the
    // card. `line` takes no opacity, hence the group round it.
    motif: (secondary) => [
      Array.from(
        { length: 6 },
        (_, i) => markup`<g opacity="0.1">${line(`M${450 + i * 44},0l-150,375`, WHITE, 14)}</g>`,
      ),
      dot(480, 170, 62, WHITE, 0.12),
      markup`<circle cx="480" cy="170" r="82" fill="none" stroke="${secondary}" stroke-width="10"/>`,
    ],
  },
  thankyou: {
    greeting: 'Thank You',
    motif: (secondary) => [
      heart(WHITE, { x: 480, y: 165, scale: 10, opacity: 0.16 }),
      heart(secondary, { x: 480, y: 165, scale: 6.4 }),
      line('M318,300c30,-26 58,-26 88,0s58,26 88,0s58,-26 88,0', YELLOW, 8),
      star(400, 70, 15, YELLOW),
      star(563, 82, 19, WHITE),
    ],
  },
  thanksgiving: {
    greeting: 'Happy Thanksgiving',
    motif: () => [
      leaf('#e76f2e', { x: 440, y: 90, scale: 3.4, turn: -28 }),
      leaf('#c8402b', { x: 525, y: 110, scale: 4, turn: 24 }),
      leaf('#e9b44c', { x: 478, y: 215, scale: 4.2, turn: -8 }),
      leaf('#d9822b', { x: 562, y: 235, scale: 3, turn: 42 }),
      leaf('#b8432f', { x: 405, y: 270, scale: 3, turn: -46 }),
      dot(500, 305, 5, '#7a3e12'),
      dot(520, 296, 4, '#7a3e12'),
    ],
  },
  valentines: {
    greeting: "Happy Valentine's Day",
    motif: () => [
      heart('#ef476f', { x: 500, y: 235, scale: 6.4, turn: -8 }),
      heart('#ff9eb5', { x: 430, y: 95, scale: 3.4, turn: -18 }),
      heart(WHITE, { x: 520, y: 85, scale: 2.6, turn: 14 }),
      heart('#d62246', { x: 568, y: 135, scale: 2, turn: 22 }),
      heart('#ff9eb5', { x: 410, y: 285, scale: 2.2, turn: 12 }),
    ],
  },
} satisfies Record<string, Design>

/** The same scatter every time. */
function confetti(secondary: string): Markup[] {
  // Five colours against two alternating forms: as 5 is odd, each colour turns up both as a dot
  // and as a rectangle.
  const colours = [YELLOW, RED, GREEN, WHITE, secondary]
  // A fixed seed with a linear congruential step replaces Math.random. From 7 the first value is
  // (65107 + 49297) % 233280 = 114404, about 0.49, which puts the first piece at x 447.
  let value = 7
  const draw = () => {
    value = (value * 9301 + 49297) % 233280
    return value / 233280
  }
  return Array.from({ length: 26 }, (_, i) => {
    // Each piece uses three draws, in the order x, y, turn. Dots ignore the turn, but leaving out
    // that draw would move all later pieces.
    const [x, y, turn] = [Math.round(312 + draw() * 276), Math.round(14 + draw() * 316), Math.round(draw() * 180)]
    const colour = colours[i % colours.length]!
    return i % 2
      ? dot(x, y, 4, colour, 0.85)
      : markup`<rect x="${x}" y="${y}" width="11" height="6" fill="${colour}" opacity="0.85" transform="rotate(${turn} ${x} ${y})"/>`
  })
}

/**
 * The string is drawn first, from y + 44, so that the knot, which reaches down to y + 47, covers
 * its upper end.
 */
const balloon = (x: number, y: number, fill: string) =>
  markup`${line(`M${x},${y + 44}c-12,34 12,56 0,92`, WHITE, 1.5)}<ellipse cx="${x}" cy="${y}" rx="32" ry="40" fill="${fill}"/>${shape(
    `M${x},${y + 37}l-6,10h12z`,
    fill,
  )}<ellipse cx="${x - 11}" cy="${y - 14}" rx="6" ry="10" fill="#ffffff" opacity="0.35"/>`

/**
 * The point given is the tip, where the star sits. The tiers start at 0, 46 and 92 and are 74
 * high, so they overlap by 28, with half widths of 34, 46 and 58. The lowest ends at 166, just
 * over the trunk's top at 165.
 */
const fir = (x: number, y: number, scale: number, green: string) =>
  markup`<g transform="translate(${x} ${y}) scale(${scale})">${shape('M-8,165h16v24h-16z', '#7a4a24')}${[0, 46, 92].map(
    (top, tier) => shape(`M0,${top}l${34 + tier * 12},${74}h${-2 * (34 + tier * 12)}z`, green),
  )}${star(0, 0, 15, YELLOW)}</g>`

/**
 * The middle ellipse comes last of the three, so that the lighter front lies over both sides; the
 * face goes on top.
 */
const pumpkin = (x: number, y: number, scale: number) =>
  markup`<g transform="translate(${x} ${y}) scale(${scale})">${shape('M-5,-52h10v18h-10z', '#4f7a3a')}${[
    -26, 26, 0,
  ].map(
    (off) => markup`<ellipse cx="${off}" cy="0" rx="30" ry="38" fill="${off ? '#e8701a' : '#f58a2c'}"/>`,
  )}${shape('M-26,-12l10,-14l10,14zM6,-12l10,-14l10,14zM-28,8q28,24 56,0q-6,22 -28,22t-28,-22z', '#3a1d08')}</g>`

const bat = (x: number, y: number, scale: number) =>
  markup`<g transform="translate(${x} ${y}) scale(${scale})">${shape(
    'M0,-6l5,-7l3,8q18,-16 34,-6q-12,2 -14,14q-9,-6 -14,4q-8,-4 -14,8q-6,-12 -14,-8q-5,-10 -14,-4q-2,-12 -14,-14q16,-10 34,6l3,-8z',
    '#1a1423',
  )}</g>`

/**
 * The thread hangs from the card's top edge at y 0, however low the ball is.
 */
const bauble = (x: number, y: number, r: number, fill: string) =>
  markup`${line(`M${x},0V${y - r}`, '#ffffff', 1.5)}${dot(x, y, r, fill)}${dot(x - r / 3, y - r / 3, r / 5, WHITE, 0.6)}`
