/*
 * Draws a sample customers page into the element with the id pt-page. Everything a person can
 * change on it is kept in one object, now, and page builds the whole template from that object on
 * each draw. Controls report a pick through callbacks that call change, which merges the new value
 * into now and draws again. The search text and the filter decide which customers are listed.
 * lit-html compares each draw with the last one and touches only what differs, so drawing it all
 * again is cheap.
 */
import { html, render, type TemplateResult } from 'lit-html'
import { searchField } from '../shared/ui/fields/search-field.ts'
import { segmented } from '../shared/ui/fields/segmented.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { avatar, avatars } from '../shared/ui/lists/avatar.ts'
import { badge } from '../shared/ui/lists/badge.ts'
import { card } from '../shared/ui/lists/card.ts'
import { emptyState } from '../shared/ui/lists/empty-state.ts'
import { filters } from '../shared/ui/lists/filters.ts'
import { row, rows } from '../shared/ui/lists/row.ts'
import { stats } from '../shared/ui/lists/stat.ts'
import { tabs } from '../shared/ui/lists/tabs.ts'
import { icon } from '../shared/ui/page/icons.ts'
import { pageHead } from '../shared/ui/page/page-head.ts'

/** A page as screens put it together: tabs, head, figures, a list and what else stands on it. */

const CUSTOMERS = [
  { name: 'Maya Torres', about: '2022 Rivian R1S', owed: '$349.00', stage: 'New' },
  { name: 'Harbor Fleet Services', about: '6 vans · Port Ellery', owed: '$540.00', stage: 'Existing' },
  { name: 'Owen Pratt', about: '2019 Porsche 911 Carrera', owed: '', stage: 'Lead' },
]

/** What the page is put together from. */
export const PARTS = [tabs, pageHead, searchField, filters, segmented, stats, rows, row, avatar, avatars, card, badge]

/** The palette that the team's colours come from. */
const TEAM = [
  ['Olivia Hart', '#FF8C00'],
  ['Marcus Bell', '#104872'],
  ['Tessa Ruiz', '#1D9E75'],
  ['Theo Grant', '#a855f7'],
  ['Ana Silva', '#e11d48'],
  ['Ben Ito', '#0ea5e9'],
  ['Cleo Park', '#84cc16'],
  ['Dan Wu', '#f59e0b'],
].map(([name, colour]) => ({ name, colour }))

/**
 * Changed in place and never replaced, so callbacks made in an earlier draw still read the current
 * values. The filter value 'all' is not a stage; customers tests for it by name.
 */
const now = { tab: 'team', filter: 'all', order: 'name', search: '' }

/**
 * Takes only the keys that change, and the rest keep their values: change({ tab: 'schedule' })
 * leaves search and filter as they were. The redraw runs before this returns.
 */
function change(to: Partial<typeof now>): void {
  Object.assign(now, to)
  drawPage()
}

/**
 * Returns a handler instead of showing the toast itself. Called directly inside a template,
 * showToast would run while the page is being drawn, not on the click.
 */
const say = (text: string) => () => showToast(text)

/**
 * A customer has to pass both tests. The search looks at the name only and ignores case; the
 * filter must equal the stage exactly, so the filter values in page have to be spelled like the
 * stages in CUSTOMERS. Searching "har" under 'all' leaves Harbor Fleet Services; under 'Lead' it
 * leaves nobody and the empty state appears.
 */
function customers(): TemplateResult {
  const found = CUSTOMERS.filter(
    ({ name, stage }) =>
      name.toLowerCase().includes(now.search.toLowerCase()) && (now.filter === 'all' || stage === now.filter),
  )
  if (!found.length) {
    // Either the search or the filter may have hidden everyone, so the button resets both, in one
    // call and therefore one redraw.
    return emptyState({
      icon: 'users',
      title: 'No customers found',
      hint: 'Nobody matches this search and these filters.',
      button: { label: 'Show all customers', onPress: () => change({ search: '', filter: 'all' }) },
    })
  }
  // A customer who owes nothing gets the badge without a money span before it. Only the stage New
  // is accented.
  return rows(
    found.map(({ name, about, owed, stage }) =>
      row({
        lead: avatar({ name }),
        title: name,
        sub: about,
        end: html`${owed ? html`<span class="money">${owed}</span>` : ''}${badge(stage, stage === 'New' ? 'accent' : 'neutral')}`,
        onOpen: say(name),
      }),
    ),
  )
}

/**
 * The closing tags are broken across lines so that no whitespace, and thus no gap, comes between
 * the two links. They hold nothing but an icon, so aria-label gives them their name.
 */
const contact = () =>
  card(
    {
      title: 'Maya Torres',
      actions: html`<button type="button" class="btn btn-text" @click=${say('Edit')}>Edit</button>`,
    },
    rows([
      row({
        label: 'Mobile',
        title: '(732) 555-0151',
        actions: html`<a class="btn btn-icon" href="tel:7325550151" aria-label="Call Maya Torres">${icon('phone')}</a
          ><a class="btn btn-icon" href="sms:7325550151" aria-label="Text Maya Torres">${icon('message')}</a>`,
      }),
      row({
        label: 'Email',
        title: 'maya.torres@example.com',
        actions: html`<a class="btn btn-icon" href="mailto:maya.torres@example.com" aria-label="Write to Maya Torres"
          >${icon('mail')}</a
        >`,
      }),
      row({ label: 'Gate code', title: '4471, then the second door on the left' }),
    ]),
  )

/**
 * Shows three sorts of row: one with a plain value, one that runs a handler, and one that is a
 * link. Here lead is an icon's name, while customers passes a whole avatar.
 */
const settings = () =>
  card(
    { title: 'Settings' },
    rows([
      row({ title: 'Language', end: 'English' }),
      row({ lead: 'shop', title: 'Shops and travel fee', sub: 'Main Street Shop, Harbor Bay', onOpen: say('Shops') }),
      row({ lead: 'link', title: 'Terms of Service', href: 'https://example.com/terms', newTab: true }),
    ]),
  )

/**
 * The 8 in the badge is written out and has to change along with the length of TEAM.
 */
const people = () =>
  card(
    { title: 'Team colours', actions: badge('8 people') },
    html`<div class="beside">${TEAM.map((person) => avatar({ ...person, alone: true }))} ${avatars(TEAM)}</div>`,
  )

/**
 * Controls get their value from now on each draw, so they show the state and not a copy of their
 * own. The filter counts are literals that must agree with CUSTOMERS: 1 + 1 + 1 gives the 3 under
 * All. The count in the head is the full length of the list, which a search doesn't narrow.
 */
function page(): TemplateResult {
  return html`${tabs({
    label: 'Customers and team',
    value: now.tab,
    onPick: (tab) => change({ tab }),
    tabs: [
      { value: 'team', label: 'Customers' },
      { value: 'schedule', label: 'Schedule' },
      { value: 'times', label: 'Timesheets', count: 3 },
    ],
  })}
  ${pageHead({
    title: 'Customers',
    count: CUSTOMERS.length,
    actions: html`<button type="button" class="btn">${icon('download')}Export</button>
      <button type="button" class="btn">${icon('plus')}New customer</button>`,
    filters: html`${searchField({
      label: 'Search customers',
      placeholder: 'Name, phone, car',
      value: now.search,
      onInput: (search) => change({ search }),
    })}
    ${filters({
      label: 'Filter customers',
      value: now.filter,
      onPick: (filter) => change({ filter }),
      filters: [
        { value: 'all', label: 'All', count: 3 },
        { value: 'Lead', label: 'Leads', count: 1 },
        { value: 'New', label: 'New', count: 1 },
        { value: 'Existing', label: 'Existing', count: 1 },
      ],
    })}
    ${segmented({
      label: 'Order',
      value: now.order,
      className: 'push',
      onPick: (order) => change({ order }),
      segments: [
        { value: 'name', label: 'Name' },
        { value: 'spent', label: 'Spent' },
      ],
    })}`,
  })}
  ${stats([
    { label: 'Revenue', value: html`<span class="money">$11,059.57</span>`, note: '▲ 225% vs previous' },
    { label: 'Jobs completed', value: 44 },
    { label: 'Past due', value: html`<span class="money">$540.00</span>`, note: '2 invoices', tone: 'danger' },
    { label: 'New customers', value: 1, note: '▼ 91% vs previous' },
  ])}
  <div class="pt-page-list">${customers()}</div>
  <div class="pt-columns">${contact()} ${settings()} ${people()}</div>`
}

/**
 * The element must already be in the document, since the assertion below hides a null from the
 * type checker. Later calls on the same element update what is there instead of building it anew.
 */
export function drawPage(): void {
  render(page(), document.getElementById('pt-page')!)
}
