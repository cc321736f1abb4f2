/**
 * The words for where a job stands: what is stored, what is shown, and the slug that styles key on
 * (colours stand in src/shared/ui/page/theme.css).
 * Decided in the database, too: `app.name_status` in backend/schema/tables/50-jobs.sql.
 */

export const STATUSES = ['Quote', 'Confirmed', 'In Progress', 'Completed', 'Cancelled'] as const
export type JobStatus = (typeof STATUSES)[number]

const SLUGS = new Map<string, string>([
  ['Quote', 'quote'],
  ['Confirmed', 'confirmed'],
  ['In Progress', 'inprogress'],
  ['Completed', 'completed'],
  ['Cancelled', 'cancelled'],
])

/** Older rows say "Pending", or nothing, for a quote. */
export function normalizeStatus(status: string | null | undefined): string {
  return !status || status === 'Pending' ? 'Quote' : status
}

export function isFinished(status: string | null | undefined): boolean {
  return status === 'Completed' || status === 'Cancelled'
}

export function statusLabel(status: string | null | undefined): string {
  const normal = normalizeStatus(status)
  return normal === 'Confirmed' ? 'Scheduled' : normal
}

export function statusSlug(status: string | null | undefined): string {
  return SLUGS.get(normalizeStatus(status)) ?? 'quote'
}
