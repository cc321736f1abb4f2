/*
 * Paints small pictures pixel by pixel from a shape function and checks which of them
 * circleOnWhite accepts. Accepted ones must also yield the exact middle and radius of the disc.
 */
import { expect, it } from 'vitest'
import { circleOnWhite } from './round-logo.ts'

const SIZE = 100
/**
 * Measures from the centre of a pixel, hence the half.
 */
const fromMiddle = (x: number, y: number) => Math.hypot(x + 0.5 - 50, y + 0.5 - 50)

/** A picture that is dark blue where the shape is. */
function drawn(isInk: (x: number, y: number) => boolean, ground = [250, 252, 249, 255]) {
  const data = new Uint8ClampedArray(SIZE * SIZE * 4)
  for (let at = 0; at < SIZE * SIZE; at++)
    data.set(isInk(at % SIZE, Math.floor(at / SIZE)) ? [16, 72, 114, 255] : ground, at * 4)
  return { data, width: SIZE, height: SIZE }
}

const disc = (x: number, y: number) => fromMiddle(x, y) < 45

// The ring passes because the rim is probed at radius 43, within its ink. The cross has the same
// bounds as the disc but leaves much of that rim white. Transparent ground counts as ink, since
// its colour bytes are 0 and alpha isn't read. With no ink at all the radius comes out negative.
it.each<[string, Parameters<typeof drawn>, boolean]>([
  ['a disc on white', [disc], true],
  ['a disc with white letters', [(x, y) => disc(x, y) && !(x > 30 && x < 70 && y > 40 && y < 60)], true],
  ['a ring around a white middle', [(x, y) => disc(x, y) && fromMiddle(x, y) > 38], true],
  ['a disc on a coloured ground', [disc, [200, 30, 30, 255]], false],
  ['a disc on a transparent ground', [disc, [0, 0, 0, 0]], false],
  ['a disc with a mark in the corner', [(x, y) => disc(x, y) || (x > 90 && y > 90)], false],
  ['a square', [(x, y) => x > 10 && x < 90 && y > 10 && y < 90], false],
  ['a cross', [(x, y) => disc(x, y) && (Math.abs(x - 50) < 10 || Math.abs(y - 50) < 10)], false],
  ['a line of letters', [(x, y) => x > 5 && x < 95 && y > 40 && y < 60], false],
  ['nothing', [() => false], false],
])('whether %s is a round logo on white', (_, picture, isRound) => {
  const circle = circleOnWhite(drawn(...picture))
  expect(circle !== null).toBe(isRound)
  // Ink runs from column 5 up to 95, so the middle is 50 and the radius (90 + 90) / 4 = 45.
  if (circle) expect([circle.x, circle.y, circle.radius]).toEqual([50, 50, 45])
})
