/**
 * Writes of one record run one after the other, so that the last choice is also the last written. One that fails does
 * not hold up those behind it.
 */
export class InTurn<Key> {
  private readonly last = new Map<Key, Promise<unknown>>()

  isBusy(key: Key): boolean {
    return this.last.has(key)
  }

  /** Settles once nothing runs any more. */
  async allDone(): Promise<void> {
    while (this.last.size) await Promise.allSettled(this.last.values())
  }

  run<T>(key: Key, work: () => Promise<T>): Promise<T> {
    const before = this.last.get(key) ?? Promise.resolve()
    const turn = before.then(work, work).finally(() => {
      if (this.last.get(key) === turn) this.last.delete(key)
    })
    this.last.set(key, turn)
    return turn
  }
}
