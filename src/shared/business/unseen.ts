import { canDo, isOwnerOrManager, seesAllCustomers, seesAllJobs, seesOnlyAssigned } from './person.ts'

/**
 * What somebody may not see is never said not to exist. Managers look at the whole business; to everybody else "jobs" are
 * their own.
 */

const seesJobs = () => !isOwnerOrManager() || seesAllJobs()
const seesWholeGroup = () => !isOwnerOrManager() || !seesOnlyAssigned()

/** The group whose right opens them, and whether the person sees them all. */
const KINDS = {
  jobs: ['jobs', seesJobs],
  events: ['events', () => true],
  customers: ['customers', seesAllCustomers],
  payments: ['payments', seesJobs],
  'gift cards': ['giftcards', seesWholeGroup],
  texts: ['messages', seesWholeGroup],
} as const

/** Stands in place of "No jobs yet" and the like; empty for those who see all of these. */
export function unseen(...kinds: (keyof typeof KINDS)[]): string {
  const none = kinds.filter((kind) => !canDo(KINDS[kind][0], 'view'))
  const some = kinds.filter((kind) => !KINDS[kind][1]())
  if (none.length) return `You can't see ${none.join(' or ')}.`
  return some.length ? `You can't see all ${some.join(' or ')}.` : ''
}
