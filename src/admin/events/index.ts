import type { EventRow } from '../../shared/rules/events.ts'
import { isManagerRole } from '../core/person.ts'
import { screens } from '../core/screens.ts'
import { findEvent } from '../core/store.ts'

export function install(): void {
  screens.openEvent = async (id) => {
    const event = findEvent(id)
    if (event) (await import('./editor.ts')).openEvent(event.row as EventRow)
  }
  screens.openNewEvent = async (prefill) => {
    if (isManagerRole()) (await import('./editor.ts')).openNewEvent(prefill)
  }
}
