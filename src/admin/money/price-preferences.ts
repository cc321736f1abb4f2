/*
 * Lets the tax, fee and referral settings of the business be edited in one sheet. The sheet opens
 * at once with a placeholder, then the stored settings are read and copied into the shared
 * preferences, and a draft is made from those. The fields write straight into that draft and
 * redraw. Saving compares it with the preferences again and writes just the columns that differ,
 * then updates the local preferences and logs the change.
 */
import './price-preferences.css'
import { html, type TemplateResult } from 'lit-html'
import { logActivity } from '../../shared/business/activity-log.ts'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { currentPrefs, storePrefs } from '../../shared/business/preferences.ts'
import { changed } from '../../shared/business/store.ts'
import { changedRows, messageOf } from '../../shared/platform/rows.ts'
import { checkDraft, columnsOf, draftOf, type PriceDraft } from '../../shared/rules/prefs-price.ts'
import { percentField } from '../../shared/ui/amount-fields.ts'
import { type AmountOrPercent, amountOrPercent } from '../../shared/ui/amount-or-percent.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { icon } from '../../shared/ui/icons.ts'
import { placeholderRows } from '../../shared/ui/placeholder.ts'
import { showToast } from '../../shared/ui/toast.ts'

/**
 * Serves as the sheet's title and as the name under which a save is logged.
 */
const TITLE = 'Taxes, fees & referrals'

/** What new jobs are taxed with, the fees that staff choose from, and what a referral is worth. */
export async function openPricePreferences(): Promise<void> {
  // Neither a draft nor a failure means still loading. The body looks at both on every redraw, so
  // setting one and redrawing is enough to switch what is shown.
  let draft: PriceDraft | null = null
  let failure = ''
  const sheet = TovrenaEditSheet.open({
    title: TITLE,
    body: () => {
      if (draft) return fields(draft, () => sheet.redraw())
      return failure
        ? html`<p class="fld-err">Couldn't read these settings: ${failure}</p>`
        : placeholderRows('Loading…')
    },
    validate: () => (draft ? checkDraft(draft) : {}),
    // The draft exists by then, because the footer with the save button stays hidden until it has
    // been made.
    onSave: () => save(draft!),
  })
  // Nothing can be saved before the settings are read. After a failed read the footer stays
  // hidden, as there is no draft.
  sheet.setFooterHidden(true)
  try {
    await readStored()
    // Has to follow readStored, which puts the fresh values into currentPrefs.
    draft = draftOf(currentPrefs)
    sheet.setFooterHidden(false)
  } catch (error) {
    failure = messageOf(error)
  }
  sheet.redraw()
  // Comes last, so that filling in the loaded values doesn't count as an edit of the user's.
  sheet.markClean()
}

/** Another device may have changed them since this page loaded. */
async function readStored(): Promise<void> {
  const read = db.from('business_settings').select('tax_prefs,fee_prefs,referral_prefs').eq('business_id', BUSINESS_ID)
  // single fails unless exactly one row is found, and throwOnError turns that into an exception,
  // which ends up as the failure text in the sheet.
  const { data } = await read.single().throwOnError()
  storePrefs(data)
}

/**
 * Writes just what was edited, so a column that another device changed meanwhile isn't overwritten
 * by an old value from here. If only the tax rate was changed, the update carries the tax column
 * and leaves fees and referrals out.
 */
async function save(draft: PriceDraft): Promise<void> {
  // The stored values take the same way through draftOf and columnsOf as the edited ones, so a
  // difference in form alone doesn't pass for an edit.
  const stored = columnsOf(draftOf(currentPrefs))
  // The values are objects and lists, which === would compare by identity, so their text is
  // compared instead.
  const edited = Object.entries(columnsOf(draft)).filter(
    ([column, value]) => JSON.stringify(value) !== JSON.stringify(stored[column as keyof typeof stored]),
  )
  if (edited.length) {
    const columns = Object.fromEntries(edited)
    const write = db.from('business_settings').update(columns).eq('business_id', BUSINESS_ID)
    // Without the select, an update returns no rows, and changedRows would have nothing to go by.
    await changedRows(write.select('business_id'))
    // After the write, so a failed save leaves the local preferences as they were and the next try
    // finds the same edits.
    storePrefs(columns)
    changed()
    logActivity('settings', 'saved', { ref: TITLE }, `${TITLE} preferences saved`)
  }
  // Also shown when nothing differed, in which case nothing was written or logged.
  showToast('Saved ✓', 'success')
}

const KINDS = [
  { value: 'fixed', label: 'Fixed $' },
  { value: 'percent', label: '%' },
] as const

function fields({ tax, fees, referral }: PriceDraft, redraw: () => void): TemplateResult {
  // Takes a part of the draft first and a change to it second. The part is altered in place,
  // because save gets the same draft object; a copy would leave the edits behind.
  const set =
    <Part extends object>(part: Part) =>
    (change: Partial<Part>) => {
      Object.assign(part, change)
      redraw()
    }
  // A fee is passed here whole. The change is merged into it, so its name survives when the kind
  // or amount changes.
  const value = (id: string, label: string, given: AmountOrPercent) =>
    amountOrPercent({ id, label, kinds: KINDS, given, onChange: set(given) })

  return html`
    <section class="es-part" aria-labelledby="adj-tax">
      <h3 class="card-title" id="adj-tax">Tax</h3>
      ${TovrenaEditSheet.switchRow({
        id: 'adj-tax-on',
        label: 'Charge tax on new jobs',
        checked: tax.enabled,
        onChange: (enabled) => set(tax)({ enabled }),
      })}
      ${percentField({
        id: 'adj-rate',
        label: 'Default rate (%)',
        percent: tax.rate,
        onInput: (rate) => set(tax)({ rate }),
      })}
      ${TovrenaEditSheet.switchRow({
        id: 'adj-zero',
        label: 'Show the tax line even when it is $0',
        checked: tax.show_zero,
        onChange: (show_zero) => set(tax)({ show_zero }),
      })}
    </section>
    <section class="es-part" aria-labelledby="adj-fees">
      <h3 class="card-title" id="adj-fees">Saved fees</h3>
      <p class="fld-help">One tap to add them to a job (for example Travel fee $25, Card fee 3%).</p>
      ${fees.map((fee, at) => feeRow(fee, at))}
      <button type="button" class="btn btn-block" @click=${add}>${icon('plus')}Add a fee</button>
    </section>
    <section class="es-part" aria-labelledby="adj-referrals">
      <h3 class="card-title" id="adj-referrals">Referrals</h3>
      ${TovrenaEditSheet.switchRow({
        id: 'adj-referrals-on',
        label: 'Referral program on',
        checked: referral.enabled,
        onChange: (enabled) => set(referral)({ enabled }),
      })}
      ${value('adj-new', 'Discount for the new customer', referral.newcomer)}
      ${value('adj-referrer', 'Reward for the customer who referred them (next job)', referral.referrer)}
    </section>
  `

  function add(): void {
    // A null value is an amount not yet given, which differs from zero.
    fees.push({ name: '', kind: 'fixed', value: null })
    redraw()
    // The input exists only after the redraw. With two fees already there, the new one has index
    // 2, and so does the id looked up here.
    document.getElementById(`adj-fee-name-${fees.length - 1}`)?.focus()
  }

  function feeRow(fee: PriceDraft['fees'][number], at: number): TemplateResult {
    const remove = () => {
      // The position is the one from the last draw. The redraw that follows renumbers the rows:
      // with three fees and the first removed, the second becomes row 0, and its button removes
      // the right one.
      fees.splice(at, 1)
      redraw()
    }
    return html`<div class="adj-fee" role="group" aria-label=${fee.name || 'New fee'}>
      ${TovrenaEditSheet.field({
        id: `adj-fee-name-${at}`,
        label: 'Fee name',
        value: fee.name,
        attrs: { maxlength: 60, autocomplete: 'off' },
        onInput: (name) => set(fee)({ name }),
      })}
      <button type="button" class="btn btn-icon" aria-label="Remove fee" @click=${remove}>${icon('x')}</button>
      ${value(`adj-fee-${at}`, 'Value', fee)}
    </div>`
  }
}
