/*
 * Opens a sheet that shows one customer: ways to reach them, contacts, vehicles, notes and jobs.
 * It holds on to the id, not the record, so every drawing looks the customer up anew, and changes
 * in the store redraw the sheet until it is closed. Editing a customer, opening a job and starting
 * a new one are left to the functions in `screens`; where the one for editing or for a new job is
 * not set, its button is left out. Small builders bring all facts into the same form of row.
 */
import './customer-card.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { customerName } from '../../shared/business/customers.ts'
import { formatListDate } from '../../shared/business/formats.ts'
import { jobTitle } from '../../shared/business/job-view.ts'
import { fmt } from '../../shared/business/money.ts'
import { canDo } from '../../shared/business/person.ts'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { isRestMissing, onceAllIsThere, restNotice } from '../../shared/business/rest.ts'
import { screens } from '../../shared/business/screens.ts'
import { findCustomer, JOBS, onChange } from '../../shared/business/store.ts'
import type { Row } from '../../shared/platform/database.ts'
import { formatPhoneUS } from '../../shared/rules/customer-key.ts'
import { smsHref, telHref } from '../../shared/rules/job.ts'
import { customerJobs, sortJobs } from '../../shared/rules/lists.ts'
import { mapsUrl } from '../../shared/rules/place.ts'
import { listOf, objectOf, textOf } from '../../shared/rules/stored.ts'
import { label } from '../../shared/rules/vehicle-info.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { emptyState } from '../../shared/ui/empty-state.ts'
import { icon } from '../../shared/ui/icons.ts'
import { row, rows } from '../../shared/ui/row.ts'
import { statusBadge } from '../core/status-badge.ts'

/** A customer at a glance: how to reach them, what they drive and what was done for them. */
export function openCustomer(customerId: string): void {
  // Whoever may not view customers gets no sheet and no message.
  if (!canDo('customers', 'view')) return
  const body = () => {
    // The customer can vanish while the sheet is open, for instance when the store changes. The
    // next redraw then shows the notice instead of the card.
    const customer = findCustomer(customerId)
    return customer ? card(customer, openJob, newJob) : gone
  }
  const sheet = TovrenaEditSheet.open({
    title: nameOf(customerId),
    className: 'customer-card',
    body,
    // The arrow function matters: `stop` is a constant declared further down, and naming it
    // directly here would throw. It is read only when the sheet closes, which also ends the
    // redraws.
    onClose: () => stop(),
  })
  sheet.setFooterHidden(true)
  const stop = onChange(() => {
    // The title stands outside the body, so a changed name needs its own update beside the redraw.
    sheet.setTitle(nameOf(customerId))
    sheet.redraw()
  })

  function openJob(job: JobRecord): void {
    // The job page lies below sheets.
    sheet.close()
    screens.openJob?.(job.id)
  }

  function newJob(): void {
    sheet.close()
    screens.openNewJob?.({ customerId })
  }
}

const nameOf = (customerId: string) => customerName(findCustomer(customerId))

const gone = emptyState({
  icon: 'user',
  title: 'This customer is no longer here',
  hint: 'The record was deleted or could not be loaded.',
})

function card(customer: CustomerRecord, openJob: (job: JobRecord) => void, newJob: () => void): TemplateResult {
  const jobs = sortJobs(customerJobs({ id: customer.id, email: customer.email }, JOBS))
  // The business name gets its own line only beside a different full name; equal names, or a
  // business name alone, add none. "No jobs yet." waits until nothing is missing from the store,
  // since an empty list proves nothing before that.
  return html`
    ${customer.full_name && customer.business_name && customer.business_name !== customer.full_name ? html`<p>${customer.business_name}</p>` : nothing}
    ${
      screens.openEditCustomer && canDo('customers', 'update')
        ? html`<button type="button" class="btn btn-block" @click=${() => screens.openEditCustomer?.(customer.id)}>
            ${icon('edit', 'sm')} Edit customer
          </button>`
        : nothing
    }
    ${section('Contact', [...reach(customer), ...customer.contacts.map(contact)])}
    ${section('Vehicles', customer.vehicles.map(vehicle))}
    ${customer.notes?.trim() ? html`<section><h3 class="fld-label">Notes</h3><p class="cc-notes">${customer.notes.trim()}</p></section>` : nothing}
    <section>
      <h3 class="fld-label">Jobs <span class="chip-count">${onceAllIsThere(jobs.length)}</span></h3>
      ${restNotice('jobs')}
      ${
        jobs.length
          ? rows(jobs.map((job) => jobRow(job, openJob)))
          : isRestMissing()
            ? nothing
            : html`<p class="cc-quiet">No jobs yet.</p>`
      }
      ${
        screens.openNewJob && canDo('jobs', 'create')
          ? html`<button type="button" class="btn btn-block cc-new-job" @click=${newJob}>${icon('plus', 'sm')} New job</button>`
          : nothing
      }
    </section>
  `
}

/**
 * Without entries the heading is left out too, so no title stands above an empty list.
 */
function section(title: string, entries: TemplateResult[]): TemplateResult | typeof nothing {
  if (!entries.length) return nothing
  return html`<section><h3 class="fld-label">${title}</h3>${rows(entries)}</section>`
}

/** The main entry of each kind stands in its own column, further ones in a list that may repeat it. */
function reach(customer: CustomerRecord): TemplateResult[] {
  const phones = entries(customer.phone, customer.phones, 'number', 'Phone')
  const emails = entries(customer.email, customer.emails, 'email', 'Email')
  const addresses = entries(customer.address, customer.addresses, 'address', 'Address')
  return [
    ...phones.map(({ value, name }) => phoneRow(value, name)),
    ...emails.map(({ value, name }) =>
      fact(
        value,
        name,
        html`<a class="btn btn-icon" href="mailto:${value}" aria-label="Email ${value}">${icon('mail')}</a>`,
      ),
    ),
    ...addresses.map(({ value, name }) =>
      fact(
        value,
        name,
        html`<a
          class="btn btn-icon"
          href=${mapsUrl({ kind: 'field', name: null, address: value })}
          target="_blank"
          rel="noopener"
          aria-label="Directions to ${value}"
          >${icon('nav')}</a
        >`,
      ),
    ),
  ]
}

/**
 * Merges the main value with the stored list, each text once. A `Map` keeps the place of a key
 * that is set again but takes the new name: with main '555' and a list of '555' labelled 'Work'
 * and '556' labelled 'Home', the result is '555' as 'Work', then '556' as 'Home'. Texts are
 * compared exactly, so the same number written in two ways gives two rows.
 */
function entries(main: string | null, more: unknown, key: string, kind: string): { value: string; name: string }[] {
  const found = new Map<string, string>()
  if (main) found.set(main, kind)
  for (const stored of listOf(more).map(objectOf)) {
    const value = textOf(stored[key])
    // Entries without a value are skipped, and one without a label is named after its kind.
    if (value) found.set(value, textOf(stored.label) || kind)
  }
  return Array.from(found, ([value, name]) => ({ value, name }))
}

function phoneRow(phone: string, about: string, texts = true): TemplateResult {
  // The text button needs both: the caller allows texts, and the number gives a link for them.
  const text = texts && smsHref(phone)
  const shown = formatPhoneUS(phone)
  return fact(
    shown,
    about,
    html`<a class="btn btn-icon" href=${telHref(phone) ?? ''} aria-label="Call ${shown}">${icon('phone')}</a>
      ${text ? html`<a class="btn btn-icon" href=${text} aria-label="Text ${shown}">${icon('message')}</a>` : nothing}`,
  )
}

function contact(person: Row<'customer_contacts'>): TemplateResult {
  // Empty parts and a false `no_texts` fall out before joining, so no separator is left over: a
  // name without a role, with texts refused, reads "name · No texts".
  const about = [person.name, person.role, person.no_texts && 'No texts'].filter(Boolean).join(' · ')
  // One row for each person: a phone takes precedence and the email is then not shown. Without a
  // phone the email becomes the title, and without both the name does.
  if (person.phone) return phoneRow(person.phone, about, !person.no_texts)
  return fact(person.email || person.name, about)
}

function vehicle(entry: Row<'vehicles'>): TemplateResult {
  const about = [entry.vehicle_type, entry.color, entry.license_plate].filter(Boolean).join(' · ')
  return row({ lead: 'car', title: label(entry), sub: about })
}

/** What it is stands above it, as on the job page. */
const fact = (title: string, label: string, actions?: TemplateResult) => row({ label, title, actions })

function jobRow(job: JobRecord, open: (job: JobRecord) => void): TemplateResult {
  // `undated` is asked first, so the date of a job that isn't scheduled never appears.
  return row({
    title: jobTitle(job),
    sub: `#${job.jobNumber} · ${job.undated ? 'Not scheduled yet' : formatListDate(job.date)}`,
    end: html`${fmt(job.total)}${statusBadge(job.status)}`,
    onOpen: () => open(job),
  })
}
