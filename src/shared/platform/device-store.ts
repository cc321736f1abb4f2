/**
 * Choices kept on this device, whichever business is open; what belongs to one goes into `businessStore`. A browser whose
 * storage is full or blocked must not break a screen, so an in-memory copy serves for the life of the page.
 */
export class DeviceStore {
  private readonly memory = new Map<string, string>()

  constructor(private readonly open: () => Storage) {}

  get(key: string): string | null {
    if (this.memory.has(key)) return this.memory.get(key) ?? null
    try {
      return this.open().getItem(key)
    } catch {
      return null
    }
  }

  set(key: string, value: string): void {
    try {
      this.open().setItem(key, value)
      this.memory.delete(key)
    } catch {
      this.memory.set(key, value)
    }
  }

  remove(key: string): void {
    this.memory.delete(key)
    try {
      this.open().removeItem(key)
    } catch {
      // Blocked storage holds nothing to remove.
    }
  }

  getJson(key: string): unknown {
    try {
      return JSON.parse(this.get(key) ?? 'null')
    } catch {
      return null
    }
  }

  setJson(key: string, value: unknown): void {
    this.set(key, JSON.stringify(value))
  }
}

export const deviceStore = new DeviceStore(() => localStorage)
/** Lives until the tab closes. */
export const sessionStore = new DeviceStore(() => sessionStorage)
