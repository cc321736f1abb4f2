import { DeviceStore } from '../platform/device-store.ts'
import { BUSINESS_ID } from './backend.ts'

/** The browser's storage with the business in each key: a person may work for several businesses on one device. */
export class BusinessStore extends DeviceStore {
  constructor(
    open: () => Storage,
    private readonly business: string,
  ) {
    super(open)
  }

  override get(key: string): string | null {
    const own = super.get(this.nameOf(key))
    if (own !== null) return own
    // It once belonged to the whole device: whichever business asks first goes on with it.
    const before = super.get(key)
    if (before === null) return null
    this.set(key, before)
    super.remove(key)
    return before
  }

  override set(key: string, value: string): void {
    super.set(this.nameOf(key), value)
  }

  override remove(key: string): void {
    super.remove(this.nameOf(key))
  }

  private readonly nameOf = (key: string) => `${key}.${this.business}`
}

/**
 * For what this device keeps of the open business: ids, moments, whatever would be wrong in another one. How somebody
 * likes to see things belongs to the device, in `deviceStore`.
 */
export const businessStore = new BusinessStore(() => localStorage, BUSINESS_ID)
