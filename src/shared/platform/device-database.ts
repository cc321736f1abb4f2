/**
 * What has to outlive the page, each thing under its key. A write settles once it is on the disk: phones end apps at any
 * moment, and batteries run dry.
 */
export class DeviceDatabase {
  private opened: Promise<IDBDatabase> | null = null

  constructor(private readonly name: string) {}

  async read<T>(ask: (things: IDBObjectStore) => IDBRequest<T>): Promise<T> {
    return (await this.run('readonly', ask)).result
  }

  async write(change: (things: IDBObjectStore) => void): Promise<void> {
    await this.run('readwrite', (things) => {
      change(things)
      // Then it is done also when the page closes right now.
      things.transaction.commit()
    })
  }

  private async run<T>(mode: IDBTransactionMode, ask: (things: IDBObjectStore) => T): Promise<T> {
    try {
      return await this.tryTo(mode, ask)
    } catch {
      // Safari may fail to open it for the first time, and phones close it under apps that sleep.
      this.close()
      return this.tryTo(mode, ask)
    }
  }

  private async tryTo<T>(mode: IDBTransactionMode, ask: (things: IDBObjectStore) => T): Promise<T> {
    const work = (await this.open()).transaction(this.name, mode, { durability: 'strict' })
    const asked = ask(work.objectStore(this.name))
    return new Promise((resolve, reject) => {
      work.oncomplete = () => resolve(asked)
      work.onabort = () => reject(work.error)
    })
  }

  private open(): Promise<IDBDatabase> {
    this.opened ??= new Promise((resolve, reject) => {
      const opening = indexedDB.open(this.name, 1)
      opening.onupgradeneeded = () => opening.result.createObjectStore(this.name)
      opening.onsuccess = () => resolve(opening.result)
      opening.onerror = () => reject(opening.error)
    })
    return this.opened
  }

  private close(): void {
    this.opened?.then(
      (database) => database.close(),
      () => undefined,
    )
    this.opened = null
  }
}
