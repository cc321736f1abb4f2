/** How two people's changes to one value are joined. */

/** The versions of one value that an edit knows. */
export interface Versions<T> {
  /** What the person found. */
  found: T
  /** What is known to be stored by now. */
  now: T
  /** What the person made of it, on the screen and in saves whose end nobody knows. */
  made: readonly T[]
}

/**
 * One of those versions once others have changed the record, too: each part that the person left alone becomes as it is
 * now. Objects have their keys as parts, lists their entries.
 */
export function merged<T>(mine: T, { found, now, made }: Versions<T>): T {
  if (made.every((version) => isSame(version, found))) return now
  if (isSame(now, found)) return mine
  const all = [mine, found, now, ...made]
  if (all.every(isObject)) return mergedObject(mine, { found, now, made })
  if (all.every(isList)) return mergedList(mine, { found, now, made })
  return mine
}

/** A value and its kind, as in "10 percent", mean something only together. */
const isObject = (value: unknown) =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !Object.hasOwn(value, 'kind')

function mergedObject<T>(mine: T, { found, now, made }: Versions<T>): T {
  const part = (of: T, key: string) => of[key as keyof T]
  const keys = new Set([...Object.keys(mine as object), ...Object.keys(now as object)])
  const parts = [...keys].map((key) => {
    const versions = { found: part(found, key), now: part(now, key), made: made.map((version) => part(version, key)) }
    return [key, merged(part(mine, key), versions)]
  })
  return Object.fromEntries(parts) as T
}

type Named = { id?: unknown; key?: unknown; name?: unknown }

const nameOf = (entry: unknown) => {
  const { id, key, name } = (entry ?? {}) as Named
  return typeof entry === 'object' ? (id ?? key ?? name) : entry
}

/** Entries are known by what they are or by their name, which must be there once. */
const isList = (value: unknown) =>
  Array.isArray(value) && new Set(value.map(nameOf)).size === value.length && !value.map(nameOf).includes(undefined)

function mergedList<T>(mine: T, { found, now, made }: Versions<T>): T {
  const entries = (list: T) => new Map((list as unknown[]).map((entry) => [nameOf(entry), entry]))
  const [own, before, stored] = [entries(mine), entries(found), entries(now)]
  const versions = made.map(entries)
  const isTouched = (name: unknown) => versions.some((version) => !isSame(version.get(name), before.get(name)))
  const known = (list: Map<unknown, unknown>) => [...list.keys()].filter((name) => own.has(name) && before.has(name))
  const isMoved = !isSame(known(own), known(before))
  const names = new Set(isMoved ? [...own.keys(), ...stored.keys()] : [...stored.keys(), ...own.keys()])
  return [...names].flatMap((name) => {
    if (!isTouched(name)) return stored.has(name) ? [stored.get(name)] : []
    if (!own.has(name)) return []
    const part = { found: before.get(name), now: stored.get(name), made: versions.map((version) => version.get(name)) }
    return [merged(own.get(name), part)]
  }) as T
}

/** The database gives the keys of an object in an order of its own. */
export function isSame(a: unknown, b: unknown): boolean {
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return Object.is(a, b)
  const keys = Object.keys(a)
  return (
    Array.isArray(a) === Array.isArray(b) &&
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && isSame(a[key as never], b[key as never]))
  )
}

/** Follows a value that two people may each change a part of, from when it was found. */
export class PartChanges<T> {
  private found: T
  private tries: T[] = []

  constructor(found: T) {
    this.found = structuredClone(found)
  }

  /** Nobody knows whether this was stored, so that it counts as changed from then on. */
  write(mine: T): void {
    this.tries.push(structuredClone(mine))
  }

  /** What to show once others have stored something else. */
  take(mine: T, stored: T): T {
    const versions = { found: this.found, now: structuredClone(stored), made: [mine, ...this.tries] }
    this.tries = this.tries.map((version) => merged(version, versions))
    this.found = merged(this.found, versions)
    return merged(mine, versions)
  }
}
