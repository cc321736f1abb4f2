import { chip, count, type DateLike, type ListOptions, search, sorted, type Text, timeOf } from './list-shared.ts'

/** The list of estimates, which the console calls proposals. */

export const PROPOSAL_STATUSES = ['Draft', 'Sent', 'Accepted', 'Declined'] as const

export interface ListedProposal {
  status?: Text
  proposalNumber?: string | number | null
  customer?: { name?: Text } | null
  serviceDescription?: Text
  createdDate?: DateLike
  /** Local midnight of the last valid day. */
  validUntil?: DateLike
  convertedToJobId?: unknown
}

export function filterProposals<P extends ListedProposal>(proposals: readonly P[], options: ListOptions = {}): P[] {
  const status = chip(options.status)
  const found = search(options.query)
  return proposals.filter(
    (proposal) =>
      (!status || proposal.status === status) &&
      found(proposal.proposalNumber, proposal.customer?.name, proposal.serviceDescription),
  )
}

export function countProposals(proposals: readonly Pick<ListedProposal, 'status'>[]) {
  return count(proposals, PROPOSAL_STATUSES, (proposal) => proposal.status)
}

export function sortProposals<P extends Pick<ListedProposal, 'createdDate'>>(
  proposals: readonly P[],
  direction?: Text,
): P[] {
  return sorted(proposals, direction, (proposal) => timeOf(proposal.createdDate))
}

/** Only an offer that still waits for an answer expires, and not before its last valid day is over. */
export function proposalExpired(proposal: ListedProposal, today: Date): boolean {
  if (!proposal.validUntil || proposal.convertedToJobId) return false
  if (proposal.status !== 'Draft' && proposal.status !== 'Sent') return false
  return proposal.validUntil < new Date(today.getFullYear(), today.getMonth(), today.getDate())
}
