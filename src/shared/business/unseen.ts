import { canDo, isOwnerOrManager, seesAllCustomers, seesAllJobs, seesOnlyAssigned } from './person.ts'

/**
 * What somebody may not see is never said not to exist. Managers look at the whole business; to everybody else "jobs" are
 * their own.
 */

const seesJobs = () => (isOwnerOrManager() ? seesAllJobs() : canDo('jobs', 'view'))
const seesOfAll = (group: string) => canDo(group, 'view') && !seesOnlyAssigned()

const SEES = {
  job: seesJobs,
  event: () => canDo('events', 'view'),
  customer: seesAllCustomers,
  payment: () => canDo('payments', 'view') && seesJobs(),
  'gift card': () => seesOfAll('giftcards'),
  text: () => seesOfAll('messages'),
}

/** Stands in place of "No jobs yet" and the like; empty for those who see all of these. */
export function unseen(...kinds: (keyof typeof SEES)[]): string {
  const hidden = kinds.filter((kind) => !SEES[kind]())
  return hidden.length ? `You can't see every ${hidden.join(' or ')}.` : ''
}
