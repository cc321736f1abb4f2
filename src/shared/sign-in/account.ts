/** Who an address belongs to, and which businesses may be entered. */

/** People type their address in any letter case, and the team list may hold yet another one. */
export function sameAddress(a: string | null | undefined, b: string): boolean {
  return Boolean(a) && a?.toLowerCase() === b.toLowerCase()
}

export const NO_PROFILE = 'No active employee profile matches this account. Ask the business owner to add you.'

const REFUSALS: Record<string, string> = {
  pending: "Your application is under review. We'll email you when it's ready.",
  rejected: 'This account is not active. Contact support if you believe this is an error.',
  suspended: 'Account suspended — contact support.',
}

/** What people read whose business cannot be entered; empty when it can. */
export function refusalOf(status: unknown): string {
  if (!status || status === 'approved') return ''
  return Object.hasOwn(REFUSALS, String(status)) ? REFUSALS[String(status)]! : 'This account is not active.'
}
