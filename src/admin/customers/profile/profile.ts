/*
 * Opens, draws and closes the full page about one customer. `openCustomer` sets the shared
 * `shown`, opens the page and starts a fresh read, while `draw` already shows what the store
 * holds. `draw` looks up the customer and jobs again each time and hands them as a `Profile` to
 * the current section, together with `goTo` and `leave`. The module keeps one page at a time, plus
 * the reason why a customer could not be read.
 */
import './profile.css'
import { html, type TemplateResult } from 'lit-html'
import { customerName, readCustomer } from '../../../shared/business/customers.ts'
import { type FullPage, type FullPageContent, openFullPage } from '../../../shared/business/full-page.ts'
import { canDo } from '../../../shared/business/person.ts'
import { screens } from '../../../shared/business/screens.ts'
import { findCustomer, JOBS } from '../../../shared/business/store.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { sortJobs } from '../../../shared/rules/lists/lists.ts'
import type { MenuItem } from '../../../shared/ui/layers/menu.ts'
import { menuButton } from '../../../shared/ui/layers/menu-button.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { placeholderRows } from '../../../shared/ui/lists/placeholder.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { addresses } from './addresses.ts'
import { history, showAllJobs } from './history.ts'
import { notes, notesSection } from './notes.ts'
import { overview } from './overview.ts'
import { type Profile, SECTIONS, type Section, shown } from './state.ts'
import { vehicles } from './vehicles.ts'

/** Everything about one customer. It opens from memory and stays on its customer through every reload. */

let page: FullPage | null = null
/** Why a customer who is not in memory can't be shown; empty while they are on their way. */
let problem = ''

/**
 * Can be called while a profile is open: `??=` then keeps the existing page and it begins again
 * with the new customer. Section and job filters are reset, so nothing chosen for the previous
 * customer carries over.
 */
export function openCustomer(customerId: string): void {
  if (!canDo('customers', 'view')) return
  // Must come before `shown` changes, because `notes` asks `shown` which customer is on display.
  notes.flush()
  Object.assign(shown, { customerId, section: 'overview' })
  showAllJobs()
  page ??= openFullPage({ className: 'pf', titleId: 'pf-title', closeLabel: 'Close customer', draw, onClose: forget })
  page.begin()
  // Not awaited, so the page appears at once; `read` handles its own failures.
  void read()
}

function forget(): void {
  page = null
  // The id is kept aside because `notes.leave` needs it after `shown` has been cleared. By then
  // `notes` already sees the customer as no longer shown.
  const { customerId } = shown
  shown.customerId = ''
  notes.leave(customerId)
}

/** A colleague may have changed something since the page loaded. */
async function read(): Promise<void> {
  // Remembered for the comparison after the wait.
  const { customerId } = shown
  problem = ''
  try {
    await readCustomer(customerId)
  } catch (error) {
    // Another customer may have been opened, or the profile closed, while this one was being read.
    // The late failure must not appear on the wrong page.
    if (shown.customerId !== customerId) return
    problem = messageOf(error)
    page?.redraw()
  }
}

/**
 * The profile closes before `next` runs, so the following screen doesn't open on top of it.
 */
function leave(next: () => unknown): void {
  page?.close()
  next()
}

/**
 * Typed by `Section`, so a section added to `SECTIONS` without a drawing function here fails to
 * compile.
 */
const DRAW: Record<Section, (profile: Profile) => unknown> = {
  overview,
  addresses,
  vehicles,
  history,
  notes: notesSection,
}

function draw(): FullPageContent {
  // Looked up by id at each drawing, so a record replaced in the store is picked up. A customer
  // not found there leads to the loading or error view.
  const customer = findCustomer(shown.customerId)
  if (!customer) return { head: title('Customer'), body: missing() }
  const jobs = sortJobs(JOBS.filter((job) => job.customerId === customer.id))
  const profile: Profile = { customer, jobs, goTo, leave }
  return {
    head: html`${title(customerName(customer))} ${moreButton(profile)}
      <div class="fp-below">${sectionButton()}</div>`,
    body: DRAW[shown.section](profile),
  }
}

const title = (name: string) => html`<h2 class="fp-title" id="pf-title">${name}</h2>`

function missing(): TemplateResult {
  // An empty `problem` means the read has not failed, so placeholders stand in for the content.
  if (!problem) return placeholderRows('Loading customer…')
  return emptyState({
    icon: 'user',
    title: 'This customer could not be opened.',
    hint: problem,
    button: {
      label: 'Try again',
      // `read` clears `problem` before it first waits, so the redraw right after it shows the
      // placeholders again instead of the old error. Swapping the two calls would leave the error
      // on display.
      onPress: () => {
        void read()
        page?.redraw()
      },
    },
  })
}

const sectionButton = () =>
  menuButton({
    id: 'pf-section-btn',
    className: 'pf-section',
    menuLabel: 'Sections',
    content: html`${SECTIONS[shown.section]}${icon('chev', 'sm')}`,
    items: Object.entries(SECTIONS).map(([section, label]) => ({
      label,
      current: section === shown.section,
      // `Object.entries` widens the keys to strings; they come from `SECTIONS`, so the cast holds.
      onPick: () => goTo(section as Section),
    })),
  })

/**
 * Does nothing once the page is closed. The scroll position is reset after the redraw, so a new
 * section starts at its top and not where the last one was left.
 */
function goTo(section: Section): void {
  if (!page) return
  shown.section = section
  page.redraw()
  page.root.querySelector('.fp-body')!.scrollTop = 0
}

function moreButton(profile: Profile): TemplateResult | undefined {
  const items = actions(profile)
  // No button at all rather than one that opens an empty menu.
  if (!items.length) return undefined
  return menuButton({ id: 'pf-more-btn', className: 'btn-icon', label: 'More actions', content: icon('more'), items })
}

/**
 * Each entry needs both its registered screen and the matching right. Editing keeps the profile
 * open, while the two job entries close it first through `leave`.
 */
function actions({ customer: { id }, leave }: Profile): MenuItem[] {
  const { openEditCustomer, openJobsOf, openNewJob } = screens
  const items: MenuItem[] = []
  if (openEditCustomer && canDo('customers', 'update'))
    items.push({ label: 'Edit customer', icon: 'edit', onPick: () => openEditCustomer(id) })
  if (openJobsOf && canDo('jobs', 'view'))
    items.push({ label: 'View Jobs', icon: 'jobs', onPick: () => leave(() => openJobsOf(id)) })
  if (openNewJob && canDo('jobs', 'create'))
    items.push({
      label: 'New Job for customer',
      icon: 'plus',
      onPick: () => leave(() => openNewJob({ customerId: id })),
    })
  return items
}
