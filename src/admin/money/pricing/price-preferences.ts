/*
 * Provides the settings pane for tax on new jobs, saved fees and referral rewards. `read` merges
 * three stored preferences into one draft, `draw` shows that draft, and `checkDraft` and
 * `columnsOf` take care of checking it and turning it back into columns. Inputs never alter the
 * draft in place: each one builds a changed copy of its section and passes it to `set`.
 */
import './price-preferences.css'
import { html, type TemplateResult } from 'lit-html'
import {
  checkDraft,
  columnsOf,
  draftOf,
  mergeFee,
  mergeReferral,
  mergeTax,
  type PriceDraft,
} from '../../../shared/rules/settings/prefs-price.ts'
import { percentField } from '../../../shared/ui/fields/amount-fields.ts'
import { type AmountOrPercent, amountOrPercent } from '../../../shared/ui/fields/amount-or-percent.ts'
import { switchRow } from '../../../shared/ui/fields/switch.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { removes } from '../../../shared/ui/lists/removes.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Form, Pane } from '../../core/slots/panes.ts'

/** What new jobs are taxed with, the fees that staff choose from, and what a referral is worth. */
export const pricePane: Pane<PriceDraft> = {
  saveLabel: 'Save',
  // Each preference passes through its own merge function before `draftOf` joins them, so the rest
  // of the pane deals with a single draft shape.
  read: ({ tax_prefs, fee_prefs, referral_prefs }) =>
    draftOf({ tax: mergeTax(tax_prefs), fee: mergeFee(fee_prefs), referral: mergeReferral(referral_prefs) }),
  knownBy: { fees: 'name' },
  check: checkDraft,
  columns: columnsOf,
  draw,
}

/**
 * `as const` keeps the values as the literal types 'fixed' and 'percent' instead of plain strings.
 */
const KINDS = [
  { value: 'fixed', label: 'Fixed $' },
  { value: 'percent', label: '%' },
] as const

function draw({ draft, set }: Form<PriceDraft>): TemplateResult {
  const { tax, fees, referral } = draft
  // Sections are handed over whole, so the untouched fields must be spread in. Sending only `{
  // rate }` would leave the section without `enabled` and `show_zero`.
  const setTax = (change: Partial<PriceDraft['tax']>) => set({ tax: { ...tax, ...change } })
  const setReferral = (change: Partial<PriceDraft['referral']>) => set({ referral: { ...referral, ...change } })
  const reward = (key: 'newcomer' | 'referrer', id: string, label: string) =>
    amountOrPercent({
      id,
      label,
      kinds: KINDS,
      given: referral[key],
      // Two levels are copied: changing the newcomer's value from 10 to 15 keeps the newcomer's
      // kind, and `setReferral` keeps the referrer's reward and the switch.
      onChange: (change) => setReferral({ [key]: { ...referral[key], ...change } }),
    })
  const add = () => {
    // A new fee starts without a name or value and goes to the end, so the rows before it keep
    // their positions and ids.
    set({ fees: [...fees, { name: '', kind: 'fixed', value: null }] })
    // `fees` is still the list from before the addition, so its length is the position of the new
    // row: with two fees, that is `adj-fee-name-2`. The row has to be drawn by now to receive the
    // focus; otherwise nothing happens.
    document.getElementById(`adj-fee-name-${fees.length}`)?.focus()
  }

  return html`${card(
    { title: 'Tax' },
    html`${switchRow({
      id: 'adj-tax-on',
      label: 'Charge tax on new jobs',
      checked: tax.enabled,
      onChange: (enabled) => setTax({ enabled }),
    })}
    ${percentField({
      id: 'adj-rate',
      label: 'Default rate (%)',
      percent: tax.rate,
      onInput: (rate) => setTax({ rate }),
    })}
    ${switchRow({
      id: 'adj-zero',
      label: 'Show the tax line even when it is $0',
      checked: tax.show_zero,
      onChange: (show_zero) => setTax({ show_zero }),
    })}`,
  )}
  ${card(
    { title: 'Saved fees', sub: 'One tap to add them to a job (for example Travel fee $25, Card fee 3%).' },
    html`${fees.map((_, at) => feeRow(fees, at, (fees) => set({ fees })))}
      <button type="button" class="btn btn-block" @click=${add}>${icon('plus')}Add a fee</button>`,
  )}
  ${card(
    { title: 'Referrals' },
    html`${switchRow({
      id: 'adj-referrals-on',
      label: 'Referral program on',
      checked: referral.enabled,
      onChange: (enabled) => setReferral({ enabled }),
    })}
    ${reward('newcomer', 'adj-new', 'Discount for the new customer')}
    ${reward('referrer', 'adj-referrer', 'Reward for the customer who referred them (next job)')}`,
  )}`
}

type Fees = PriceDraft['fees']

/**
 * Draws one fee by its position in the list, which also makes up its element ids. After the first
 * row is removed, the second takes over position 0 and the ids that go with it.
 */
function feeRow(fees: Fees, at: number, set: (fees: Fees) => void): TemplateResult {
  const fee = fees[at]!
  // A fee without a name still needs something to be called in the group label, on the remove
  // button and in `removes`.
  const name = fee.name || 'New fee'
  // `with` returns a new list that differs only at this position, and `toSpliced` below does the
  // same for removal, so the draft's own list is left alone.
  const change = (change: Partial<AmountOrPercent & { name: string }>) => set(fees.with(at, { ...fee, ...change }))
  return html`<div class="adj-fee" role="group" aria-label=${name}>
    ${field({
      id: `adj-fee-name-${at}`,
      label: 'Fee name',
      value: fee.name,
      attrs: { maxlength: 60, autocomplete: 'off' },
      onInput: (name) => change({ name }),
    })}
    <button type="button" class="btn btn-icon" aria-label="Remove ${name}" @click=${removes(name, () => set(fees.toSpliced(at, 1)))}>
      ${icon('x')}
    </button>
    ${amountOrPercent({ id: `adj-fee-${at}`, label: 'Value', kinds: KINDS, given: fee, onChange: change })}
  </div>`
}
