/**
 * What to store when somebody typed notes over `known` texts and `stored` is what stands there now. When others wrote
 * meanwhile, theirs stays whole and what was typed here follows it. Joining the same notes again changes nothing.
 * Decided in the database, too: `app.joined_notes` in backend/schema/procedures/notes.sql.
 */
export function joinNotes(known: readonly string[], typed: string, stored: string): string {
  if (known.includes(stored)) return typed
  const common = known.filter((text) => typed.startsWith(text) && stored.includes(text))
  const longest = Math.max(0, ...common.map((text) => text.length))
  const added = typed.slice(longest).trim()
  return stored.endsWith(added) ? stored : [stored, added].filter(Boolean).join('\n')
}
