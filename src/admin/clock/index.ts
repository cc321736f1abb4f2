import { follow } from '../../shared/business/followed-records.ts'
import { onChange } from '../../shared/business/store.ts'
import { whenEntered } from '../core/entry.ts'
import { adminClock, renderAdminClock } from './clock.ts'

export function install(): void {
  whenEntered(async () => {
    follow({ kinds: ['shifts'], readAgain: () => adminClock.load() })
    await adminClock.load()
    // Whether hours are tracked, and how times are written, can change in the preferences.
    onChange(renderAdminClock)
  })
}
