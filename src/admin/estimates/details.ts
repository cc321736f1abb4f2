/*
 * Draws one estimate for reading, as lit-html templates: its state, what the customer answered,
 * the customer, the lines with their totals, and how long it is valid. `details` hands the stored
 * row to the helpers below, and each of them works its part out anew at every drawing, since
 * nothing is kept here between two drawings. Whether `accepted_at` is set decides much of it: the
 * notice on top, the badges of the optional lines and whether extras still get a row of their own.
 * The tax note comes from the job once there is one, and from the settings until then.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { linkTo } from '../../shared/business/customer-links.ts'
import { fmtUsd } from '../../shared/business/money.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { ProposalRecord } from '../../shared/business/records/estimate.ts'
import { findJob } from '../../shared/business/store.ts'
import { copyText } from '../../shared/platform/clipboard.ts'
import * as TovrenaEstimates from '../../shared/rules/invoices/estimates.ts'
import { isSignature } from '../../shared/rules/invoices/signature.ts'
import { telHref } from '../../shared/rules/jobs/job.ts'
import { num } from '../../shared/rules/values/cents.ts'
import { formatPhoneUS } from '../../shared/rules/values/phone.ts'
import { listOf } from '../../shared/rules/values/stored.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { mailAddress } from '../../shared/ui/lists/mail-address.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { type TotalRow, totalsBlock } from '../../shared/ui/lists/totals.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { toneOf } from './tones.ts'

const { dateText, items, lineName, state, STATES, totalOf } = TovrenaEstimates

type Stored = ProposalRecord['row']

/** What an estimate says, and what its customer answered. */
export function details(estimate: ProposalRecord): TemplateResult {
  const { row: stored, notes } = estimate
  const { name, phone, email } = estimate.customer
  // The state is asked for with the present moment, so the same row can read differently on a
  // later day without having been written to.
  const { label, slug } = STATES[state(stored, new Date())]
  return html`
    <p class="est-state">${badge(label, toneOf(slug))}</p>
    ${outcome(stored)}
    ${card(
      { title: 'Customer', level: 3 },
      rows([
        row({ label: 'Name', title: name || '—' }),
        row({ label: 'Phone', title: formatPhoneUS(phone) || '—', href: telHref(phone) ?? undefined }),
        row({
          label: 'Email',
          title: email ? mailAddress(email) : '—',
          href: email ? `mailto:${email}` : undefined,
        }),
        row({ label: 'Vehicle', title: estimate.vehicle || '—' }),
      ]),
    )}
    ${card({ title: stored.title || 'Items', level: 3 }, html`${lines(stored)} ${totals(stored)}`)}
    ${card(
      { label: 'Validity' },
      rows([
        row({ label: 'Valid until', title: dateText(stored.valid_until) }),
        row({
          label: 'Sent',
          title: stored.sent_at ? dateText(stored.sent_at) : 'Not yet',
          actions: stored.sent_at && stored.public_token ? copyButton(stored.public_token) : undefined,
        }),
        notes ? row({ label: 'Notes for the customer', title: html`<span class="est-text">${notes}</span>` }) : nothing,
      ]),
    )}
  `
}

/**
 * At most one notice. An approval is looked for first and by its own column, so it is shown
 * whatever `state` says about the dates.
 */
function outcome(stored: Stored): TemplateResult | typeof nothing {
  if (stored.accepted_at) return approval(stored)
  const now = state(stored, new Date())
  if (now === 'declined') {
    // Date and reason bring their own space or dash along, so that a missing one leaves nothing
    // behind: without both, it reads just “Declined”.
    const when = stored.declined_at ? ` ${dateText(stored.declined_at)}` : ''
    const reason = stored.decline_reason ? ` — “${stored.decline_reason}”` : ''
    return noticeBar({ text: html`<strong>Declined${when}</strong>${reason}` })
  }
  if (now !== 'expired') return nothing
  const text = html`<strong>Expired ${dateText(stored.valid_until)}.</strong> Change “Valid until” and send it again.`
  return noticeBar({ icon: 'clock', text })
}

function approval(stored: Stored): TemplateResult {
  // Shows the total that was stored with the approval instead of adding the lines up again. A
  // deposit of zero reads like none at all.
  const { accepted_at, accepted_total, deposit_amount, signature_png } = stored
  const deposit = deposit_amount ? html`deposit ${fmtUsd(deposit_amount)} paid` : 'no deposit charged'
  const text = html`<strong>Approved online ${dateText(accepted_at)}</strong> · total ${fmtUsd(accepted_total)}${taxOf(stored)} · ${deposit}`
  // The column's value goes into the image's address, so it has to pass `isSignature` first.
  return html`${noticeBar({ tone: 'ok', text })}
  ${isSignature(signature_png) ? html`<img class="est-signature" src=${signature_png} alt="Customer signature" />` : nothing}`
}

const isChosen = ({ selected_options }: Stored, id: string) => listOf(selected_options).includes(id)

function lines(stored: Stored): TemplateResult[] {
  // Before the approval nobody has chosen yet, so an extra is just optional; afterwards the same
  // badge tells whether it was taken.
  const tag = (id: string) => {
    if (!stored.accepted_at) return badge('Optional')
    return isChosen(stored, id) ? badge('Chosen', 'ok') : badge('Not chosen')
  }
  return items(stored).map(
    (line) => html`<div class="est-item">
      <span class="row-main">
        ${lineName(line)} ${line.optional ? tag(line.id) : nothing}
        ${line.description ? html`<span class="est-text">${line.description}</span>` : nothing}
      </span>
      ${fmtUsd(totalOf([line]))}
    </div>`,
  )
}

function totals(stored: Stored): TemplateResult {
  const extras = TovrenaEstimates.extrasTotal(stored)
  // What the discount is counted on: included lines and chosen extras. With Wash included and Wax
  // optional, Wax joins in once its id is among the selected options.
  const agreed = items(stored).filter((line) => !line.optional || isChosen(stored, line.id))
  const rows: TotalRow[] = [
    ...TovrenaEstimates.discountRows(stored, agreed),
    { kind: 'total', label: 'Estimate total', amount: TovrenaEstimates.agreedTotal(stored) },
    ...(extras && !stored.accepted_at ? [{ kind: 'extras', label: 'Optional extras', amount: extras }] : []),
  ]
  const tax = taxOf(stored)
  return totalsBlock(rows, {
    // Extras are an upper bound, as the customer may take some of them or none. The tax note
    // stands behind the total alone.
    fmt: (amount, { kind }) => {
      if (kind === 'extras') return html`up to +${fmtUsd(amount)}`
      return html`${fmtUsd(amount)}${kind === 'total' ? html`<small>${tax}</small>` : nothing}`
    },
  })
}

/** Once there is a job, its own tax counts. */
function taxOf(stored: Stored): string {
  // Where `findJob` has no such job, the note falls back on the tax settings as they are now.
  const job = findJob(stored.converted_to_job_id)
  if (!job) return TovrenaEstimates.taxOnTop(stored, currentPrefs.tax)
  const rate = num(job.charges.find(({ kind }) => kind === 'tax')?.value)
  // Tax counts as switched on here whatever the settings say now: the job's own charge gives the
  // rate.
  return TovrenaEstimates.taxOnTop(stored, { enabled: true, rate })
}

function copyButton(token: string): TemplateResult {
  // The link is handed over without waiting for it, because browsers tie writing to the clipboard
  // to the click, and a wait before it could use that up. If copying fails, the toast shows the
  // link itself.
  const copy = async () => {
    const link = linkTo('estimate', token)
    showToast((await copyText(link)) ? 'Estimate link copied' : await link, 'success')
  }
  return html`<button type="button" class="btn btn-text" @click=${copy}>${icon('copy', 'sm')}Copy link</button>`
}
