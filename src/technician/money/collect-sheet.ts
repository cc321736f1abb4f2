/*
 * Runs the payment sheet of one job, from choosing a method to the paid screen. The current step
 * decides which panel, amount, title and buttons are shown, and go() is the way from one step to
 * the next. Pressing the main button submits the sheet: validate gathers the problems, onSave
 * calls take, and a payment that went through ends in showPaid. Changes of the store or of the
 * adjustments arrive through follow, which refreshes the amounts unless a payment is under way.
 * Closing the sheet stops the listener, releases the hold on the job and leaves the panels.
 */
import './collect-sheet.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { isResting, rest } from '../../shared/business/rest.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { type Attempt, attemptText } from '../../shared/money/attempts.ts'
import { cardPanel } from '../../shared/money/card-panel.ts'
import { openCode } from '../../shared/money/code-sheet.ts'
import { CollectingSheet, collectOpener, type PanelForm, type Took } from '../../shared/money/collecting.ts'
import { giftCardPanel } from '../../shared/money/gift-card-panel.ts'
import type { SignedReceipt } from '../../shared/money/money-calls.ts'
import { lineLabel } from '../../shared/rules/money/discount.ts'
import { balanceDue } from '../../shared/rules/money/job-balance.ts'
import type { CollectMethod } from '../../shared/rules/money/payment-methods.ts'
import { toCents } from '../../shared/rules/values/cents.ts'
import { moneyField } from '../../shared/ui/fields/amount-fields.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { backButton } from '../../shared/ui/page/back-button.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { addTaken } from '../collected.ts'
import { formatCurrency } from '../format.ts'
import { hold } from '../load.ts'
import { refusedNotices } from '../refused.ts'
import { screens } from '../screens.ts'
import { Adjustments } from './adjust.ts'
import { byHand } from './by-hand.ts'
import { methodGrid, preferredMethod, squareTiles } from './methods.ts'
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

/** Where the person is. Leaving a step ends what it holds. */
type Step =
  | { at: 'methods' }
  | { at: 'square' }
  /** The card waits until the customer has signed. */
  | { at: 'signing' }
  | { at: 'invoice'; form: PanelForm }
  /** `mustRead`: somebody has to say that they read the message. */
  | { at: 'paid'; paid: Paid; mustRead: boolean }

const TITLES: Record<Step['at'], string> = {
  methods: 'Collect Payment',
  square: 'Square',
  signing: 'Customer signature',
  invoice: 'Send Payable Invoice',
  paid: 'Payment Received',
}

/** What stands left of the title leads there. */
const BEFORE: Partial<Record<Step['at'], 'methods' | 'square'>> = {
  square: 'methods',
  signing: 'square',
  invoice: 'square',
}

export const openCollectPayment = collectOpener((jobId) => new CollectSheet(jobId))

class CollectSheet extends CollectingSheet {
  private step: Step = { at: 'methods' }
  private method = preferredMethod()
  private byMethod: PanelForm
  /** Once the card is to be read. It stays while the customer signs. */
  private card: PanelForm | null = null
  /**
   * The amount due, in cents, that was last copied into the amounts. followDue compares with it to
   * notice a change.
   */
  private due = 0
  /** What is typed for the card stays, too. */
  private readonly amounts: Record<'methods' | 'square' | 'invoice', number | null> = {
    methods: null,
    square: null,
    invoice: null,
  }
  private readonly adjustments = new Adjustments(() => this.follow())
  /** As it was when the person pressed: once a payment counts, less is due, and the rest of a typed total seems added. */
  private signed: SignedReceipt | null = null
  private readonly signature = new Signature(() => this.redraw())
  readonly sheet: TovrenaEditSheet.SheetHandle

  constructor(jobId: string) {
    super(jobId)
    const letGo = hold(jobId)
    const stopFollowing = onChange(() => this.follow())
    this.byMethod = this.formFor(this.method)
    // Before the sheet opens, because its first draw already reads the amounts. Calling follow
    // here would ask for a redraw of a sheet that isn't there yet.
    this.followDue()
    this.sheet = TovrenaEditSheet.open({
      title: TITLES.methods,
      className: 'cp',
      body: () => this.body(),
      foot: () => this.foot(),
      isDirty: () => false,
      // The active form's own problems come last, so they win where a key is the same.
      validate: () => ({
        // Money that is still to come needs no signature.
        'cp-signature': this.step.at === 'invoice' ? '' : this.signature.problem,
        ...this.adjustments.problems,
        'cp-amount': this.amountProblem,
        ...this.form?.validate?.(),
      }),
      onSave: async () => {
        const message = await this.take()
        // The paid step tells the outcome itself. A message is needed only when the sheet is gone
        // or an invoice was sent.
        if (message && (this.closed || this.step.at === 'invoice')) showToast(message, 'success')
        // Only a sent invoice ends the sheet's work. After a payment the sheet still has the paid
        // step to show, and after a failure the form.
        return this.step.at === 'invoice' && message !== null ? undefined : false
      },
      // A message that must be read holds the sheet open until "Understood" is pressed.
      beforeClose: () => this.mayClose && !(this.step.at === 'paid' && this.step.mustRead),
      onClose: () => {
        // Set first, so that a payment finishing later knows to report by toast.
        this.closed = true
        stopFollowing()
        letGo()
        this.byMethod.left?.()
        this.card?.left?.()
      },
    })
    // Only now that the sheet is open can the panel find its place on the page.
    void this.byMethod.shown?.()
  }

  get cents(): number | null {
    return this.amounts[this.amountKey]
  }

  set cents(cents: number | null) {
    this.amounts[this.amountKey] = cents
  }

  private get amountKey() {
    const { at } = this.step
    // Signing and paid share the amount of the methods step, so going to sign doesn't touch what
    // was typed for the card.
    return at === 'square' || at === 'invoice' ? at : 'methods'
  }

  private get amountProblem(): string {
    // A blank amount is null, which Number turns into 0, and so it is refused as well.
    if (Number(this.cents) > 0) return ''
    return this.amountDue() ? 'Please enter a valid amount.' : 'Nothing is due on this job.'
  }

  private get title(): string {
    const { step } = this
    return step.at === 'paid' && step.paid.isRefused ? 'Payment Not Saved' : TITLES[step.at]
  }

  private follow(): void {
    // While a payment runs, the amounts stay as they were when it was started; take catches up
    // afterwards.
    if (!this.busy) this.followDue()
    // A payment may be refused after all.
    if (this.step.at === 'paid') this.sheet.setTitle(this.title)
    this.redraw()
  }

  /** A typed total stays when somebody else takes money, and would then add more. */
  protected get offer(): string {
    // Both numbers are needed: with a typed total of $150, a balance that falls from $100 to $60
    // leaves 15000 as it is but raises the added part from 5000 to 9000.
    return `${this.amountDue()} ${this.added}`
  }

  get added(): number {
    const job = findJob(this.jobId)
    // The part of the amount that goes beyond the job's own balance, in cents. Asking for less
    // than the balance adds nothing.
    return job ? Math.max(0, this.amountDue() - toCents(balanceDue(job))) : 0
  }

  receipt(): SignedReceipt {
    const { serviceId: service_id } = this.adjustments
    const adjustments = this.adjustments.chargesOn(findJob(this.jobId))
    return { service_id, adjustments, signature_png: this.signature.signed }
  }

  took(payment: Took): void {
    addTaken(this.jobId, paymentRow(payment))
    const paid = this.showPaid(payment)
    const receipt = this.signed
    // Only a gift card payment that has a signature or adjustments still needs its receipt sent
    // from here. It uses what take stored beforehand, not the state after the payment.
    if (payment.method !== 'Gift card' || !(receipt?.signature_png || receipt?.adjustments.length)) return
    for (const sending of sendReceipt(this.jobId, payment, receipt)) paid.follow(sending)
  }

  limitTo(amount: number): void {
    // Takes dollars and never goes above what is due: with 8000 cents due, a limit of $30 gives
    // 3000 and one of $100 gives 8000.
    this.amounts.methods = Math.min(toCents(amount), this.due)
  }

  finish(message: string): void {
    if (this.closed) showToast(message, 'success')
  }

  /**
   * Picks up a card attempt again. One of another job opens that job's sheet, a charge that wasn't
   * saved goes straight to the paid step, and the others return to the card with their amount.
   */
  resume(attempt: Attempt): void {
    if (attempt.jobId !== this.jobId) return void openCollectPayment(attempt.jobId)
    if (attempt.unrecorded) return this.takeUnrecorded(attempt, attempt.unrecorded)
    this.go({ at: 'square' })
    this.readCard()
    // After go, because the setter writes to the amount of the current step.
    this.cents = attempt.cents
    this.redraw()
    // Last, because go clears the error line.
    this.sheet.setError(attemptText(attempt))
  }

  protected get isFresh(): boolean {
    return this.step.at === 'methods'
  }

  /**
   * Null while signing, when paid, and on the card step until card reading was chosen. validate
   * and foot both have to cope with that.
   */
  protected get form(): PanelForm | null {
    if (this.step.at === 'square') return this.card
    if (this.step.at === 'invoice') return this.step.form
    return this.step.at === 'methods' ? this.byMethod : null
  }

  private amountDue(): number {
    const job = findJob(this.jobId)
    // Once the job has left the store, the last known amount stands.
    return job ? toCents(this.adjustments.amountFor(job)) : this.due
  }

  /** A typed amount stays until what is due is another one. */
  private followDue(): void {
    const due = this.amountDue()
    // Returning here is what keeps a typed amount. With 8000 due and 5000 typed, a change to 6000
    // due sets all three amounts to 6000.
    if (due === this.due) return
    this.due = due
    Object.assign(this.amounts, { methods: due, square: due, invoice: due })
  }

  protected override async take(): Promise<string | null> {
    this.signed = this.receipt()
    try {
      // The await matters: without it, finally would run while the payment is still under way.
      return await super.take()
    } finally {
      // What others changed meanwhile.
      this.follow()
    }
  }

  /** The card is charged, but the office doesn't see it: it counts on this phone, so that nobody charges again. */
  private takeUnrecorded({ id, cents }: Attempt, reference: string): void {
    this.took({ id, amount: cents / 100, method: 'Square', reference })
    // Only after took, which moves to the paid step with mustRead off. The error has to wait as
    // well, since that move clears it.
    if (this.step.at === 'paid') this.step.mustRead = true
    this.redraw()
    this.sheet.setError(UNRECORDED)
  }

  private showPaid(payment: Took): Paid {
    const paid = new Paid(this.jobId, payment)
    this.go({ at: 'paid', paid, mustRead: false })
    // The buttons of the paid step are disabled while isResting() holds.
    rest()
    return paid
  }

  private formFor(method: Exclude<CollectMethod, 'Square'>): PanelForm {
    if (method === 'Gift card') return giftCardPanel(this)
    // Notes are split off, as the paid screen gets the payment without them. The receipt is put
    // together before recordByHand is called, so its charges don't yet reckon with this record.
    return byHand(method, this, ({ notes, ...payment }) => {
      this.showPaid(payment).follow(recordByHand(this.jobId, payment, notes, this.receipt()))
    })
  }

  /**
   * The step is set first because title, form and amounts are read from it. A question or error of
   * the step before is cleared, and the view starts at the top again.
   */
  private go(step: Step): void {
    this.step = step
    this.dropQuestion()
    this.sheet.setError('')
    this.sheet.setTitle(this.title)
    const before = BEFORE[step.at]
    // Steps without an entry in BEFORE get no back button. Going back is ignored while a payment
    // runs.
    this.sheet.setLeading(before && backButton(() => !this.busy && this.go({ at: before })))
    this.redraw()
    this.sheet.body.scrollTop = 0
  }

  private pickMethod(method: CollectMethod): void {
    if (method === 'Square') return this.go({ at: 'square' })
    // Picking the chosen method again keeps what was typed into its form.
    if (method === this.method) return
    // The old panel is left before the new one is made, and the amount goes back to all that is
    // due, since typing or limitTo may have lowered it.
    this.byMethod.left?.()
    this.method = method
    this.cents = this.due
    this.byMethod = this.formFor(method)
    this.dropQuestion()
    this.sheet.setError('')
    this.redraw()
    void this.byMethod.shown?.()
    this.sheet.body.querySelector('.cp-form')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }

  private readCard(): void {
    // The card panel is made once per sheet; a second one would lose what was entered in the
    // first.
    if (this.card) return
    this.card = cardPanel(this, CARD_FORM)
    this.redraw()
    // After the redraw, so that the panel's elements are on the page.
    void this.card.shown?.()
  }

  private async openInvoice(): Promise<void> {
    const form = await screens.invoicePanel!(this, () => this.adjustments.chargesOn(findJob(this.jobId)))
    // The person may have moved on or started to pay while the panel was loading; the form is then
    // dropped.
    if (form && this.step.at === 'square' && !this.busy) this.go({ at: 'invoice', form })
  }

  private press(): void {
    const { at } = this.step
    // The card's button must not turn into that of another way to pay under the same finger.
    if (at === 'square' && this.signature.problem) this.go({ at: 'signing' })
    else if (at === 'signing' && !this.signature.problem) return this.go({ at: 'square' })
    void this.sheet.submit()
  }

  private body(): TemplateResult {
    const { step } = this
    const job = findJob(this.jobId)
    // Comes before the check for the job, because the paid screen must stay even when the job has
    // left the store.
    if (step.at === 'paid') return step.paid.draw(job)
    if (!job) return html`<p>You are no longer on this job.</p>`
    // The main and card panels are hidden instead of removed, which keeps their fields and the
    // card form alive between steps. The amount field is drawn for one step at a time, as its id
    // must be unique on the page.
    const isMain = step.at === 'methods' || step.at === 'signing'
    return html`
      <div class="stack-3" ?hidden=${!isMain} ?inert=${this.busy}>${this.mainPanel(job)}</div>
      <div class="stack-3" ?hidden=${step.at !== 'square'} ?inert=${this.busy}>
        ${squareTiles({
          isReading: this.card !== null,
          onRead: () => this.readCard(),
          onInvoice: screens.invoicePanel && (() => this.openInvoice()),
        })}
        ${this.card ? html`${step.at === 'square' ? this.amount() : nothing} ${this.card.draw()}` : nothing}
      </div>
      ${
        step.at === 'invoice'
          ? html`<div class="stack-3" ?inert=${this.busy}>${this.amount('Payment Request')} ${step.form.draw()}</div>`
          : nothing
      }
    `
  }

  private mainPanel(job: JobRecord): TemplateResult {
    return html`
      ${refusedNotices(job.id)}
      ${job.status === 'Cancelled' ? noticeBar({ tone: 'warn', text: 'This job is cancelled.' }) : nothing}
      <p class="sum-line cp-due"><span>Balance Due</span><strong>${formatCurrency(balanceDue(job))}</strong></p>
      <div>
        ${job.discounts.map(
          (line) =>
            html`<p class="sum-line cp-line"><span>${lineLabel(line)}</span><span>−${formatCurrency(line.amount)}</span></p>`,
        )}
        <button type="button" class="btn btn-text cp-code" @click=${() => openCode(this.jobId)}>${icon('discount')}Apply code</button>
      </div>
      ${this.adjustments.draw(job)} ${this.signature.draw()} ${this.step.at === 'methods' ? this.methods() : nothing}
    `
  }

  private methods(): TemplateResult {
    // Cash has its own field for what was received, and Zelle and Check take the full amount due,
    // so only these two let the person type an amount.
    const typesAmount = this.method === 'Other' || this.method === 'Gift card'
    return html`<h3 class="fld-label">Payment Method</h3>
      ${methodGrid({ chosen: this.method, onPick: (method) => this.pickMethod(method), onPrefer: this.redraw })}
      <div class="stack-3 cp-form">${this.byMethod.draw()} ${typesAmount ? this.amount() : nothing}</div>`
  }

  private amount(label = 'Amount'): TemplateResult {
    return moneyField({
      id: 'cp-amount',
      label,
      cents: this.cents,
      // Goes through the setter, so the figure lands in the amount of the step on screen.
      onInput: (cents) => {
        this.cents = cents
      },
    })
  }

  private foot(): TemplateResult {
    const { step, busy } = this
    if (step.at === 'paid') return this.paidFoot(step)
    const question = this.questionFoot()
    // An open question replaces the usual buttons until it is answered or dropped.
    if (question) return question
    // On the card step there is no label before card reading is chosen, which leaves Cancel as the
    // only button.
    const label = step.at === 'signing' ? 'Back to the card' : this.form?.submitLabel
    return html`
      <button type="button" class="btn" @click=${() => this.leave()}>Cancel</button>
      ${
        label && findJob(this.jobId)
          ? html`<button
              type="button"
              class="btn btn-primary"
              aria-busy=${busy ? 'true' : nothing}
              @click=${() => this.press()}
            >
              ${busy ? 'Processing...' : label}
            </button>`
          : nothing
      }
    `
  }

  private paidFoot(step: Extract<Step, { at: 'paid' }>): TemplateResult {
    const { openReceipt } = screens
    // Neither the receipt nor the way back is offered until the message has been confirmed.
    if (step.mustRead) {
      const confirm = () => {
        step.mustRead = false
        this.redraw()
      }
      return html`<button type="button" class="btn btn-primary" ?disabled=${isResting()} @click=${confirm}>Understood</button>`
    }
    // The sheet closes first, then the job's screen behind it, if there is one to close.
    const leave = () => {
      this.sheet.close()
      screens.closeJob?.()
    }
    // A refused payment gets no receipt button, as it wasn't saved.
    return html`
      ${openReceipt && !step.paid.isRefused ? html`<button type="button" class="btn" @click=${() => openReceipt(this.jobId, step.paid.receipt)}>Send Receipt</button>` : nothing}
      <button type="button" class="btn btn-primary" ?disabled=${isResting()} @click=${leave}>Back to Jobs</button>
    `
  }
}
