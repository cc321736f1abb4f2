/** Where a job came from, as it is stored. */
export const JOB_SOURCE = {
  team: 'team',
  booking: 'online_booking',
  /** Taken over from another system, and closed: pay leaves it out (src/shared/rules/pay/pay-jobs.ts). Never shown. */
  imported: 'urable',
} as const
