import { myPlace } from '../shared/business/kept-work.ts'
import { listKey } from '../shared/business/work-places.ts'
import { dropEntry, entriesOf, putEntry, whereIs } from '../shared/platform/device-lists.ts'

/**
 * Entries that stay on this device for the signed-in person and the open business, over restarts and log-outs. Other tabs
 * may change them, too. After a change `listsWritten` settles once the device has it.
 */
export class OwnList<T extends { id: string }> {
  constructor(private readonly name: string) {}

  get entries(): T[] {
    return entriesOf(this.key()) as T[]
  }

  /** Those that people may be told of as kept, as far as this device keeps anything. */
  get kept(): T[] {
    return this.entries.filter(({ id }) => whereIs(this.key(), id) !== 'between')
  }

  add(entry: T): void {
    askToLast()
    putEntry(this.key(), entry)
  }

  /** An entry that is there still keeps its place. */
  change(entry: T): void {
    if (this.entries.some(({ id }) => id === entry.id)) putEntry(this.key(), entry, { inPlace: true })
  }

  keepOnly(isKept: (entry: T) => boolean): void {
    for (const entry of this.entries) if (!isKept(entry)) dropEntry(this.key(), entry.id)
  }

  private key(): string {
    return listKey(this.name, myPlace())
  }
}

let hasAsked = false

/** Safari deletes what a page keeps once nobody opened it for a week, unless it may last. */
function askToLast(): void {
  if (hasAsked) return
  hasAsked = true
  // Not every browser knows it, and only pages with a secure address may ask.
  void globalThis.navigator?.storage?.persist?.().catch(() => undefined)
}
