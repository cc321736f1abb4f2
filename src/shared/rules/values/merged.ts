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

/** By which of their fields the entries of a list are known, for each list by its name; `id` where it isn't said. */
export type KnownBy = Readonly<Record<string, string>>

/**
 * One of those versions once others have changed the record, too: each part that the person left alone becomes as it is
 * now. Objects have their keys as parts, lists their entries.
 */
export function merged<T>(mine: T, { found, now, made }: Versions<T>, knownBy: KnownBy = {}, name = ''): T {
  if (made.every((version) => isSame(version, found))) return now
  if (isSame(now, found)) return mine
  const all = [mine, found, now, ...made]
  if (all.every(isObject)) return mergedObject(mine, { found, now, made }, knownBy)
  const keyOf = keyBy(knownBy[name])
  if (all.every((list) => isListOf(list, keyOf)) && !isAllOrSome(all)) {
    return mergedList(mine, { found, now, made }, knownBy, keyOf)
  }
  return mine
}

/** A value and its kind, as in "10 percent", mean something only together. */
const isObject = (value: unknown) =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !Object.hasOwn(value, 'kind')

function mergedObject<T>(mine: T, { found, now, made }: Versions<T>, knownBy: KnownBy): T {
  const part = (of: T, key: string) => of[key as keyof T]
  const keys = new Set([...Object.keys(mine as object), ...Object.keys(now as object)])
  const parts = [...keys].map((key) => {
    const versions = { found: part(found, key), now: part(now, key), made: made.map((version) => part(version, key)) }
    return [key, merged(part(mine, key), versions, knownBy, key)]
  })
  return Object.fromEntries(parts) as T
}

type KeyOf = (entry: unknown) => unknown

/** A word is known by itself. */
const keyBy =
  (field = 'id'): KeyOf =>
  (entry) =>
    typeof entry === 'object' ? (entry as Record<string, unknown> | null)?.[field] : entry

/** Each entry must be there once. */
const isListOf = (value: unknown, keyOf: KeyOf) =>
  Array.isArray(value) && new Set(value.map(keyOf)).size === value.length && !value.map(keyOf).includes(undefined)

/** No words at all often means every one of them: a word that somebody adds to that would take the others away. */
const isAllOrSome = (lists: readonly unknown[]) =>
  lists.some((list) => !(list as unknown[]).length) && lists.flat().every((entry) => typeof entry !== 'object')

function mergedList<T>(mine: T, { found, now, made }: Versions<T>, knownBy: KnownBy, keyOf: KeyOf): T {
  const entries = (list: T) => new Map((list as unknown[]).map((entry) => [keyOf(entry), entry]))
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
    return [merged(own.get(name), part, knownBy)]
  }) as T
}

/**
 * The value in the objects that are on the screen already, for forms whose fields change these: what somebody began to
 * choose before others changed the record still arrives.
 */
export function inPlace<T>(shown: T, value: T, knownBy: KnownBy = {}, name = ''): T {
  if (Array.isArray(shown) && Array.isArray(value)) {
    const keyOf = keyBy(knownBy[name])
    const known = new Map(shown.map((entry) => [keyOf(entry), entry]))
    return value.map((entry) => inPlace(known.get(keyOf(entry)), entry, knownBy)) as T
  }
  if (!isObject(shown) || !isObject(value)) return value
  const parts = Object.entries(value as object)
  return Object.assign(
    shown as object,
    Object.fromEntries(parts.map(([key, part]) => [key, inPlace(shown[key as keyof T], part, knownBy, key)])),
  ) as T
}

/**
 * The database gives the keys of an object in an order of its own, and leaves out those without a value. An amount that
 * can't be read differs from none.
 */
export function isSame(a: unknown, b: unknown): boolean {
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return Object.is(a, b)
  if (a instanceof Date || b instanceof Date) return Number(a) === Number(b)
  const keys = new Set([...Object.keys(a), ...Object.keys(b)])
  return Array.isArray(a) === Array.isArray(b) && [...keys].every((key) => isSame(a[key as never], b[key as never]))
}

/** The keys whose values differ. */
export function differing(before: object, now: object): string[] {
  const old = new Map(Object.entries(before))
  return Object.entries(now).flatMap(([name, value]) => (isSame(value, old.get(name)) ? [] : name))
}
