/*
 * Edits which days and times the booking page offers, how many jobs fit at once, and the deposit,
 * late fee and cancellation terms. Whole numbers stay in the draft as typed, so an empty or
 * half-finished input survives a redraw; check judges that text and columns turns it into numbers
 * on saving. Both steps are given the same limits, such as VANS, and so judge by the same range.
 * Three cards draw from one form and write back through set. The limits of single shops are shown
 * here but changed in another pane.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { activeShops } from '../../../shared/business/store.ts'
import { depositPercent } from '../../../shared/rules/money/deposit.ts'
import {
  BOOKING_DAYS,
  BOOKING_SLOTS,
  CANCEL_HOURS,
  DAYS_AHEAD,
  JOBS_AT_ONCE,
  offeredDays,
  offeredSlots,
  VANS,
} from '../../../shared/rules/settings/prefs-booking.ts'
import { priceProblem, shareProblem, typedWhole, wholeProblem } from '../../../shared/rules/values/limits.ts'
import { moneyField, percentField, type Typed } from '../../../shared/ui/fields/amount-fields.ts'
import { tickBox } from '../../../shared/ui/fields/tick-box.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import { type Form, hasPane, type Pane } from '../../core/slots/panes.ts'
import { toggled } from '../fields.ts'
import { openPane } from '../open-pane.ts'

/**
 * Follows the needs of the inputs and not the shape of the row; read and columns translate between
 * the two.
 */
interface BookingDraft {
  days: readonly string[]
  slots: readonly string[]
  /** The numbers as typed. */
  vans: string
  /**
   * Empty stands for no limit, unlike the other typed numbers, which fall back to a number on
   * saving.
   */
  atOnce: string
  daysAhead: string
  cancelHours: string
  /**
   * Can be empty while typing, and is then saved as 0.
   */
  deposit: Typed
  /**
   * Cents here, dollars in the late_fee column.
   */
  lateFeeCents: Typed
  policy: string
}

/** What the public booking page offers, and on what terms. */
export const bookingPane: Pane<BookingDraft> = {
  saveLabel: 'Save online booking',
  // A null booking_total_capacity becomes an empty text, where String alone would show "null". The
  // late fee goes from dollars to cents and needs the rounding, since 19.99 * 100 gives
  // 1998.9999999999998 and has to end up as 1999.
  read: (row) => ({
    days: offeredDays(row.available_days),
    slots: offeredSlots(row.available_time_slots),
    vans: String(row.booking_capacity),
    atOnce: String(row.booking_total_capacity ?? ''),
    daysAhead: String(row.booking_min_days_ahead),
    cancelHours: String(row.cancellation_hours),
    deposit: depositPercent(row),
    lateFeeCents: Math.round(row.late_fee * 100),
    policy: row.cancellation_policy,
  }),
  // The keys have to match the input ids used in limits and terms. Days and slots are absent: this
  // check does not object to an empty choice, and daysAndTimes shows a warning instead.
  check: (draft) => ({
    'set-booking-capacity': wholeProblem(draft.vans, VANS),
    'set-booking-total-cap': wholeProblem(draft.atOnce, JOBS_AT_ONCE),
    'set-booking-min-days': wholeProblem(draft.daysAhead, DAYS_AHEAD),
    'set-cancel-hours': wholeProblem(draft.cancelHours, CANCEL_HOURS),
    // Nobody pays more ahead than the job costs.
    'set-deposit-pct': shareProblem(draft.deposit),
    'set-late-fee': priceProblem(draft.lateFeeCents),
  }),
  // The fallbacks cover inputs that yield no number: one van, no days ahead, no notice, no deposit
  // and no fee. The total capacity gets none, so an empty input stays without a limit. Cents go
  // back to dollars, 1999 becoming 19.99.
  columns: (draft) => ({
    available_days: draft.days,
    available_time_slots: draft.slots,
    booking_capacity: typedWhole(draft.vans, VANS) ?? 1,
    booking_total_capacity: typedWhole(draft.atOnce, JOBS_AT_ONCE),
    booking_min_days_ahead: typedWhole(draft.daysAhead, DAYS_AHEAD) ?? 0,
    deposit_percentage: draft.deposit ?? 0,
    cancellation_hours: typedWhole(draft.cancelHours, CANCEL_HOURS) ?? 0,
    late_fee: (draft.lateFeeCents ?? 0) / 100,
    cancellation_policy: draft.policy.trim(),
    // Whoever saves has looked at the rules, changed or not.
    booking_settings_confirmed: true,
  }),
  draw: (form) => html`${daysAndTimes(form)} ${limits(form)} ${terms(form)}`,
}

/**
 * The warning appears as soon as one of the two lists is empty, since a day without a time is as
 * little use as a time without a day.
 */
function daysAndTimes({ draft, set }: Form<BookingDraft>): TemplateResult {
  return card(
    { title: 'Days and times' },
    html`${ticks('set-available-days', 'Available days', BOOKING_DAYS, draft.days, (days) => set({ days }))}
      ${ticks('set-available-slots', 'Available time slots', BOOKING_SLOTS, draft.slots, (slots) => set({ slots }))}
      ${
        draft.days.length && draft.slots.length
          ? nothing
          : noticeBar({ tone: 'warn', text: 'Customers can book only when you offer at least one day and one time.' })
      }`,
  )
}

/**
 * Reports the whole new choice and not the one box that changed, so a caller can put the list
 * straight into the draft.
 */
function ticks(
  id: string,
  label: string,
  all: readonly string[],
  chosen: readonly string[],
  onChange: (chosen: string[]) => void,
): TemplateResult {
  // The label is tied to the group through its id, so the id has to be unique on the page.
  return html`<div class="fld" id=${id} role="group" aria-labelledby="${id}-label">
    <span class="fld-label" id="${id}-label">${label}</span>
    <div class="pane-ticks">
      ${all.map((value) =>
        tickBox({
          label: value,
          checked: chosen.includes(value),
          onChange: () => onChange(toggled(all, chosen, value)),
        }),
      )}
    </div>
  </div>`
}

/**
 * The draft fields that hold a whole number as text, and so can share one kind of input.
 */
type NumberKey = 'vans' | 'atOnce' | 'daysAhead' | 'cancelHours'

/**
 * Shows the draft's text untouched and leaves judging it to check. The numeric inputmode just
 * suggests a keyboard; letters can still arrive here.
 */
const number = ({ draft, set }: Form<BookingDraft>, key: NumberKey, id: string, label: string, help?: string) =>
  field({
    id,
    label,
    help,
    value: draft[key],
    attrs: { inputmode: 'numeric', autocomplete: 'off', maxlength: 6 },
    // The computed key patches one draft field: typing 3 for the vans gives { vans: '3' }.
    onInput: (typed) => set({ [key]: typed }),
  })

function limits(form: Form<BookingDraft>): TemplateResult {
  const vansHelp =
    "How many jobs at the customer's location can start at the same time (one per van). Full times are hidden on your booking page."
  const atOnceHelp = 'Field and shop jobs together. Leave empty for no limit.'
  return card(
    { title: 'Limits' },
    html`${number(form, 'vans', 'set-booking-capacity', 'Field jobs per time slot (vans)', vansHelp)} ${shopLimits()}
      ${number(form, 'atOnce', 'set-booking-total-cap', 'Jobs at one time (all places)', atOnceHelp)}
      ${number(form, 'daysAhead', 'set-booking-min-days', 'Minimum days ahead', '0 lets customers book today.')}`,
  )
}

/** Each shop has a limit of its own, which is changed where the shop is. */
function shopLimits(): TemplateResult | typeof nothing {
  // The shops come from the store and not from the draft, so saving this pane does not write their
  // limits.
  const shops = activeShops()
  if (!shops.length) return nothing
  // The shop's name goes into the aria-label because the visible words are the same on all rows.
  // The click opens the shops pane without naming a shop to it.
  const edit = (name: string) =>
    html`<button
      type="button"
      class="btn btn-text"
      aria-label="Edit ${name || 'shop'} in Shops"
      @click=${() => openPane('shops', 'link')}
    >
      Edit in Shops
    </button>`
  // The visible label is hidden from screen readers because rows gets the same words. A capacity
  // of 0 or null is shown as 1 per time slot, and the edit button needs the shops pane to exist.
  return html`<div class="fld" id="calp-shop-caps">
    <span class="fld-label" aria-hidden="true">Shop jobs per time slot</span>
    ${rows(
      shops.map(({ name, capacity_per_slot }) =>
        row({
          title: name || 'Shop',
          sub: `${capacity_per_slot || 1} per time slot`,
          actions: hasPane('shops') ? edit(name) : undefined,
        }),
      ),
      'Shop jobs per time slot',
    )}
  </div>`
}

/**
 * Deposit and fee arrive as Typed values, while the notice hours go through number as text. The
 * policy keeps its outer spaces while typing and is trimmed on saving.
 */
function terms(form: Form<BookingDraft>): TemplateResult {
  const { draft, set } = form
  return card(
    { title: 'Deposit and cancellation' },
    html`<div class="pane-pair">
        ${percentField({
          id: 'set-deposit-pct',
          label: 'Deposit (%)',
          percent: draft.deposit,
          onInput: (deposit) => set({ deposit }),
        })}
        ${number(form, 'cancelHours', 'set-cancel-hours', 'Cancellation notice (hours)')}
        ${moneyField({
          id: 'set-late-fee',
          label: 'Late fee ($)',
          cents: draft.lateFeeCents,
          onInput: (lateFeeCents) => set({ lateFeeCents }),
        })}
      </div>
      ${field({
        id: 'set-cancel-policy',
        label: 'Cancellation policy',
        tag: 'textarea',
        value: draft.policy,
        attrs: { rows: 4 },
        onInput: (policy) => set({ policy }),
      })}`,
  )
}
