/*
 * Turns coordinates, sizes and colours into the SVG pieces from which gift card pictures are
 * built. Stars, snowflakes and bursts compute their points round a centre with `at`, while hearts
 * and leaves are fixed outlines that `placed` moves, turns and scales.
 */
import { type Markup, markup } from '../rules/values/markup.ts'

/** What the pictures on gift cards are made of. */

const TURN = 2 * Math.PI
/**
 * Angle 0 points up and grows clockwise, since y runs downwards in SVG: 10 away from 100,100 gives
 * "100.0,90.0" at 0 and "110.0,100.0" after a quarter turn.
 */
const at = (x: number, y: number, angle: number, far: number) =>
  `${(x + Math.sin(angle) * far).toFixed(1)},${(y - Math.cos(angle) * far).toFixed(1)}`

export const dot = (x: number, y: number, r: number, fill: string, opacity = 1) =>
  markup`<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}"${opacity < 1 && markup` opacity="${opacity}"`}/>`

export const shape = (d: string, fill: string) => markup`<path d="${d}" fill="${fill}"/>`

export const line = (d: string, stroke: string, width = 2) =>
  markup`<path d="${d}" fill="none" stroke="${stroke}" stroke-width="${width}" stroke-linecap="round"/>`

export function star(x: number, y: number, r: number, fill: string): Markup {
  // Ten corners alternate between the full radius and 0.42 of it, beginning with a tip at the top.
  const points = Array.from({ length: 10 }, (_, i) => at(x, y, (i * TURN) / 10, i % 2 ? r * 0.42 : r))
  return markup`<polygon points="${points.join(' ')}" fill="${fill}"/>`
}

export function snowflake(x: number, y: number, r: number): Markup {
  const arms = Array.from({ length: 6 }, (_, i) => {
    const angle = (i * TURN) / 6
    // `at` answers text, so the fork is read back into numbers before the branches are measured
    // from it. With r 20 it lies 12 out, and both branches are 5 long.
    const [bx, by] = at(x, y, angle, r * 0.6)
      .split(',')
      .map(Number) as [number, number]
    const branches = [-0.8, 0.8].map((turn) => `M${bx},${by}L${at(bx, by, angle + turn, r / 4)}`)
    return `M${x},${y}L${at(x, y, angle, r)}${branches.join('')}`
  })
  return line(arms.join(''), '#ffffff')
}

export function burst(x: number, y: number, r: number, rays: number, colour: string): Markup {
  const angles = Array.from({ length: rays }, (_, i) => (i * TURN) / rays)
  const dots = angles.map(
    (angle) =>
      at(x, y, angle, r * 1.12)
        .split(',')
        .map(Number) as [number, number],
  )
  return markup`${line(angles.map((angle) => `M${at(x, y, angle, r * 0.35)}L${at(x, y, angle, r)}`).join(''), colour, 2.5)}${dots.map(
    ([dx, dy]) => dot(dx, dy, 2.2, colour),
  )}`
}

interface Placed {
  x: number
  y: number
  /** How many times its own 20 units. */
  scale: number
  turn?: number
  opacity?: number
}

/**
 * SVG applies the list from right to left: scale, turn, then move. The outline thus turns round
 * its own origin, and x and y stay in card units. Strokes grow with the scale too.
 */
const placed = (outline: Markup, { x, y, scale, turn = 0, opacity = 1 }: Placed) =>
  markup`<g transform="translate(${x} ${y}) rotate(${turn}) scale(${scale})" opacity="${opacity}">${outline}</g>`

const HEART = 'M0,8C-14,-2 -10,-12 -4.5,-11C-2,-10.5 -0.6,-9 0,-7C0.6,-9 2,-10.5 4.5,-11C10,-12 14,-2 0,8Z'
export const heart = (fill: string, where: Placed) => placed(shape(HEART, fill), where)

const LEAF = 'M0,-12C7,-7 9,1 0,12C-9,1 -7,-7 0,-12Z'
export const leaf = (fill: string, where: Placed) =>
  placed(markup`${shape(LEAF, fill)}${line('M0,-8L0,15', '#7a3e12', 0.9)}`, where)
