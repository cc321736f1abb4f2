/*
 * Opens the two sheets that charge something beside a job's lines: tax and a fee. The tax sheet
 * keeps its rate in a `RecordForm` built from the stored job, and each keystroke writes to that
 * form and redraws the sheet, so the previewed tax follows the typing. Applying and removing tax
 * both end in `setTax`, where null stands for removal. A fee needs no sheet of its own: its texts,
 * checks and save call are handed to `openNamedValue`.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { loadJob } from '../../../shared/business/jobs.ts'
import { fmt } from '../../../shared/business/money.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { RecordForm } from '../../../shared/business/record-form.ts'
import { findJob } from '../../../shared/business/store.ts'
import { moving, openMoneySheet } from '../../../shared/money/money-sheet.ts'
import { addFee, setTax } from '../../../shared/money/price-calls.ts'
import { isValue, valueText } from '../../../shared/rules/money/fees.ts'
import { rateProblem, taxableShare, taxPreview } from '../../../shared/rules/money/tax.ts'
import { percentField, type Typed } from '../../../shared/ui/fields/amount-fields.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { openNamedValue } from './named-value-sheet.ts'

/** What is charged beside a job's lines. */

export function openTax(jobId: string): void {
  // `find` and `form` build the starting values from the stored job, while `redraw` reads `sheet`
  // through an arrow function because that constant is only assigned further down. Calling it
  // before `openMoneySheet` has returned would throw.
  const edit = new RecordForm({
    find: () => findJob(jobId),
    form: (job) => {
      // A tax already on the job wins over the default rate, even when it is 0. Without one, a
      // default rate of 0 becomes null, so the field starts empty instead of showing 0.
      const tax = job?.charges.find(({ kind }) => kind === 'tax')
      return { isTaxed: Boolean(tax), rate: (tax ? tax.value : currentPrefs.tax.rate || null) as Typed }
    },
    read: () => loadJob(jobId),
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  const sheet = openMoneySheet(jobId, {
    title: 'Tax rate',
    saveLabel: 'Apply',
    busyLabel: 'Applying…',
    initialFocus: '#jpr-rate',
    isDirty: () => false,
    body: () => html`
      ${percentField({
        id: 'jpr-rate',
        label: 'Rate (%)',
        percent: form.rate,
        help: 'Charged on the total after discounts and fees, for taxable services and add-ons.',
        onInput: (typed) => {
          form.rate = typed
          sheet.redraw()
        },
      })}
      <p role="status">${preview(jobId, form.rate)}</p>
      ${form.isTaxed ? html`<button type="button" class="btn btn-danger-text" @click=${remove}>Remove tax from this job</button>` : nothing}
    `,
    validate: () => ({ 'jpr-rate': rateProblem(form.rate) }),
    onClose: edit.close,
    onSave: async () => {
      // Null would take the tax off the job, so an empty rate is sent as 0.
      await setTax(jobId, form.rate ?? 0)
      showToast('Tax applied', 'success')
    },
  })

  function remove(): void {
    // Whatever is typed no longer matters.
    form.rate = null
    // Removal is submitted as its own piece of work, so it sends null to `setTax` and shows its
    // own toast instead of running `onSave`.
    const work = moving(jobId, async () => {
      await setTax(jobId, null)
      showToast('Tax removed', 'success')
    })
    void sheet.submit(work)
  }
}

function preview(jobId: string, rate: Typed): TemplateResult | typeof nothing {
  const job = findJob(jobId)
  // An empty or invalid rate has no meaningful preview, so the line stays blank until the rate can
  // be used.
  if (!job || rate === null || rateProblem(rate)) return nothing
  // The remark appears only for a mixed job: with 150 of 200 taxable it is shown, with 200 of 200
  // or with a share of 0 it is not.
  const { all, taxable } = taxableShare(job.items)
  return html`Tax on this job: ${fmt(taxPreview(job, rate))}${all > 0 && taxable < all ? ' (taxable lines only)' : nothing}`
}

export function openFee(jobId: string): void {
  // Saved fees call the unit `mode` while the form calls it `kind`; it is renamed here and back
  // again in `save`.
  const choices = currentPrefs.fee.saved.map(({ name, mode, value }) => ({
    label: `${name} · ${valueText(mode, value)}`,
    given: { name, kind: mode, value },
  }))
  openNamedValue({
    jobId,
    title: 'Fee',
    saveLabel: 'Add fee',
    busyLabel: 'Adding…',
    picks: { title: 'Saved fees', otherwise: 'Or a new one', choices },
    name: { label: 'Name', placeholder: 'Travel fee' },
    value: {
      label: 'Amount',
      placeholder: '25',
      kinds: [
        { value: 'fixed', label: 'Fixed $' },
        { value: 'percent', label: '% of the total' },
      ],
    },
    check: ({ name, kind, value }) => ({
      name: name.trim() ? '' : 'Name the fee.',
      value: isValue(kind, value) ? '' : 'Enter a valid amount.',
    }),
    save: async ({ name, kind, value }, id) => {
      await addFee(jobId, { id, name, mode: kind, value: value ?? 0 })
      showToast('Fee added', 'success')
    },
  })
}
