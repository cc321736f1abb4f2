/**
 * Fields that a page shows before they are stored. A refused change goes back to what the database holds, unless
 * something else was chosen meanwhile.
 */
export class ShownAhead<T extends { id: string }> {
  /** What the database holds of the fields of records that are being written. */
  private readonly stored = new Map<string, { fields: Partial<T>; writes: number }>()

  constructor(private readonly show: (record: T, fields: Partial<T>) => void) {}

  /** `write` says when the fields are stored, which may be long before it ends. */
  async whileWriting<Answer>(
    record: T,
    fields: Partial<T>,
    write: (isStored: () => void) => Promise<Answer>,
  ): Promise<Answer> {
    const known = this.stored.get(record.id) ?? { fields: {}, writes: 0 }
    this.stored.set(record.id, known)
    known.writes++
    known.fields = { ...pick(record, fields), ...known.fields }
    this.show(record, fields)
    try {
      return await write(() => Object.assign(known.fields, fields))
    } catch (error) {
      if (keysOf(fields).every((key) => record[key] === fields[key])) this.show(record, pick(known.fields, fields))
      throw error
    } finally {
      if (!--known.writes) this.stored.delete(record.id)
    }
  }
}

const keysOf = <T>(fields: Partial<T>) => Object.keys(fields) as (keyof T)[]

function pick<T>(from: Partial<T>, fields: Partial<T>): Partial<T> {
  return Object.fromEntries(keysOf(fields).map((key) => [key, from[key]])) as Partial<T>
}
