/*
 * Draws the searchable list of customers, made from the jobs at hand and the people noted on this
 * phone. Each drawing first brings the book up to date with the jobs, then sums up, filters and
 * renders. Typing in the search changes a variable of the module and calls changed(), which leads
 * back to draw.
 */
import { unseen } from '../../shared/business/unseen.ts'
import { rights } from '../rights.ts'
import './customers.css'
import { html, render, type TemplateResult } from 'lit-html'
import { changed, JOBS } from '../../shared/business/store.ts'
import { filterCustomers } from '../../shared/rules/lists/list-customers.ts'
import { formatPhoneUS } from '../../shared/rules/values/phone.ts'
import type { View } from '../../shared/shell/views.ts'
import { searchField } from '../../shared/ui/fields/search-field.ts'
import { avatar } from '../../shared/ui/lists/avatar.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { formatCurrency } from '../format.ts'
import { openAddCustomer } from './add-customer.ts'
import { type CustomerSummary, getAllCustomerSummaries, seedCustomerProfilesFromJobs } from './book.ts'
import { openCustomerProfile } from './profile.ts'

/**
 * Kept outside the view, so the search outlasts each redraw.
 */
let customerSearchTerm = ''

/** Whom the person works for these days, and whom they noted down. */
export const customersView: View = {
  follows: null,
  draw(host) {
    // Must come before the summaries, which also list profiles without jobs. Repeating it at each
    // drawing is harmless: a text that a job has brought once is not taken again, so edits and
    // deletions stay.
    seedCustomerProfilesFromJobs(JOBS)
    const found = filterCustomers(getAllCustomerSummaries(JOBS), { query: customerSearchTerm })
    render(
      html`<h1 class="sr-only">Customers</h1>
        <div class="cb-head">
          ${searchField({
            id: 'customer-search-input',
            label: 'Search customers',
            placeholder: 'Search customers...',
            value: customerSearchTerm,
            onInput: (text) => {
              customerSearchTerm = text
              changed()
            },
          })}
          <button type="button" id="add-customer-btn" class="btn btn-primary" @click=${openAddCustomer}>
            + Add Customer
          </button>
        </div>
        <div id="customers-list" class="stack-3 cb-list" ${stepped('Customers')}>
          ${found.length ? rows(found.map(entry)) : emptyState({ icon: 'users', title: unseen('jobs') || 'No customers found.', isNarrowed: customerSearchTerm !== '' })}
        </div>`,
      host,
    )
  },
}

/**
 * Parts that are empty or not allowed drop out together with their dots. Two jobs worth 120.5 read
 * "2 job(s) · $120.50 spent" after the phone number, and end at "2 job(s)" for somebody without
 * the right to see amounts.
 */
const entry = ({ key, name, phone, jobsCount, totalSpent }: CustomerSummary): TemplateResult =>
  row({
    lead: avatar({ name }),
    title: name,
    sub: [formatPhoneUS(phone), `${jobsCount} job(s)`, rights().viewFinancials && `${formatCurrency(totalSpent)} spent`]
      .filter(Boolean)
      .join(' · '),
    // The same key that the summary was grouped by, so the page finds the same profile and jobs.
    onOpen: () => openCustomerProfile(key),
  })
