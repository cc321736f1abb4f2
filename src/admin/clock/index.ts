import { onChange } from '../../shared/business/store.ts'
import { whenEntered } from '../core/entry.ts'
import { adminClock, renderAdminClock } from './clock.ts'

export function install(): void {
  whenEntered(async () => {
    await adminClock.load()
    // Whether hours are tracked, and how times are written, can change in the preferences.
    onChange(renderAdminClock)
  })
}
