/** Dollars are kept as numbers; every stored or compared amount is first brought to whole cents. */

/** A number, or 0 for anything that is none. */
export function num(value: unknown): number {
  const n = typeof value === 'number' ? value : Number(value ?? 0)
  return Number.isFinite(n) ? n : 0
}

/** Whole cents, for amounts that are compared or divided. */
export function toCents(dollars: unknown): number {
  return Math.round(num(dollars) * 100)
}

export function round2(amount: number): number {
  return Math.round(amount * 100) / 100
}

/**
 * Pay is rounded on the decimal value a person sees: 1.005 is half a cent and goes up, although its binary form
 * lies just below. Pay and tax do this, as the back end's decimals do; totals elsewhere are added from amounts that
 * are whole cents already.
 */
export function roundDecimal(amount: number): number {
  return Math.round(Number((amount * 100).toPrecision(12))) / 100
}
