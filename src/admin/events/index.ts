import type { EventRow } from '../../shared/rules/events.ts'
import { onDemand } from '../core/on-demand.ts'
import { isManagerRole } from '../core/person.ts'
import { screens } from '../core/screens.ts'
import { findEvent } from '../core/store.ts'

const editor = onDemand(() => import('./editor.ts'))

export function install(): void {
  screens.openEvent = async (id) => {
    const event = findEvent(id)
    if (event) (await editor())?.openEvent(event.row as EventRow)
  }
  screens.openNewEvent = async (prefill) => {
    if (isManagerRole()) (await editor())?.openNewEvent(prefill)
  }
}
