import './collect-sheet.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { type Attempt, attemptText, end, openFor } from '../../shared/money/attempts.ts'
import { cardPanel } from '../../shared/money/card-panel.ts'
import { openCode } from '../../shared/money/code-sheet.ts'
import {
  type Collecting,
  checkSame,
  collectOpener,
  OpenCharge,
  type PanelForm,
  type Took,
} from '../../shared/money/collecting.ts'
import { giftCardPanel } from '../../shared/money/gift-card-panel.ts'
import { HAND_METHODS, type SignedReceipt } from '../../shared/money/money-calls.ts'
import { toCents } from '../../shared/rules/cents.ts'
import { lineLabel } from '../../shared/rules/discount.ts'
import { balanceDue } from '../../shared/rules/job-balance.ts'
import { moneyField } from '../../shared/ui/amount-fields.ts'
import { backButton } from '../../shared/ui/back-button.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { icon } from '../../shared/ui/icons.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { formatCurrency } from '../format.ts'
import { hold } from '../load.ts'
import { isResting, rest } from '../rest.ts'
import { screens } from '../screens.ts'
import { addTaken } from '../taken.ts'
import { Adjustments } from './adjust.ts'
import { byHand, type HandMethod } from './by-hand.ts'
import { type Method, methodGrid, preferred, squareTiles } from './methods.ts'
import { Paid } from './paid.ts'
import { paymentRow, recordByHand, sendReceipt } from './record.ts'
import { Signature } from './signature.ts'

/** Collect Payment: takes money for one job, at the job. */

const CARD_FORM = {
  notConnected: "Square isn't connected for this business yet. Use Cash, Zelle, Check or Other.",
  notLoaded: 'Unable to load the card form (requires HTTPS).',
}

const UNRECORDED =
  "The card was charged, but the payment couldn't be saved on the job. The owner sees it in Activity — don't charge again."

const TITLES = { main: 'Collect Payment', square: 'Square', invoice: 'Send Payable Invoice', paid: 'Payment Received' }

export const openCollectPayment = collectOpener((jobId) => new CollectSheet(jobId))

class CollectSheet implements Collecting {
  reference = ''
  past?: Attempt

  private panel: keyof typeof TITLES = 'main'
  private method: Exclude<Method, 'Square'> = preferred.method
  private main: PanelForm
  /** Stays while the customer signs on the first panel. */
  private card: PanelForm | null = null
  private invoice: HTMLElement | null = null
  private paid: Paid | null = null
  private question: Attempt | null = null
  private due = 0
  /** What is typed for the card stays while the customer signs. */
  private readonly amounts: { main: number | null; square: number | null } = { main: null, square: null }
  private busy = false
  private closed = false
  /** Somebody has to say that they read the message. */
  private mustConfirm = false
  private readonly adjustments = new Adjustments(() => this.redraw())
  private readonly signature = new Signature(() => this.redraw())
  private readonly sheet: TovrenaEditSheet.SheetHandle

  constructor(readonly jobId: string) {
    const letGo = hold(jobId)
    const stopFollowing = onChange(() => this.redraw())
    this.main = this.formFor(this.method)
    this.followDue()
    this.sheet = TovrenaEditSheet.open({
      title: TITLES.main,
      className: 'cp',
      body: () => this.body(),
      foot: () => this.foot(),
      isDirty: () => false,
      validate: () => ({
        'cp-signature': this.signature.problem,
        'cp-amount': Number(this.cents) > 0 ? '' : 'Please enter a valid amount.',
        ...this.form?.validate?.(),
      }),
      onSave: () => this.submit(),
      beforeClose: () => !this.busy && !this.mustConfirm,
      onClose: () => {
        this.closed = true
        stopFollowing()
        letGo()
        this.main.left?.()
        this.card?.left?.()
      },
    })
    void this.main.shown?.()
  }

  get cents(): number | null {
    return this.amounts[this.panel === 'square' ? 'square' : 'main']
  }

  set cents(cents: number | null) {
    this.amounts[this.panel === 'square' ? 'square' : 'main'] = cents
  }

  readonly redraw = (): void => {
    if (this.closed || !this.sheet) return
    if (!this.busy) this.followDue()
    this.sheet.redraw()
  }

  checkAmounts(id?: string): Promise<void> {
    return checkSame(this.jobId, () => String(this.amountDue()), id)
  }

  receipt(): SignedReceipt {
    return { ...this.adjustments.receipt, signature_png: this.signature.signed }
  }

  took(payment: Took): void {
    addTaken(this.jobId, paymentRow(payment))
    this.paid = new Paid(this.jobId, payment, this.tipMethod)
    if (payment.method !== 'Gift card' || !this.signature.signed) return
    for (const sending of sendReceipt(this.jobId, payment, this.receipt())) this.paid.follow(sending)
  }

  limitTo(amount: number): void {
    this.amounts.main = Math.min(toCents(amount), this.due)
  }

  finish(message: string): void {
    if (this.closed) showToast(message, 'success')
    else if (!this.busy) this.show('paid')
  }

  resume(attempt: Attempt): void {
    if (attempt.jobId !== this.jobId) return void openCollectPayment(attempt.jobId)
    if (attempt.unrecorded) return this.takeUnrecorded(attempt, attempt.unrecorded)
    this.show('square')
    this.readCard()
    this.cents = attempt.cents
    this.redraw()
    this.sheet.setError(attemptText(attempt))
  }

  /** Answers whether it closed: nothing takes the place of a payment on its way. */
  leave(): boolean {
    if (!this.busy) this.sheet.close()
    return !this.busy
  }

  offerOpenCharge(): void {
    const attempt = openFor(this.jobId)
    if (attempt && this.panel === 'main' && !this.closed) this.resume(attempt)
  }

  private get form(): PanelForm | null {
    return this.panel === 'square' ? this.card : this.main
  }

  private get tipMethod(): string {
    return HAND_METHODS.some((method) => method === this.method) ? this.method : 'Tip'
  }

  private amountDue(): number {
    const job = findJob(this.jobId)
    return job ? toCents(this.adjustments.amountFor(job)) : this.due
  }

  /** A typed amount stays until what is due is another one. */
  private followDue(): void {
    const due = this.amountDue()
    if (due === this.due) return
    this.due = due
    this.amounts.main = due
    this.amounts.square = due
  }

  /** The card is charged, but the office doesn't see it: it counts on this phone, so that nobody charges again. */
  private takeUnrecorded({ id, cents }: Attempt, reference: string): void {
    this.took({ id, amount: cents / 100, method: 'Square', reference })
    this.mustConfirm = true
    this.show('paid')
    this.sheet.setError(UNRECORDED)
  }

  private formFor(method: Exclude<Method, 'Square'>): PanelForm {
    if (method === 'Gift card') return giftCardPanel(this)
    return byHand(method as HandMethod, this, ({ notes, ...payment }) => {
      this.paid = new Paid(this.jobId, payment, this.tipMethod)
      this.paid.follow(recordByHand(this.jobId, payment, notes, this.receipt()))
    })
  }

  private show(panel: CollectSheet['panel']): void {
    this.panel = panel
    this.question = null
    this.sheet.setError('')
    this.sheet.setTitle(TITLES[panel])
    const before = panel === 'square' ? 'main' : panel === 'invoice' ? 'square' : null
    this.sheet.setLeading(before && backButton(() => !this.busy && this.show(before)))
    this.redraw()
    this.sheet.body.scrollTop = 0
    if (panel === 'paid') rest()
  }

  private pickMethod(method: Method): void {
    if (method === 'Square') return this.show('square')
    if (method === this.method) return
    this.main.left?.()
    this.method = method
    this.cents = this.due
    this.main = this.formFor(method)
    this.question = null
    this.sheet.setError('')
    this.redraw()
    void this.main.shown?.()
    this.sheet.body.querySelector('.cp-form')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }

  private readCard(): void {
    if (this.card) return
    this.card = cardPanel(this, CARD_FORM)
    this.redraw()
    void this.card.shown?.()
  }

  private openInvoice(): void {
    this.invoice = screens.invoicePanel!(this.jobId, this.due / 100, () => this.leave())
    this.show('invoice')
  }

  private press(): void {
    // The customer signs on the first panel.
    if (this.signature.problem && this.panel === 'square') this.show('main')
    void this.sheet.submit()
  }

  private async submit(): Promise<boolean> {
    if (!(Number(this.cents) > 0)) throw new Error('Please enter a valid amount.')
    this.busy = true
    this.redraw()
    try {
      if ((await this.form!.submit()) !== null) this.show('paid')
    } catch (error) {
      if (!(error instanceof OpenCharge)) throw error
      this.question = error.attempt
      this.sheet.setError(attemptText(error.attempt))
    } finally {
      this.busy = false
      this.redraw()
    }
    return false
  }

  private goOn(attempt: Attempt): void {
    this.past = attempt
    if (!attempt.unrecorded) end(attempt.id)
    this.question = null
    void this.sheet.submit()
  }

  private body(): TemplateResult {
    const job = findJob(this.jobId)
    if (this.panel === 'paid' && this.paid) return this.paid.draw(job)
    if (!job) return html`<p>You are no longer on this job.</p>`
    return html`
      <div class="cp-part" ?hidden=${this.panel !== 'main'} ?inert=${this.busy}>${this.mainPanel(job)}</div>
      <div class="cp-part" ?hidden=${this.panel !== 'square'} ?inert=${this.busy}>
        ${squareTiles({
          isReading: this.card !== null,
          onRead: () => this.readCard(),
          onInvoice: screens.invoicePanel && (() => this.openInvoice()),
        })}
        ${this.card ? html`${this.panel === 'square' ? this.amount() : nothing} ${this.card.draw()}` : nothing}
      </div>
      ${this.panel === 'invoice' ? this.invoice : nothing}
    `
  }

  private mainPanel(job: JobRecord): TemplateResult {
    const typesAmount = this.panel === 'main' && (this.method === 'Other' || this.method === 'Gift card')
    return html`
      <p class="cp-due"><span>Balance Due</span><strong>${formatCurrency(balanceDue(job))}</strong></p>
      <div>
        ${job.discounts.map(
          (line) =>
            html`<p class="cp-line"><span>${lineLabel(line)}</span><span>−${formatCurrency(line.amount)}</span></p>`,
        )}
        <button type="button" class="btn btn-text cp-code" @click=${() => openCode(this.jobId)}>${icon('discount')}Apply code</button>
      </div>
      ${this.adjustments.draw(job)} ${this.signature.draw()}
      <h3 class="fld-label">Payment Method</h3>
      ${methodGrid({ chosen: this.method, onPick: (method) => this.pickMethod(method), onPrefer: this.redraw })}
      <div class="cp-part cp-form">${this.main.draw()} ${typesAmount ? this.amount() : nothing}</div>
    `
  }

  private amount(): TemplateResult {
    return moneyField({
      id: 'cp-amount',
      label: 'Amount',
      cents: this.cents,
      onInput: (cents) => {
        this.cents = cents
      },
    })
  }

  private foot(): TemplateResult {
    const { question, form, busy } = this
    if (this.panel === 'paid') return this.paidFoot()
    if (question) {
      return html`
        <button type="button" class="btn" @click=${() => this.goOn(question)}>Go on anyway</button>
        <button type="button" class="btn btn-primary" @click=${() => this.resume(question)}>Finish that charge</button>
      `
    }
    return html`
      <button type="button" class="btn" @click=${() => this.leave()}>Cancel</button>
      ${
        this.panel !== 'invoice' && form?.submitLabel && findJob(this.jobId)
          ? html`<button
              type="button"
              class="btn btn-primary"
              aria-busy=${busy ? 'true' : nothing}
              @click=${() => this.press()}
            >
              ${busy ? 'Processing...' : form.submitLabel}
            </button>`
          : nothing
      }
    `
  }

  private paidFoot(): TemplateResult {
    const { openReceipt } = screens
    if (this.mustConfirm) {
      const confirm = () => {
        this.mustConfirm = false
        this.redraw()
      }
      return html`<button type="button" class="btn btn-primary" ?disabled=${isResting()} @click=${confirm}>Understood</button>`
    }
    const leave = () => {
      this.sheet.close()
      screens.closeJob?.()
    }
    return html`
      ${openReceipt ? html`<button type="button" class="btn" @click=${() => openReceipt(this.jobId)}>Send Receipt</button>` : nothing}
      <button type="button" class="btn btn-primary" ?disabled=${isResting()} @click=${leave}>Back to Jobs</button>
    `
  }
}
