/*
 * Draws the customer card of the job page: name and stage, contact, phone, email and place, each
 * as a row, then the on-my-way button. A row whose fact is missing gives nothing and so leaves no
 * gap. The card goes through the shared editable card, which is handed the customer editor along
 * with the function that draws these rows. The leave callback is passed down to the rows that can
 * take the user elsewhere.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  jobContactRow,
  jobEmail,
  jobPhone,
  jobPlace,
  jobPlaceText,
  jobTextPhone,
  whyNoJobTexts,
} from '../../../shared/business/job-view.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { findCustomer, JOBS } from '../../../shared/business/store.ts'
import { copyText } from '../../../shared/platform/clipboard.ts'
import { telHref } from '../../../shared/rules/jobs/job.ts'
import { type JobPlace, mapsUrl } from '../../../shared/rules/jobs/place.ts'
import { formatPhoneUS } from '../../../shared/rules/values/phone.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { avatar } from '../../../shared/ui/lists/avatar.ts'
import { mailAddress } from '../../../shared/ui/lists/mail-address.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { knownStage } from '../../core/own-jobs.ts'
import { customerEditor } from '../customer-editor.ts'
import { editableCard } from '../editable-card.ts'
import { onMyWayButton } from '../on-my-way.ts'
import { textButton } from '../text-menu.ts'

/** Who the job is for, how to reach them, and the way there. */
export function customerCard(job: JobRecord, leave: () => void): TemplateResult {
  return editableCard(customerEditor, job, { title: 'Customer', level: 3 }, () => {
    const facts = [contact(job), phone(job, leave), email(job), place(job)]
    return html`${rows([customer(job, leave), ...facts])} ${onMyWayButton(job)}`
  })
}

function customer(job: JobRecord, leave: () => void): TemplateResult {
  const { customerId } = job
  // A job linked to a customer whose name is empty reads "Customer"; only a job with neither reads
  // "No customer yet".
  const name = job.customer.name || (customerId ? 'Customer' : 'No customer yet')
  const { openCustomer } = screens
  // The name can be clicked only if there is a customer, the screen for it is registered and the
  // person may view customers.
  const mayOpen = customerId && openCustomer && canDo('customers', 'view')
  const open = () => {
    // The job page is left before the customer's screen opens, not after, so that leaving can't
    // act on the new screen.
    leave()
    // The id is certain here, because this function is handed to the row only when mayOpen holds.
    openCustomer?.(customerId!)
  }
  return row({
    lead: avatar({ name }),
    title: html`<span class="jp-customer">${name}</span>`,
    sub: stageOf(job),
    onOpen: mayOpen ? open : undefined,
  })
}

/** Told by the customer's jobs, unless somebody chose it; so it waits until all jobs are there. */
function stageOf({ customerId }: JobRecord): TemplateResult | undefined {
  const record = findCustomer(customerId)
  const stage = record && knownStage(record, JOBS)
  return stage ? html`<span class="jp-stage">${stage}</span>` : undefined
}

function contact(job: JobRecord): TemplateResult | typeof nothing {
  const person = jobContactRow(job)
  // Joins only what is there: a name without a role but with texts refused gives "name · No
  // texts". With no part left there is no row.
  const about = [person?.name, person?.role, person?.no_texts && 'No texts'].filter(Boolean).join(' · ')
  return about ? row({ label: 'Contact', title: about }) : nothing
}

/**
 * The row depends on whether the number can be dialed, not on whether one is stored. The text
 * button has its own condition, so a number may be there to call but not to text; the line below
 * it then gives the reason, if there is one.
 */
function phone(job: JobRecord, leave: () => void): TemplateResult | typeof nothing {
  const number = jobPhone(job)
  const call = telHref(number)
  if (!call) return nothing
  return row({
    label: 'Phone',
    title: formatPhoneUS(number),
    sub: whyNoJobTexts(job) ?? undefined,
    actions: html`<a class="btn btn-icon" id="jd-call" href=${call} aria-label="Call customer">${icon('phone')}</a>
      ${jobTextPhone(job) ? textButton(job, leave) : nothing}`,
  })
}

function email(job: JobRecord): TemplateResult | typeof nothing {
  const address = jobEmail(job)
  if (!address) return nothing
  return row({
    label: 'Email',
    title: mailAddress(address),
    actions: html`<a class="btn btn-icon" href="mailto:${address}" aria-label="Email customer">${icon('mail')}</a>`,
  })
}

function place(job: JobRecord): TemplateResult | typeof nothing {
  const where = jobPlace(job)
  const isShop = where.kind === 'shop'
  // A job at the shop keeps its row even without an address, since the place itself is worth
  // telling. Any other job needs an address.
  if (!isShop && !where.address) return nothing
  return row({
    label: isShop ? 'Shop' : 'Address',
    title: jobPlaceText(job),
    actions: where.address ? placeActions(where) : undefined,
  })
}

/**
 * Drawn only where there is an address to copy. If no map link can be made from the place, lit
 * leaves out the href attribute altogether instead of writing "null" into it.
 */
const placeActions = (where: JobPlace) => html`<a
    class="btn btn-icon"
    href=${mapsUrl(where) ?? nothing}
    target="_blank"
    rel="noopener"
    aria-label="Open in Maps"
  >
    ${icon('nav')}
  </a>
  <button type="button" class="btn btn-icon" aria-label="Copy address" @click=${() => copyAddress(where.address)}>
    ${icon('copy')}
  </button>`

/**
 * The outcome comes back as a value, and the person is told either way, as a copy can't be seen on
 * the page.
 */
async function copyAddress(address: string): Promise<void> {
  const isCopied = await copyText(address)
  showToast(isCopied ? 'Address copied' : 'Could not copy the address', isCopied ? 'success' : 'error')
}
