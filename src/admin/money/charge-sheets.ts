/*
 * Opens the two sheets that put tax or a fee on a job. Each keeps what is typed in local variables
 * and redraws its body from them, so the tax preview and the highlighted saved fee follow the
 * typing. Validation runs on those same values, and saving passes them to setTax or addFee.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmt } from '../../shared/business/money.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { findJob } from '../../shared/business/store.ts'
import { addFee, setTax } from '../../shared/money/price-calls.ts'
import { rowIds } from '../../shared/money/write.ts'
import { isValue, valueText } from '../../shared/rules/fees.ts'
import { rateProblem, taxableShare, taxPreview } from '../../shared/rules/tax.ts'
import { percentField, type Typed } from '../../shared/ui/amount-fields.ts'
import { type AmountOrPercent, amountOrPercent } from '../../shared/ui/amount-or-percent.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { filters } from '../../shared/ui/filters.ts'
import { showToast } from '../../shared/ui/toast.ts'

/** What is charged beside a job's lines. */

export function openTax(jobId: string): void {
  // Looked up once at opening; it decides the starting rate and whether removal is offered.
  const tax = findJob(jobId)?.charges.find(({ kind }) => kind === 'tax')
  // A tax already on the job keeps its value, even 0. Otherwise the preferred rate is used, and a
  // preferred 0 becomes an empty field.
  let rate: Typed = tax ? tax.value : currentPrefs.tax.rate || null
  const sheet = TovrenaEditSheet.open({
    title: 'Tax rate',
    saveLabel: 'Apply',
    busyLabel: 'Applying…',
    initialFocus: '#jpr-rate',
    // A changed rate is not reported as unsaved work.
    isDirty: () => false,
    body: () => html`
      ${percentField({
        id: 'jpr-rate',
        label: 'Rate (%)',
        percent: rate,
        help: 'Charged on the total after discounts and fees, for taxable services and add-ons.',
        onInput: (typed) => {
          rate = typed
          sheet.redraw()
        },
      })}
      <p role="status">${preview(jobId, rate)}</p>
      ${tax ? html`<button type="button" class="btn btn-danger-text" @click=${remove}>Remove tax from this job</button>` : nothing}
    `,
    validate: () => ({ 'jpr-rate': rateProblem(rate) }),
    onSave: async () => {
      // An empty rate that passes validation is sent as 0. That differs from null, which remove
      // sends to take the tax off.
      await setTax(jobId, rate ?? 0)
      showToast('Tax applied', 'success')
    },
  })

  function remove(): void {
    // Whatever is typed no longer matters.
    rate = null
    // Submits with its own work in place of onSave, so the sheet makes this request and not the
    // one for Apply.
    void sheet.submit(async () => {
      await setTax(jobId, null)
      showToast('Tax removed', 'success')
    })
  }
}

/**
 * Shows nothing for a missing job, an empty rate or one that rateProblem rejects, so no amount is
 * worked out from half-typed input.
 */
function preview(jobId: string, rate: Typed): TemplateResult | typeof nothing {
  const job = findJob(jobId)
  if (!job || rate === null || rateProblem(rate)) return nothing
  const { all, taxable } = taxableShare(job.items)
  // The hint appears when part of the job is untaxed: with 100 in all and 60 taxable it is shown,
  // with 100 and 100 it is not.
  return html`Tax on this job: ${fmt(taxPreview(job, rate))}${all > 0 && taxable < all ? ' (taxable lines only)' : nothing}`
}

/**
 * These values become form.kind and are later sent as the fee's mode, so they must match the modes
 * of saved fees.
 */
const KINDS = [
  { value: 'fixed', label: 'Fixed $' },
  { value: 'percent', label: '% of the total' },
] as const

export function openFee(jobId: string): void {
  // Made once per opening, outside the save, so that repeated saves draw on the same ids.
  const ids = rowIds()
  const { saved } = currentPrefs.fee
  const form: AmountOrPercent & { name: string } = { name: '', kind: 'fixed', value: null }
  // Typing and picking a saved fee both go through here. It uses the sheet declared below, so it
  // may run only after open has returned.
  const change = (to: Partial<typeof form>) => {
    Object.assign(form, to)
    sheet.redraw()
  }
  const sheet = TovrenaEditSheet.open({
    title: 'Fee',
    saveLabel: 'Add fee',
    busyLabel: 'Adding…',
    body: () => html`
      ${saved.length ? savedFees() : nothing}
      ${TovrenaEditSheet.field({
        id: 'jpr-name',
        label: 'Name',
        value: form.name,
        attrs: { maxlength: 60, placeholder: 'Travel fee', autocomplete: 'off' },
        onInput: (name) => change({ name }),
      })}
      ${amountOrPercent({ id: 'jpr-value', label: 'Amount', kinds: KINDS, given: form, placeholder: '25', onChange: change })}
    `,
    validate: () => ({
      'jpr-name': form.name.trim() ? '' : 'Name the fee.',
      'jpr-value': isValue(form.kind, form.value) ? '' : 'Enter a valid amount.',
    }),
    onSave: async () => {
      // The fee is built first without an id, because the id is derived from these three values.
      const fee = { name: form.name, mode: form.kind, value: form.value ?? 0 }
      await addFee(jobId, { ...fee, id: ids(fee) })
      showToast('Fee added', 'success')
    },
  })

  function savedFees(): TemplateResult {
    // The highlight is not stored but found by comparing all three values, so editing the name or
    // amount of a picked fee removes it. No match gives -1, which is none of the filter values.
    const chosen = saved.findIndex(
      ({ name, mode, value }) => name === form.name && mode === form.kind && value === form.value,
    )
    // The filters use list positions as text, and onPick turns the position back into a saved fee
    // to fill the form.
    return html`<div class="jpr-picks">
      <p class="fld-label">Saved fees</p>
      ${filters({
        label: 'Saved fees',
        filters: saved.map(({ name, mode, value }, i) => ({
          value: String(i),
          label: `${name} · ${valueText(mode, value)}`,
        })),
        value: String(chosen),
        onPick: (i) => {
          const { name, mode, value } = saved[Number(i)]!
          change({ name, kind: mode, value })
        },
      })}
      <p class="fld-label">Or a new one</p>
    </div>`
  }
}
