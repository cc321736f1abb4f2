/** Reading of stored JSON that anything may have written: what has the wrong form counts as missing. */

export function objectOf(value: unknown): Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Record<string, unknown>) : {}
}

export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** A text cut to its longest allowed length; anything else is empty. */
export function textOf(value: unknown, maxLength = Number.POSITIVE_INFINITY): string {
  return typeof value === 'string' ? value.slice(0, maxLength) : ''
}

export function oneOf<T>(allowed: readonly T[], value: unknown): T | undefined {
  return allowed.find((entry) => entry === value)
}
