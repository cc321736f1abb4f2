/**
 * Records are known by their database id. Lists and page elements use a short local number instead, which a record
 * keeps for as long as the page lives, so that an open screen stays on its record through any reload.
 */
export class LocalIds {
  private readonly known = new Map<string, number>()

  /** The number of a database id; a new id gets the next number. */
  of(databaseId: string): number {
    const id = this.known.get(databaseId) ?? this.known.size + 1
    this.known.set(databaseId, id)
    return id
  }
}

/**
 * Replaces a collection by freshly loaded records. A record that was there before is updated in place: whoever holds
 * it, an open screen or code that waited for an answer, goes on with the current one.
 */
export function replaceRecords<T extends { id: number }>(collection: T[], loaded: readonly T[]): void {
  const before = new Map(collection.map((record) => [record.id, record]))
  const records = loaded.map((record) => {
    const known = before.get(record.id)
    return known ? Object.assign(known, record) : record
  })
  replaceAll(collection, records)
}

/** Gives a collection its new content in one step. */
export function replaceAll<T>(collection: T[], content: readonly T[]): void {
  collection.length = content.length
  for (let i = 0; i < content.length; i++) collection[i] = content[i]!
}
