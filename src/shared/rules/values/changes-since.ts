import { inPlace, type KnownBy, PartChanges } from './merged.ts'
import { joinNotes } from './notes.ts'

/**
 * What an edit changes. Screens stay open for hours while others work on the same record: only what the person changed is
 * written, over the record as it is by then. What was written once is written again with every further try, because nobody
 * knows how much of a failed save was stored.
 */
export interface ChangesOptions<Form, Columns> {
  /** What the form means for the row; left out where its fields are the columns. */
  columns?: (form: Form) => Columns
  /** Fields, or columns, that mean something only with each other, such as a value and its unit. */
  together?: readonly (readonly string[])[]
  /** Fields with several entries, of which two people may each add or remove some. */
  lists?: readonly (keyof Form & string)[]
  /** Fields that only help to fill in others. By themselves they are no change. */
  aside?: readonly (keyof Form & string)[]
  /** Fields with lines that have an id and fields of their own. Two people may each add, remove and change some. */
  lines?: readonly (keyof Form & string)[]
  /** What becomes of a changed field once those that it is counted from have followed the record, as an end its start. */
  along?: { [Key in keyof Form]?: (former: Form, now: Form) => Form[Key] }
  /** Two people may each change parts of any field, as the switches of a group. */
  inParts?: boolean
  /** What tells the entries of such a field's lists apart, where it isn't their `id`. */
  knownBy?: KnownBy
  /** The screen changes the parts themselves, and does not put new ones in their place. */
  inPlace?: boolean
  /** What people tell each other: of two who write at the same time both texts stay. */
  notes?: readonly (keyof Form & string)[]
}

/** Follows a field of which two people may each change a part. */
interface Parts {
  /** What the form shows once others have changed the record, too. */
  take(now: unknown, stored: unknown, isTyping: boolean): unknown
  /** What is written now counts as changed from then on. */
  write?(now: unknown): void
}

export class Changes<Form extends object, Columns extends object = Form> {
  /** What the person found, and then what was last known to be stored. */
  protected before: Form
  private readonly written = new Set<string>()
  /** What the form held when it was last saved. */
  private sent: Form | undefined
  private parts: ReadonlyMap<string, Parts>

  constructor(
    /** What the screen shows and the person fills in. */
    readonly form: Form,
    private readonly options: ChangesOptions<Form, Columns> = {},
  ) {
    this.before = structuredClone(form)
    this.parts = this.partsOf(form)
  }

  get isDirty(): boolean {
    const aside = new Set<string>(this.options.aside)
    return differing(this.before, this.form).some((name) => !aside.has(name))
  }

  /**
   * Takes what the record holds by now: what nobody touched follows it. Answers whether the form shows something else. Text
   * that is joined with what others wrote would move under the person's hands, so that waits while they are typing.
   */
  take(stored: Form, isTyping = false): boolean {
    const touched = this.withOthers([...differing(this.before, this.form), ...this.written])
    const forms = [this.before, this.form].map((form) => ({ form, former: { ...form } }))
    let isOther = false
    for (const key of Object.keys(stored) as (keyof Form & string)[]) {
      const parts = this.parts.get(key)
      if (!parts && touched.has(key)) continue
      const value = parts ? parts.take(this.form[key], stored[key], isTyping) : stored[key]
      this.before[key] = structuredClone(stored[key])
      if (isSame(this.form[key], value)) continue
      const shown = structuredClone(value) as Form[typeof key]
      this.form[key] = this.options.inPlace ? inPlace(this.form[key], shown, this.options.knownBy, key) : shown
      isOther = true
    }
    for (const key of Object.keys(this.options.along ?? {}) as (keyof Form & string)[]) {
      if (!touched.has(key)) continue
      for (const { form, former } of forms) form[key] = this.options.along![key]!(former, form)
    }
    return isOther
  }

  /** The columns to write; none when nothing was changed. */
  columns(): Partial<Columns> {
    const names = this.toWrite()
    this.sent = structuredClone(this.form)
    for (const name of names) this.written.add(name)
    for (const [key, parts] of this.parts) parts.write?.(this.form[key as keyof Form])
    const lists = new Set<string>(this.options.lists)
    const changed = Object.entries(this.columnsOf(this.form)).filter(([name]) => names.has(name) && !lists.has(name))
    return Object.fromEntries(changed) as Partial<Columns>
  }

  /** Whether a save would write one of these columns, for what has to be asked before. */
  writes(...columns: (keyof Columns & string)[]): boolean {
    const names = this.toWrite()
    return columns.some((name) => names.has(name))
  }

  /** What to add to one of the lists, and what to take off it. */
  list(key: keyof Form & string): ListChange {
    return (this.parts.get(key) as ListChanges).of(this.form[key] as Entry[])
  }

  /** What to write of a field with lines, where each of them is a row. */
  lineChange(key: keyof Form & string): LineChange {
    return (this.parts.get(key) as LineChanges).of(this.form[key] as Line[])
  }

  /** For a form that stays open after a save. What was typed since the save began is still to be stored. */
  stored(): void {
    this.before = this.sent ?? structuredClone(this.form)
    this.written.clear()
    this.parts = this.partsOf(this.before)
  }

  private partsOf(form: Form): ReadonlyMap<string, Parts> {
    const { inParts, knownBy, lists = [], lines = [], notes = [] } = this.options
    const fields = inParts ? (Object.keys(form) as (keyof Form & string)[]) : []
    return new Map<string, Parts>([
      ...fields.map((key) => [key, new PartChanges(form[key], knownBy, key)] as const),
      ...lists.map((key) => [key, new ListChanges(form[key] as Entry[])] as const),
      ...lines.map((key) => [key, new LineChanges(form[key] as Line[])] as const),
      ...notes.map((key) => [key, new NoteChanges(form[key] as string)] as const),
    ])
  }

  private columnsOf(form: Form): Columns {
    return this.options.columns?.(form) ?? (form as object as Columns)
  }

  private toWrite(): Set<string> {
    const columns = differing(this.columnsOf(this.before), this.columnsOf(this.form))
    return this.withOthers([...this.written, ...differing(this.before, this.form), ...columns])
  }

  private withOthers(names: Iterable<string>): Set<string> {
    const all = new Set(names)
    for (const group of this.options.together ?? [])
      if (group.some((name) => all.has(name))) for (const name of group) all.add(name)
    return all
  }
}

export interface ListChange {
  added: string[]
  removed: string[]
}

/** An id, a word, or a record that is known by its id. */
type Entry = string | { id: string }

const idOf = (entry: Entry) => (typeof entry === 'string' ? entry : entry.id)

/** For a choice that is stored at once. */
export const listChange = (before: readonly Entry[], now: readonly Entry[]) => new ListChanges(before).of(now)

/** The same for a list: its entries are added and removed one by one. */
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

  /** What the list shows once others have changed it, too. */
  take<E extends Entry>(now: readonly E[], stored: readonly E[]): E[] {
    const [shown, known] = [new Set(now.map(idOf)), new Set(stored.map(idOf))]
    // Others did the same to this record, but perhaps not to all that the person means.
    for (const id of new Set([...shown, ...known])) {
      if (this.isTouched(id, shown) && shown.has(id) === known.has(id)) this.written.add(id)
    }
    const merged = [
      ...stored.filter((entry) => shown.has(idOf(entry)) || !this.isTouched(idOf(entry), shown)),
      ...now.filter((entry) => !known.has(idOf(entry)) && this.isTouched(idOf(entry), shown)),
    ]
    this.before = known
    return merged
  }

  private isTouched(id: string, now: ReadonlySet<string>): boolean {
    return this.written.has(id) || this.before.has(id) !== now.has(id)
  }
}

interface Line {
  id: string
}

export interface LineChange {
  /** New lines as a whole, of the others the fields that were changed. */
  changed: Line[]
  removed: string[]
}

/** The same for lines with fields of their own, each of them followed field by field. */
class LineChanges {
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

  take(now: readonly Line[], stored: readonly Line[]): Line[] {
    const [shown, known] = [byId(now), byId(structuredClone(stored))]
    const merged = [
      ...stored.flatMap((line) => {
        const own = shown.get(line.id)
        const touched = this.touched(line.id, own)
        if (!own) return touched.size ? [] : [line]
        return [{ ...line, ...only(own, touched) }]
      }),
      // One that somebody else removed comes back only if it was changed here.
      ...now.filter((line) => !known.has(line.id) && this.touched(line.id, line).size),
    ]
    this.before = known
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

/** The same for notes. */
class NoteChanges {
  /** What may be stored without anybody else having written. */
  private known: string[]
  private isWritten = false

  constructor(private before: string) {
    this.known = [before]
  }

  write(now: string): void {
    this.isWritten ||= now !== this.before
    this.known.push(now)
  }

  take(now: string, stored: string, isTyping: boolean): string {
    const isTouched = this.isWritten || now !== this.before
    if (isTouched && isTyping) return now
    this.before = stored
    const text = isTouched ? joinNotes(this.known, now, stored) : stored
    this.known = isTouched ? [...this.known, stored] : [stored]
    return text
  }
}

function differing(before: object, now: object): string[] {
  const old = new Map(Object.entries(before))
  return Object.entries(now).flatMap(([name, value]) => (isSame(value, old.get(name)) ? [] : name))
}

const isSame = (a: unknown, b: unknown) => textOf(a) === textOf(b)

/** An amount that can't be read differs from none. */
const textOf = (value: unknown) =>
  JSON.stringify(value, (_, part) => (typeof part === 'number' && !Number.isFinite(part) ? String(part) : part))
