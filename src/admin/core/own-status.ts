import type { ShellClock } from '../../shared/shell/options.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'

/** The signed-in person's own clock and unread messages, once their areas know them. */
export const ownStatus: { clock: ShellClock; unreadMessages: number } = {
  clock: { hidden: true, on: false, onToggle: () => undefined },
  unreadMessages: 0,
}

let draw = () => {}

/** The frame shows both on wide screens. */
export function whenOwnStatusChanges(redraw: () => void): void {
  draw = redraw
}

export function showClock(changes: Partial<ShellClock>): void {
  Object.assign(ownStatus.clock, changes)
  TovrenaShell.setClock(changes)
  draw()
}

export function showUnreadMessages(count: number): void {
  ownStatus.unreadMessages = count
  TovrenaShell.setMessageDot(count)
  draw()
}
