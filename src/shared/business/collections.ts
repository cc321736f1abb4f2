/**
 * How the page holds what it read of the database: jobs, customers, events (store.ts). It reads them again and again, and
 * answers may overtake each other. So reads and writes are numbered, and an answer counts only for records that were not
 * read or written since it was asked for.
 */

/** The number of a read or a write. */
export type Tick = number

let clock = 0
/** Taken before a read is sent, and handed over with its answer. */
export const tick = (): Tick => ++clock

/**
 * The records of one kind, each known by its database id. A record keeps its object over every reload, so that whoever
 * holds it, an open screen or code that waited for an answer, goes on with the current one.
 */
export class Records<T extends { id: string }> {
  /** Always the same list; its content is replaced in one step. */
  readonly list: T[] = []
  private byId = new Map<string, T>()
  /** Of those that were read or written after all records were. */
  private readonly knownSince = new Map<string, Tick>()
  private readonly beingWritten = new Map<string, number>()
  /** When all records were last read: that answer holds for each of them, and what it lacked is gone. */
  private replacedSince: Tick = 0

  /** Records that an answer lacks because they are newer stand behind the others, or before them. */
  constructor(
    private readonly newest: 'last' | 'first' = 'last',
    private readonly order?: (a: T, b: T) => number,
  ) {}

  get(id: string | null | undefined): T | undefined {
    return id ? this.byId.get(id) : undefined
  }

  /** Takes the answer of a read of all records. */
  replace(loaded: readonly T[], asked: Tick): void {
    const answer = this.replacement(asked)
    answer.add(loaded)
    answer.finish()
  }

  /** The same for thousands of records: they are added in portions, and the list has its new content once all are there. */
  replacement(asked: Tick) {
    const content = new Map<string, T>()
    const add = (loaded: readonly T[]) => {
      for (const record of loaded) {
        const current = this.current(record, asked)
        if (current) content.set(record.id, current)
      }
    }
    const finish = () => {
      if (asked < this.replacedSince) return
      const newer = this.list.filter(({ id }) => !content.has(id) && this.isNewer(id, asked))
      // What was read or written since a portion was added.
      for (const [id, since] of this.knownSince) {
        const known = this.byId.get(id)
        if (since <= asked) this.knownSince.delete(id)
        else if (!known) content.delete(id)
        else if (content.has(id)) content.set(id, known)
      }
      this.replacedSince = asked
      this.show(this.newest === 'first' ? [...newer, ...content.values()] : [...content.values(), ...newer])
      for (const record of newer) content.set(record.id, record)
      this.byId = content
    }
    return { add, finish }
  }

  /**
   * Takes the answer of a read of some records; the others stay. One may stand there several times, as the customer of
   * several jobs. Answers with what is now known of them.
   */
  take(loaded: readonly T[], asked: Tick = tick()): T[] {
    const distinct = new Map(loaded.map((record) => [record.id, record]))
    const current = [...distinct.values()].flatMap((record) => this.current(record, asked) ?? [])
    for (const id of distinct.keys()) if (!this.isNewer(id, asked)) this.knownSince.set(id, asked)
    const added = current.filter(({ id }) => !this.byId.has(id))
    if (added.length) this.fill(this.newest === 'first' ? [...added, ...this.list] : [...this.list, ...added])
    // One that was moved to another day has another place.
    else if (this.order) this.show([...this.list])
    return current
  }

  /** Takes the answer of a read of these records: those that it lacks are gone. */
  takeOf(ids: readonly string[], loaded: readonly T[], asked: Tick): T[] {
    const current = this.take(loaded, asked)
    const answered = new Set(loaded.map(({ id }) => id))
    const gone = new Set(ids.filter((id) => !answered.has(id) && !this.isNewer(id, asked)))
    for (const id of gone) this.knownSince.set(id, asked)
    const left = this.list.filter(({ id }) => !gone.has(id))
    if (left.length < this.list.length) this.fill(left)
    return current
  }

  /** For what was deleted, or what the answer of a read lacks. */
  remove(id: string, asked: Tick = tick()): void {
    this.takeOf([id], [], asked)
  }

  /** While a record is being written, and for reads that began before that ended, what the page shows of it stands. */
  async write<Answer>(id: string, work: () => Promise<Answer>): Promise<Answer> {
    this.beingWritten.set(id, (this.beingWritten.get(id) ?? 0) + 1)
    try {
      return await work()
    } finally {
      const left = this.beingWritten.get(id)! - 1
      if (left) this.beingWritten.set(id, left)
      else this.beingWritten.delete(id)
      this.knownSince.set(id, tick())
    }
  }

  private isNewer(id: string, asked: Tick): boolean {
    return this.beingWritten.has(id) || Math.max(this.knownSince.get(id) ?? 0, this.replacedSince) > asked
  }

  /** What counts after an answer came: the record, brought up to date unless more is known; nothing once it is gone. */
  private current(record: T, asked: Tick): T | undefined {
    const known = this.byId.get(record.id)
    if (this.isNewer(record.id, asked)) return known
    return known ? Object.assign(known, record) : record
  }

  private show(content: T[]): void {
    replaceAll(this.list, this.order ? content.sort(this.order) : content)
  }

  private fill(content: T[]): void {
    this.show(content)
    this.byId.clear()
    for (const record of content) this.byId.set(record.id, record)
  }
}

/** Gives a list its new content in one step. */
export function replaceAll<T>(list: T[], content: readonly T[]): void {
  list.length = content.length
  for (let i = 0; i < content.length; i++) list[i] = content[i]!
}
