/*
 * Draws what follows a payment and records a tip beside it. The tip's amount is not held in a
 * field: only its id is, and the amount is read back from takenHere, where recordTip puts it. Each
 * write's promise goes through follow, which notes a late or failed answer and calls changed() so
 * that the view can be drawn again. Whether the payment was refused is asked anew at each drawing.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import type { Took } from '../../shared/money/collecting.ts'
import { within } from '../../shared/platform/within.ts'
import { balanceDue, getPaymentStatus } from '../../shared/rules/money/job-balance.ts'
import { HAND_METHODS } from '../../shared/rules/money/payment-methods.ts'
import type { ReceiptChoice } from '../../shared/rules/money/receipt-choice.ts'
import { num, round2, toCents } from '../../shared/rules/values/cents.ts'
import { amountProblem } from '../../shared/rules/values/limits.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { moneyField } from '../../shared/ui/fields/amount-fields.ts'
import { focusNext } from '../../shared/ui/layers/focus.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { ifRefused, setFieldError } from '../../shared/ui/sheet/edit-sheet.ts'
import { takenHere } from '../collected.ts'
import { formatCurrency } from '../format.ts'
import { keptText } from '../kept-text.ts'
import { refusedNotices } from '../refused.ts'
import { outcomeOf, unsentWrites } from '../unsent.ts'
import { recordTip } from './record.ts'

const TIPS = [5, 10, 20]
const PATIENCE_MS = 3000

/** After the payment: what is left to pay, and one tip, which can be changed as long as this stands. */
export class Paid {
  /** Whether an answer did not come at once. */
  private wasKept = false
  /**
   * Empty until the first tip, then the same for each later change, so that a change goes out
   * under the id of the tip it replaces.
   */
  private tipId = ''
  private isCustom = false
  private cents: number | null = null

  constructor(
    private readonly jobId: string,
    private readonly payment: Took,
  ) {}

  /** The money is in somebody's hand all the same. */
  get isRefused(): boolean {
    return outcomeOf(this.payment.id) === 'refused'
  }

  get receipt(): ReceiptChoice {
    // The date is the moment of reading, and tip is undefined as long as none was given.
    return { ...this.payment, date: new Date().toISOString(), asCredit: false, tip: this.tip }
  }

  /** Its amount, as long as nobody refused it. */
  private get tip(): number | undefined {
    // Undefined means that there is no such row, which differs from an amount of 0: give() takes
    // undefined as a first tip.
    const tip = takenHere(this.jobId).find(({ id }) => id === this.tipId)
    return tip && num(tip.amount)
  }

  follow(sending: Promise<string>): void {
    // With a weak signal the answer may take minutes.
    void within(PATIENCE_MS, () => sending).then((outcome) => {
      // The flag can only go from false to true. A tip that is stored at once therefore does not
      // hide that the payment before it had to wait.
      this.wasKept ||= outcome !== 'stored'
      changed()
    })
  }

  draw(job: JobRecord | undefined): TemplateResult {
    // Read once, so that icon, notice and tips agree. A refused payment shows neither the waiting
    // notice nor the tips.
    const { isRefused } = this
    return html`<div class="stack-3 cp-paid">
      <div class="cp-check ${isRefused ? 'cp-refused' : ''}">${icon(isRefused ? 'x' : 'check')}</div>
      <p class="cp-sum">${formatCurrency(this.payment.amount)}</p>
      ${
        job
          ? html`<p>Balance is now ${formatCurrency(balanceDue(job))} — job marked ${getPaymentStatus(job)}.</p>`
          : nothing
      }
      ${refusedNotices(this.jobId)} ${isRefused ? nothing : [this.storing(), this.tips()]}
    </div>`
  }

  private storing(): TemplateResult | typeof nothing {
    // Both halves are needed. wasKept keeps the notice from flashing up during a write that is
    // answered quickly, and the search takes it away once nothing is waiting. Receipt rows are
    // inserts for the same job, so they count as well.
    const waits =
      this.wasKept &&
      unsentWrites().some(({ jobId, kind }) => jobId === this.jobId && (kind === 'insert' || kind === 'tip'))
    return waits
      ? noticeBar({ tone: 'warn', text: `Not saved yet. ${keptText('It will be sent when you are connected.')}` })
      : nothing
  }

  private tips(): TemplateResult {
    const { tip, isCustom } = this
    const button = (label: string, isChosen: boolean, press: () => void) =>
      html`<button type="button" class="btn" aria-pressed=${String(isChosen)} @click=${press}>${label}</button>`
    // Bound to the wrapper around the field, so target is the input that the event came from.
    const give = ({ target }: Event) => this.giveTyped(target as HTMLInputElement)
    // Adds up everything taken here for the job, not just this payment: 120 and a tip of 10 show
    // 130. Number() guards against joining amounts as text, and round2 later drops the remains of
    // adding fractions.
    const total = takenHere(this.jobId).reduce((sum, { amount }) => sum + Number(amount), 0)
    return html`<section class="stack-3 cp-tips" aria-labelledby="cp-tips">
      <h3 id="cp-tips">Add a Tip?</h3>
      <div>
        ${TIPS.map((amount) => button(`$${amount}`, !isCustom && tip === amount, () => this.preset(amount)))}
        ${button('Custom', isCustom, () => this.openCustom())}
      </div>
      ${
        isCustom
          ? html`<div @change=${give} @focusout=${ifRefused(give)}>
              ${moneyField({
                id: 'cp-tip',
                label: 'Custom tip amount',
                cents: this.cents,
                onInput: (cents) => {
                  this.cents = cents
                },
              })}
            </div>`
          : nothing
      }
      ${this.payment.method === 'Square' ? html`<p class="fld-help">The card is not charged for a tip. Take it in cash.</p>` : nothing}
      ${tip ? html`<p role="status">New total collected (incl. tip): <strong>${formatCurrency(round2(total))}</strong></p>` : nothing}
    </section>`
  }

  /** With the tip that is there, so that it can be emptied. */
  private openCustom(): void {
    this.isCustom = true
    // A tip of 0 opens as an empty field, because 0 fails this test just as undefined does.
    this.cents = this.tip ? toCents(this.tip) : null
    // The field is drawn only while isCustom is true, so the redraw is asked for before the focus.
    changed()
    focusNext('#cp-tip')
  }

  private preset(amount: number): void {
    // Closes the custom field first, since a preset button shows as pressed only while isCustom is
    // false.
    this.isCustom = false
    this.give(amount)
  }

  private giveTyped(input: HTMLInputElement): void {
    // With a problem the message stays at the field and the earlier tip is left as it was.
    // Otherwise 750 cents are given as 7.5.
    const problem = amountProblem(this.cents)
    setFieldError(input, problem)
    if (!problem) this.give(Number(this.cents) / 100)
  }

  /** 0 takes back what was there. */
  private give(amount: number): void {
    // Has to be read before recordTip adds the new row, or a first tip would be logged as a
    // change.
    const isChange = this.tip !== undefined
    // A positive amount passes, and 0 only if there is a tip to take back. Negative amounts and
    // NaN fail both comparisons and end here.
    if (!(amount > 0 || (amount === 0 && isChange))) return
    this.tipId ||= newId()
    const tip = { id: this.tipId, amount, method: tipMethod(this.payment.method), reference: '' }
    this.follow(recordTip(this.jobId, tip, isChange))
  }
}

/** A tip is handed over as the payment was, beside a card in cash. */
function tipMethod(method: string): string {
  if (method === 'Square') return 'Cash'
  // A method that is not among HAND_METHODS is recorded as 'Tip'.
  return HAND_METHODS.some((known) => known === method) ? method : 'Tip'
}
