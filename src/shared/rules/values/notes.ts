/**
 * What to store when somebody typed notes over `known` texts, the first of them what was found, and `stored` is what stands
 * there now. When others wrote meanwhile, theirs stays whole and only what is new here follows it; what came from here is
 * corrected where it stands. Joining the same notes again, after a lost answer, changes nothing.
 * Decided in the database, too: `app.joined_notes` in backend/schema/procedures/notes.sql.
 */
export function joinNotes(known: readonly string[], typed: string, stored: string): string {
  if (known.includes(stored)) return typed
  const isBegin = (text: string) => text && stored.startsWith(text) && /^[\s.,;]/.test(stored.slice(text.length))
  const [own] = [typed, ...known.slice(1)].filter(isBegin).sort((a, b) => b.length - a.length)
  if (own === typed) return stored
  if (own && !goesOn(typed, own)) return (typed + stored.slice(own.length)).replace(/^[\s.,;]+/, '')
  const lines = stored.split('\n')
  if (`\n${stored}\n`.includes(`\n${typed.trimEnd()}\n`)) return stored
  const common = known.filter(
    (text, at) => goesOn(typed, text) && (stored.includes(text) || (at === 0 && isCorrected(text, stored))),
  )
  const longest = Math.max(0, ...common.map((text) => text.length))
  const added = longest ? typed.slice(longest).replace(/^[\s.,;]+/, '') : typed
  const isNew = (line: string) => line.trim() && !lines.includes(line)
  return [stored, ...added.trimEnd().split('\n').filter(isNew)].filter(Boolean).join('\n')
}

/** What may be stored of somebody's own texts once `saved` is: those before it aren't any more, and they go on from it. */
export const knownSince = (known: readonly string[], saved: string): string[] => [
  saved,
  ...known.slice(Math.max(1, known.lastIndexOf(saved))),
]

/** Whether only words follow a text. One that broke off within a word says nothing without its beginning. */
function goesOn(typed: string, text: string): boolean {
  return typed.startsWith(text) && !/^[^\s.,;]{2}/.test(text.slice(-1) + typed.slice(text.length))
}

/** Whether others only changed some words of a text, such as the number of "Gate 1234". */
function isCorrected(text: string, stored: string): boolean {
  const words = wordsOf(text)
  const left = new Set(wordsOf(stored))
  return words.filter((word) => left.has(word)).length * 2 >= words.length
}

const wordsOf = (text: string) => text.split(/[\s.,;]+/).filter(Boolean)
