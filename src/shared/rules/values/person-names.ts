import { firstLetters } from './text.ts'

/**
 * Parts of a name that was written in one field. Stored customers have a field for the last name:
 * src/shared/rules/customers/name-parts.ts.
 */

type Text = string | null | undefined

export function firstName(name: Text): string {
  return words(name)[0] ?? ''
}

/** All but the first word. */
export function lastName(name: Text): string {
  return words(name).slice(1).join(' ')
}

export function initials(name: Text): string {
  const all = words(name)
  const ends = all.length > 1 ? `${all[0]} ${all.at(-1)}` : all[0]
  return firstLetters(ends) || '?'
}

function words(name: Text): string[] {
  return (name ?? '').split(/\s+/).filter(Boolean)
}
