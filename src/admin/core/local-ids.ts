/**
 * Records are known by their database id. Lists and page elements use a short local number instead, which a record
 * keeps for as long as the page lives, so that an open screen stays on its record through any reload.
 */
export class LocalIds {
  private readonly known = new Map<string, number>()
  private last = 0

  /** The number of a database id; a new id gets the next number. */
  of(databaseId: string): number {
    let id = this.known.get(databaseId)
    if (id === undefined) {
      id = this.next()
      this.known.set(databaseId, id)
    }
    return id
  }

  /** A number for a record that the database does not know yet. */
  next(): number {
    this.last += 1
    return this.last
  }

  /** Says which database id a record got after it was written. */
  bind(databaseId: string, id: number): void {
    this.known.set(databaseId, id)
  }
}

interface Identified {
  id: number
  supabaseId: string | null
}

/**
 * Replaces a collection by freshly loaded records. A record that was there before is updated in place: whoever holds
 * it, an open screen or code that waited for an answer, goes on with the current one. Records whose first write is
 * still under way are not in the answer yet and stay.
 */
export function replaceRecords<T extends Identified & { saving?: boolean }>(
  collection: T[],
  loaded: readonly T[],
): void {
  const before = new Map(collection.map((record) => [record.id, record]))
  const ids = new Set(loaded.map((record) => record.id))
  const unwritten = collection.filter((record) => record.saving && !ids.has(record.id))
  const records = loaded.map((record) => {
    const known = before.get(record.id)
    return known ? Object.assign(known, record) : record
  })
  replaceAll(collection, [...records, ...unwritten])
}

/** Gives a collection its new content in one step. */
export function replaceAll<T>(collection: T[], content: readonly T[]): void {
  collection.length = content.length
  for (let i = 0; i < content.length; i++) collection[i] = content[i]!
}
