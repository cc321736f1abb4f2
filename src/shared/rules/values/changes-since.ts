import {
  type Entry,
  type Line,
  type LineChange,
  LineChanges,
  type ListChange,
  ListChanges,
  NoteChanges,
  PartChanges,
} from './followers.ts'
import { differing, inPlace, isSame, type KnownBy } from './merged.ts'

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
  /** What a version of the field becomes once others have changed the record, too. */
  follow(version: unknown, stored: unknown, isTyping: boolean): unknown
  /** The same for what the form shows; from then on this is what is known to be stored. */
  take(now: unknown, stored: unknown, isTyping: boolean): unknown
  /** What is written now counts as changed from then on. */
  write?(now: unknown): void
}

export class Changes<Form extends object, Columns extends object = Form> {
  /** What the person found, and then what was last known to be stored. */
  protected before: Form
  private readonly written = new Set<string>()
  /** What the form held when it was last saved, with what others have stored since. */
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
      // A save whose answer is still to come has stored this no more than the form has.
      if (this.sent) {
        const sent = parts ? parts.follow(this.sent[key], stored[key], isTyping) : stored[key]
        this.sent[key] = structuredClone(sent) as Form[typeof key]
      }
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
