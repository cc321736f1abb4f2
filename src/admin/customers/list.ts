/*
 * Draws the admin's list of customers with its search, stage menu, export and refresh. The choice
 * in list and the records in the store decide what is seen: choose finds the matching customers,
 * latest first, and the table works out money and stage for just the rows it shows. While part of
 * the data is still missing, counts and sums are held back and the list does not claim to be
 * empty.
 */
import './list.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { UNREACHABLE } from '../../shared/business/answers.ts'
import { readCustomers } from '../../shared/business/customers.ts'
import { formatListDate } from '../../shared/business/formats.ts'
import { fmt } from '../../shared/business/money.ts'
import { isPartMissing, missingNotice, onceAllIsThere } from '../../shared/business/part-missing.ts'
import { canDo, isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { CUSTOMERS, JOBS, oncePerChange } from '../../shared/business/store.ts'
import { telHref } from '../../shared/rules/jobs/job.ts'
import { customerFinder, jobsByCustomer, type Stage } from '../../shared/rules/lists/lists.ts'
import { formatPhoneUS } from '../../shared/rules/values/phone.ts'
import { firstLetters } from '../../shared/rules/values/text.ts'
import { searchField } from '../../shared/ui/fields/search-field.ts'
import { menuButton } from '../../shared/ui/layers/menu-button.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { avatar } from '../../shared/ui/lists/avatar.ts'
import { dataTable } from '../../shared/ui/lists/data-table.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { mailAddress } from '../../shared/ui/lists/mail-address.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { ListChoice } from '../core/lists/list-choice.ts'
import { STAGE_LABEL, stageBadge } from '../core/lists/stage-badge.ts'
import { loadAllData, readChanges } from '../core/loader.ts'
import { knownStage, knownStages, ownJobsNotice } from '../core/own-jobs.ts'
import type { View } from '../core/views.ts'
import { exportCustomers } from './export.ts'
import { type CustomerChoice, historyOf, type ListedCustomer, latestFirst, listedCustomers } from './listed.ts'

/** Every customer of the business, whoever was busy with them last first. */
export const customersView: View = {
  follows: null,
  draw: (host) => render(view(), host),
  opened: () => list.toTop(),
}

/**
 * Kept outside the view, so the stage and the search text outlast each draw.
 */
const list = new ListChoice<CustomerChoice>(25, { stage: 'all', query: '' })

/**
 * Kept apart from the finder because the table needs the jobs of a customer too.
 */
const jobsOf = oncePerChange(() => jobsByCustomer(JOBS))
/**
 * Sorting comes before finding, so whatever is found is in order already. A new search text only
 * calls the finder again and need not sort all customers anew.
 */
const choose = oncePerChange(() => customerFinder(latestFirst(listedCustomers(CUSTOMERS), JOBS), jobsOf()))

function view(): TemplateResult {
  // These are all matches, not just the rows shown; the count on the stage button and the choice
  // between table and empty state depend on that.
  const found = choose()(list.now)
  return html`${pageHead({
    title: 'Customers',
    filters: html`${searchField({
      id: 'customers-search',
      label: 'Search customers',
      placeholder: 'Search name, phone or email',
      value: list.now.query,
      onInput: list.search,
    })}
    ${stageButton(found.length)} ${isOwnerRole() ? exportButton() : nothing} ${refreshButton()}`,
  })}
  ${missingNotice('customers')} ${ownJobsNotice()} ${found.length ? table(found) : empty()}`
}

const nameOfStage = (stage: CustomerChoice['stage']) => (stage === 'all' ? 'All' : STAGE_LABEL[stage])

const stageButton = (count: number) =>
  menuButton({
    id: 'customers-count',
    menuLabel: 'Customer stage',
    content: html`<span><span class="cl-stage">${nameOfStage(list.now.stage)}</span> <strong>${onceAllIsThere(count)}</strong></span
      >${icon('chev', 'sm')}`,
    items: (['all', ...knownStages()] as const).map((stage) => ({
      label: nameOfStage(stage),
      checked: stage === list.now.stage,
      onPick: () => list.change({ stage }),
    })),
  })

/**
 * Hands over the choice and not the rows on the page. It is disabled while data is missing, since
 * a file made then could lack customers.
 */
const exportButton = () => html`<button
  type="button"
  id="customers-export"
  class="btn push"
  ?disabled=${isPartMissing()}
  @click=${() => exportCustomers(list.now)}
>
  ${icon('download', 'sm')}Export
</button>`

const refreshButton = () => html`<button
  type="button"
  id="customers-refresh"
  class="btn btn-icon"
  aria-label="Refresh customers"
  @click=${busyClick(refresh)}
>
  ${icon('refresh')}
</button>`

/** What is shown, and what changed: a large business is long to read. */
async function refresh(): Promise<void> {
  // With gaps in the data, reading single customers anew would not fill them, so everything is
  // loaded instead.
  if (isPartMissing()) return loadAllData()
  // Taken before the reading starts, in the same way as the table picks its rows, so it is the
  // visible customers that are read.
  const shown = list.first(choose()(list.now)).map(({ id }) => id)
  try {
    // Both run side by side, and the first failure leads to the message. The other one is not
    // stopped by it and may still bring its changes.
    await Promise.all([readCustomers(shown), readChanges()])
  } catch (error) {
    console.warn('[customers] not read anew:', error)
    showToast(UNREACHABLE, 'error')
  }
}

function table(found: readonly ListedCustomer[]): TemplateResult {
  const rows = list.first(found).map((customer) => {
    const { jobs, spent } = historyOf(customer, jobsOf())
    // The stage has to come after the spread, because it replaces the stored one with what is
    // known from the jobs. It can be null, and the column then shows a dash once all data is
    // there.
    return { ...customer, spent, stage: knownStage(customer, jobs) }
  })
  // Taken from the rows themselves, as their stage and money differ from those of a listed
  // customer.
  type Row = (typeof rows)[number]
  return html`<div class="lists-grid" id="customers-list">
      ${dataTable<Row>({
        label: 'Customers',
        rows,
        keyOf: ({ id }) => id,
        onOpen: ({ id }) => screens.openCustomer?.(id),
        columns: [
          { label: 'Name', cell: nameCell },
          { label: 'Email', cell: ({ email }) => (email ? mailAddress(email) : nothing) },
          { label: 'Phone', cell: ({ phone }) => (phone ? phoneLink(phone) : nothing) },
          { label: 'Money', cell: ({ spent }) => onceAllIsThere(spentLine(spent)) },
          { label: 'Stage', cell: ({ stage }) => (stage ? stageBadge(stage) : onceAllIsThere('—')) },
        ],
      })}
    </div>
    ${list.more(found.length, 'customers')}`
}

/**
 * Without a known stage the name gets no stage class, and a name that yields no letters gets a
 * question mark.
 */
const nameCell = ({ name, stage }: { name: string; stage: Stage | null }) =>
  html`<span class="cl-name ${stage ? `stage-${stage}` : ''}"
    >${avatar({ name, letters: firstLetters(name) || '?' })}<span>${name}</span></span
  >`

/**
 * A number that can't be dialled is still shown, but the link then has no href at all.
 */
const phoneLink = (phone: string) =>
  html`<a class="cl-phone" href=${telHref(phone) ?? nothing}>${formatPhoneUS(phone)}</a>`

const spentLine = ({ amount, since }: { amount: number; since: Date | null }) =>
  html`${fmt(amount)} spent${since ? ` since ${formatListDate(since)}` : nothing}`

/**
 * The order of the checks matters: missing data comes first, then a choice that matches nobody,
 * and only then a business without customers.
 */
function empty(): TemplateResult {
  // They may be among those who are on their way.
  if (isPartMissing()) return html``
  // Customers exist, so it must be the stage or the search that leaves none.
  if (CUSTOMERS.length) {
    return emptyState({
      id: 'customers-empty',
      icon: 'users',
      title: 'No customers match this filter',
      isNarrowed: true,
    })
  }
  // Held in a constant so that the check below still counts when the button is pressed. The call
  // passes nothing on, so the form opens without a prefilled phone.
  const { openNewCustomer } = screens
  return emptyState({
    id: 'customers-empty',
    icon: 'users',
    title: 'No customers yet',
    button:
      openNewCustomer && canDo('customers', 'create')
        ? { label: 'New customer', icon: 'plus', onPress: () => openNewCustomer() }
        : undefined,
  })
}
