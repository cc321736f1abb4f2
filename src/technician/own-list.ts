import { myPlace } from '../shared/business/kept-work.ts'
import { listKey } from '../shared/business/work-places.ts'
import { deviceStore } from '../shared/platform/device-store.ts'

/**
 * Entries that stay on this device for the signed-in person and the open business, over restarts and log-outs. They are
 * read anew each time, because another tab may have changed them.
 */
export class OwnList<T extends { id: string }> {
  constructor(private readonly name: string) {}

  get entries(): T[] {
    const stored = deviceStore.getJson(this.key())
    return Array.isArray(stored) ? stored : []
  }

  add(entry: T): void {
    askToLast()
    deviceStore.setJson(this.key(), [...this.entries.filter(({ id }) => id !== entry.id), entry])
  }

  /** An entry that is there still keeps its place. */
  change(entry: T): void {
    deviceStore.setJson(
      this.key(),
      this.entries.map((known) => (known.id === entry.id ? entry : known)),
    )
  }

  keepOnly(isKept: (entry: T) => boolean): void {
    deviceStore.setJson(this.key(), this.entries.filter(isKept))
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
