import { differing, type KnownBy, merged } from './merged.ts'
import { joinNotes } from './notes.ts'

/**
 * What one person changes in a field while others change it, too:
 *
 * | field | follower |
 * |---|---|
 * | a group of switches, or anything else with parts that are stored together | `PartChanges` |
 * | a list of ids or words, stored by adding and removing | `ListChanges` |
 * | lines that are rows of their own, such as those of a job | `LineChanges` |
 * | what people write to each other | `NoteChanges` |
 */

/** Follows a value that two people may each change a part of, from when it was found. */
export class PartChanges<T> {
  private found: T
  private tries: T[] = []

  constructor(
    found: T,
    private readonly knownBy?: KnownBy,
    private readonly name?: string,
  ) {
    this.found = structuredClone(found)
  }

  /** Nobody knows whether this was stored, so that it counts as changed from then on. */
  write(mine: T): void {
    this.tries.push(structuredClone(mine))
  }

  follow(version: T, stored: T): T {
    return this.over(stored, version)(version)
  }

  /** What to show once others have stored something else. */
  take(mine: T, stored: T): T {
    const follow = this.over(stored, mine)
    this.tries = this.tries.map(follow)
    this.found = follow(this.found)
    return follow(mine)
  }

  private over(stored: T, mine: T): (version: T) => T {
    const versions = { found: this.found, now: structuredClone(stored), made: [mine, ...this.tries] }
    return (version) => merged(version, versions, this.knownBy, this.name)
  }
}

export interface ListChange {
  added: string[]
  removed: string[]
}

/** An id, a word, or a record that is known by its id. */
export type Entry = string | { id: string }

const idOf = (entry: Entry) => (typeof entry === 'string' ? entry : entry.id)

/** For a choice that is stored at once. */
export const listChange = (before: readonly Entry[], now: readonly Entry[]) => new ListChanges(before).of(now)

/** A list: its entries are added and removed one by one. */
export class ListChanges {
  private before: ReadonlySet<string>
  private readonly written = new Set<string>()

  constructor(before: readonly Entry[]) {
    this.before = new Set(before.map(idOf))
  }

  of(now: readonly Entry[]): ListChange {
    const ids = new Set(now.map(idOf))
    for (const id of [...this.before, ...ids]) if (this.isTouched(id, ids)) this.written.add(id)
    const changed = [...this.written]
    return { added: changed.filter((id) => ids.has(id)), removed: changed.filter((id) => !ids.has(id)) }
  }

  write(now: readonly Entry[]): void {
    this.of(now)
  }

  follow<E extends Entry>(now: readonly E[], stored: readonly E[]): E[] {
    const [shown, known] = [new Set(now.map(idOf)), new Set(stored.map(idOf))]
    return [
      ...stored.filter((entry) => shown.has(idOf(entry)) || !this.isTouched(idOf(entry), shown)),
      ...now.filter((entry) => !known.has(idOf(entry)) && this.isTouched(idOf(entry), shown)),
    ]
  }

  /** What the list shows once others have changed it, too. */
  take<E extends Entry>(now: readonly E[], stored: readonly E[]): E[] {
    const merged = this.follow(now, stored)
    const [shown, known] = [new Set(now.map(idOf)), new Set(stored.map(idOf))]
    // Others did the same to this record, but perhaps not to all that the person means.
    for (const id of [...this.before, ...shown]) {
      if (this.isTouched(id, shown) && shown.has(id) === known.has(id)) this.written.add(id)
    }
    this.before = known
    return merged
  }

  private isTouched(id: string, now: ReadonlySet<string>): boolean {
    return this.written.has(id) || this.before.has(id) !== now.has(id)
  }
}

export interface Line {
  id: string
}

export interface LineChange {
  /** New lines as a whole, of the others the fields that were changed. */
  changed: Line[]
  removed: string[]
}

/** Lines with fields of their own, each of them followed field by field. */
export class LineChanges {
  private before: ReadonlyMap<string, Line>
  private readonly written = new Map<string, ReadonlySet<string>>()

  constructor(before: readonly Line[]) {
    this.before = byId(structuredClone(before))
  }

  of(now: readonly Line[]): LineChange {
    this.write(now)
    const shown = byId(now)
    return {
      changed: now.flatMap((line) => {
        const touched = this.touched(line.id, line)
        if (!touched.size) return []
        return [this.before.has(line.id) ? { ...only(line, touched), id: line.id } : line]
      }),
      removed: [...this.written.keys()].filter((id) => !shown.has(id)),
    }
  }

  write(now: readonly Line[]): void {
    const shown = byId(now)
    for (const id of [...this.before.keys(), ...shown.keys()]) {
      const touched = this.touched(id, shown.get(id))
      if (touched.size) this.written.set(id, touched)
    }
  }

  follow(now: readonly Line[], stored: readonly Line[]): Line[] {
    const [shown, known] = [byId(now), byId(stored)]
    return [
      ...stored.flatMap((line) => {
        const own = shown.get(line.id)
        const touched = this.touched(line.id, own)
        if (!own) return touched.size ? [] : [line]
        return [{ ...line, ...only(own, touched) }]
      }),
      // One that somebody else removed comes back only if it was changed here.
      ...now.filter((line) => !known.has(line.id) && this.touched(line.id, line).size),
    ]
  }

  take(now: readonly Line[], stored: readonly Line[]): Line[] {
    const merged = this.follow(now, stored)
    this.before = byId(structuredClone(stored))
    return merged
  }

  /** The fields that were changed here: all of a line that was added or removed. */
  private touched(id: string, now: Line | undefined): ReadonlySet<string> {
    const before = this.before.get(id) ?? {}
    return new Set([...(this.written.get(id) ?? []), ...(now ? differing(before, now) : Object.keys(before))])
  }
}

const only = <Fields extends object>(fields: Fields, names: ReadonlySet<string>) =>
  Object.fromEntries(Object.entries(fields).filter(([name]) => names.has(name))) as Partial<Fields>

const byId = (lines: readonly Line[]) => new Map(lines.map((line) => [line.id, line]))

/** Notes: both people's texts stay. */
export class NoteChanges {
  /** What may be stored without anybody else having written. */
  private known: string[]
  private isWritten = false
  /** Whether the record was read since these notes were last sent with a change. */
  private isRead = false

  constructor(private before: string) {
    this.known = [before]
  }

  write(now: string): void {
    if (now !== this.before) [this.isWritten, this.isRead] = [true, false]
    this.known.push(now)
  }

  follow(now: string, stored: string, isTyping: boolean): string {
    // Nothing was typed since these were read: what others made of them counts.
    const isLeft = this.isRead && now === this.before && !this.known.includes(stored)
    if (isLeft || !this.isTouched(now)) return stored
    return isTyping ? now : joinNotes(this.known, now, stored)
  }

  take(now: string, stored: string, isTyping: boolean): string {
    const isTouched = this.isTouched(now)
    const text = this.follow(now, stored, isTyping)
    if (isTouched && isTyping && text !== stored) return text
    this.before = stored
    this.isRead = true
    this.known = isTouched ? [...this.known, stored] : [stored]
    return text
  }

  private isTouched(now: string): boolean {
    return this.isWritten || now !== this.before
  }
}
