/*
 * Draws the list of proposals with search, sorting, status chips and a card for each match. A
 * drawing starts from the shared PROPOSALS, narrows them by the search text, counts the statuses,
 * then applies the chosen status and sorts what is left. Search text and direction live in one
 * ListChoice, which also limits how many cards are shown, and the status filter is built on that
 * same object. Pressing a card's title hands its id to whatever is installed as
 * screens.openEstimate.
 */
import '../core/lists/job-card.css'
import './estimates.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { loadProposals } from '../../shared/business/answers.ts'
import { formatListDate } from '../../shared/business/formats.ts'
import { fmt } from '../../shared/business/money.ts'
import { isPartMissing, missingNotice, onceAllIsThere } from '../../shared/business/part-missing.ts'
import { canDo } from '../../shared/business/person.ts'
import type { ProposalRecord } from '../../shared/business/records/estimate.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob, PROPOSALS } from '../../shared/business/store.ts'
import { businessToday } from '../../shared/business/today.ts'
import {
  countProposals,
  filterProposals,
  PROPOSAL_STATUSES,
  proposalExpired,
  sortProposals,
} from '../../shared/rules/lists/lists.ts'
import { searchField } from '../../shared/ui/fields/search-field.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { each } from '../../shared/ui/lists/each.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { ListChoice } from '../core/lists/list-choice.ts'
import { type Direction, sortButton } from '../core/lists/list-controls.ts'
import { ListFilter } from '../core/lists/list-filter.ts'
import type { View } from '../core/views.ts'
import { toneOf } from './tones.ts'

/** All estimates with what became of them. */
export const proposalsView: View = {
  follows: null,
  draw: (host) => render(view(), host),
  opened: () => {
    // Each opening starts the list from its beginning. The reload is not awaited and is skipped
    // while a part is still missing.
    list.toTop()
    // Customers answer at any time.
    if (!isPartMissing()) void loadProposals()
  },
}

/**
 * The view above uses this constant and the filter only inside its functions, so those must not
 * run before the module has finished loading.
 */
const list = new ListChoice(18, { query: '', direction: 'desc' as Direction })
const filter = new ListFilter(list, {
  label: 'Filter proposals',
  values: PROPOSAL_STATUSES,
  storedAs: 'tovrena.proposals.filter',
})

function view(): TemplateResult {
  const found = filterProposals(PROPOSALS, { query: list.now.query })
  // Counted after the search but before the status filter, so the chips tell how many matches each
  // status would give. If a search finds 7 proposals and 3 are approved, choosing that status
  // leaves 3 cards while the other chips keep their numbers.
  const counts = countProposals(found)
  return html`${pageHead({
    title: 'Proposals',
    filters: html`${searchField({
      id: 'proposals-search',
      label: 'Search proposals',
      placeholder: 'Search number, customer or service',
      value: list.now.query,
      onInput: list.search,
    })}
    ${sortButton('proposals-sort', list.now.direction, (direction) => list.change({ direction }))}
    ${filter.chips((status) => onceAllIsThere(counts[status]))}`,
  })}
  ${missingNotice('proposals')} ${cards(filterProposals(found, { status: filter.now }))}`
}

function cards(found: ProposalRecord[]): TemplateResult {
  if (!found.length) {
    // It may be among those that are on their way.
    if (isPartMissing()) return html``
    // This point is reached only when nothing is left to show, so if there are any proposals at
    // all, the search or the filter must have hidden them.
    const isNarrowed = PROPOSALS.length > 0
    // The button needs both the permission and an installed editor; without either one, the empty
    // list shows only its text.
    const create = canDo('proposals', 'create') && screens.openNewEstimate
    return emptyState({
      id: 'proposals-empty',
      icon: 'estimate',
      title: isNarrowed ? 'No proposals match this filter' : 'No proposals yet',
      isNarrowed,
      button: isNarrowed || !create ? undefined : { label: 'New proposal', icon: 'plus', onPress: create },
    })
  }
  // Sorting comes before the cut, so the first cards are the first of the whole result. The full
  // count goes to the control for showing more.
  const sorted = sortProposals(found, list.now.direction)
  return html`<div class="card-grid" id="proposals-list" ${stepped('Proposals')}>${each(list.first(sorted), card)}</div>
    ${list.more(sorted.length, 'proposals')}`
}

function card(estimate: ProposalRecord): TemplateResult {
  const { id, proposalNumber, serviceDescription, status, customer, price, createdDate, validUntil } = estimate
  const tone = toneOf(status)
  const job = findJob(estimate.convertedToJobId)
  // Missing facts become falsy entries and are dropped when joined, so a proposal without an end
  // date or job shows its creation day with no stray separators.
  const facts = [
    `Created ${formatListDate(businessToday(createdDate))}`,
    validUntil && `Valid until ${formatListDate(validUntil)}`,
    job && `Job #${job.jobNumber}`,
  ]
  return html`<article class="jc badge-${tone}">
    <div class="jc-line">
      <button
        type="button"
        class="jc-title"
        aria-label=${[proposalNumber, serviceDescription, customer.name].filter(Boolean).join(', ')}
        @click=${() => screens.openEstimate?.(id)}
      >
        <span class="jc-number">${proposalNumber}</span> ${serviceDescription}
      </button>
      ${badge(status, tone)}
    </div>
    <div class="jc-line">
      <span class="jc-customer">${customer.name}</span>
      <span class="jc-amount">${fmt(price)}</span>
    </div>
    <div class="jc-line jc-facts">
      <span>${facts.filter(Boolean).join(' · ')}</span>
      ${proposalExpired(estimate, businessToday()) ? badge('Expired', 'danger') : nothing}
    </div>
  </article>`
}
