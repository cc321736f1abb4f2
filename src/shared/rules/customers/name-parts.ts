/** A person's name for its two fields. It is never split by guessing: "Mary Ann" may be one first name. */
export function nameParts({ full_name, last_name }: { full_name?: string | null; last_name?: string | null }) {
  const [name, last] = [full_name?.trim() ?? '', last_name?.trim() ?? '']
  return { first: last && name.endsWith(last) ? name.slice(0, -last.length).trim() : name, last }
}
