/** Where a job came from, as it is stored. */
export const JOB_SOURCE = {
  team: 'team',
  booking: 'online_booking',
  /** Taken over from another system; only ever compared, never shown. */
  imported: 'urable',
} as const
