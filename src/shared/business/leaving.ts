/*
 * Settles with at most two questions whether somebody may log out or switch: first about what they
 * typed, then about work that this device still holds. Each is asked only when there is something
 * to lose, and a no to the first ends it before anything is sent. Callers get just true or false
 * and do the leaving themselves.
 */
import { within } from '../platform/within.ts'
import { typedParts } from '../ui/layers/typed.ts'
import { confirm } from '../ui/sheet/edit-sheet/confirm.ts'
import { BUSINESS_ID } from './backend.ts'
import { goesWithPage, placesWithWork } from './kept-work.ts'
import { holdsRefused, holdsUnsent } from './work-places.ts'

/** The questions before somebody logs out or goes to another of their businesses. */

const LIMIT_MS = 4000

const WAYS = {
  logOut: {
    title: 'Log out with unsent changes?',
    confirmLabel: 'Log out',
    cancelLabel: 'Stay signed in',
    later: 'when you sign in here again',
  },
  switch: {
    title: 'Switch with unsent changes?',
    confirmLabel: 'Switch',
    cancelLabel: 'Stay here',
    later: 'when you come back',
  },
}

/** `send` tries to bring the work to the office that this device still holds. */
export async function mayLeave(way: keyof typeof WAYS, send?: () => Promise<unknown>): Promise<boolean> {
  return (await mayDropTyped()) && mayLeaveWork(way, send)
}

async function mayDropTyped(): Promise<boolean> {
  const typed = typedParts()
  if (!typed.length) return true
  return confirm({
    title: 'Discard what you typed?',
    message: `Not saved or sent yet: ${typed.join(', ')}.`,
    confirmLabel: 'Discard',
    cancelLabel: 'Keep editing',
    danger: true,
  })
}

async function mayLeaveWork(way: keyof typeof WAYS, send?: () => Promise<unknown>): Promise<boolean> {
  // Whoever only switches stays signed in: what waits elsewhere is as near as before.
  const held = () => placesWithWork().filter(({ business }) => way === 'logOut' || business === BUSINESS_ID)
  // What is held is read anew after this, so people whose work got through meanwhile are asked
  // nothing.
  if (send && held().length) await within(LIMIT_MS, send)
  const places = held()
  if (!places.length) return true
  const { later, ...question } = WAYS[way]
  // Empty while all the work belongs to the business on the page. One other place is enough to
  // name them all: work here in A and in B gives " for A and B".
  const at = (some: typeof places) =>
    some.every(({ business }) => business === BUSINESS_ID) ? '' : ` for ${some.map(({ name }) => name).join(' and ')}`
  const [unsent, refused] = [places.filter(holdsUnsent), places.filter(holdsRefused)]
  const outlook = goesWithPage()
    ? 'This phone has no room to store all of it, so some is lost if you leave now.'
    : `It stays on this phone and is sent ${later}.`
  // A group without places leaves a 0 here, which the filter below drops before the sentences are
  // joined.
  const message = [
    unsent.length && `Some of your work${at(unsent)} has not reached the office yet. ${outlook}`,
    refused.length && `A payment${at(refused)} was not saved. Tell the office, so that it is recorded.`,
  ]
  return confirm({ ...question, danger: true, message: message.filter(Boolean).join(' ') })
}
