/*
 * Runs the dialog that takes a payment on one job. Importing it also loads the panel modules, and
 * the dialog then finds the ways to pay in `panels`. An amount and a method are picked first; the
 * method leads to a form, which the sheet's save runs through `submit`. A form that throws
 * `OpenCharge` turns the foot into a question, answered by `goOn` or `resume`. `busy` and `closed`
 * guard the shared state: changes in the store are ignored while a payment runs and caught up with
 * afterwards.
 */
import './collect.css'
import './by-card.ts'
import './by-gift-card.ts'
import './by-hand.ts'
import './by-invoice.ts'
import { html, nothing, type TemplateResult } from 'lit-html'
import { canDo } from '../../shared/business/person.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { type Attempt, attemptText, end, openFor } from '../../shared/money/attempts.ts'
import { checkSame, collectOpener, JOB_GONE, OpenCharge, type PanelForm } from '../../shared/money/collecting.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import {
  type AmountKey,
  type AmountOption,
  amountOptions,
  type ChosenAmount,
  choiceAfterChange,
  choose,
  firstChoice,
} from '../../shared/rules/collect.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { amountFields, methodButtons } from './collect-fields.ts'
import { collectedPrice } from './job-price.ts'
import { type CollectDialog, type Panel, panels } from './panels.ts'

/** Collect Payment: how much is paid on a job, and by which panel. */

export const openCollectPayment = collectOpener((jobId, method?: string) => new CollectSheet(jobId, method))

/**
 * One instance stands for one opening of the dialog. It hands itself to the panels, so a form
 * reads the current amount, option and reference from here at the moment it needs them.
 */
class CollectSheet implements CollectDialog {
  method: string | null = null
  option: AmountKey
  cents: number | null
  reference = ''
  past?: Attempt

  private options: AmountOption[]
  /**
   * Keyed by the `open` function and not by the method, so methods with the same function share a
   * form, and a form left behind is found again with what it held.
   */
  private readonly forms = new Map<Panel['open'], PanelForm>()
  /** What the person has to decide about before the payment goes on. */
  private question: Attempt | null = null
  /**
   * True from the start of `submit` to its end. Meanwhile closing is refused and `follow` does
   * nothing.
   */
  private busy = false
  /**
   * Set once by `onClose`. Forms can still have calls running then, so `redraw`, `follow` and
   * `offerOpenCharge` check it first.
   */
  private closed = false
  private readonly sheet: TovrenaEditSheet.SheetHandle

  constructor(
    readonly jobId: string,
    method?: string,
  ) {
    // The options come first because the opening choice of amount is taken from them.
    this.options = this.offeredAmounts()
    const { option, cents } = firstChoice(this.options)
    this.option = option
    this.cents = cents
    // Each change in the store recalculates the offer until `onClose` calls the returned function;
    // without that call a closed dialog would stay subscribed.
    const stopFollowing = onChange(() => this.follow())
    this.sheet = TovrenaEditSheet.open({
      title: 'Collect Payment',
      className: 'rp',
      body: () => this.body(),
      foot: () => this.foot(),
      isDirty: () => false,
      // An empty amount is null, which `Number` makes 0, so it fails like 0 does. The form's own
      // errors are spread last and would win under the same key.
      validate: () => ({
        'rp-amount': Number(this.cents) > 0 ? '' : 'Please enter a valid payment amount.',
        ...this.form?.validate?.(),
      }),
      onSave: () => this.submit(),
      beforeClose: () => !this.busy,
      onClose: () => {
        this.closed = true
        stopFollowing()
        this.form?.left?.()
      },
    })
    // Has to come last, since `pickMethod` works on the open sheet. A method that isn't offered to
    // this person is ignored, and the dialog starts without one.
    if (this.offered.some(({ key }) => key === method)) this.pickMethod(method!)
  }

  /**
   * An arrow function, so it keeps its `this` when a form passes it on by itself.
   */
  readonly redraw = (): void => {
    if (!this.closed) this.sheet.redraw()
  }

  /**
   * Boils the offer down to one string that can be compared: amounts of 150, 75 and null become
   * "150,75,". It is passed as a function so that each call reads the job afresh.
   */
  checkAmounts(id?: string): Promise<void> {
    const amounts = () =>
      this.offeredAmounts()
        .map(({ amount }) => amount)
        .join()
    return checkSame(this.jobId, amounts, id)
  }

  finish(message: string): void {
    showToast(message, 'success')
    if (!this.busy) this.sheet.close()
  }

  /**
   * Fills the dialog from an earlier attempt, or opens the dialog of the other job if the attempt
   * belongs there. With 7500 cents, an option of 75 is selected if there is one, otherwise
   * 'custom'. An unrecorded attempt goes to 'Other' with its reference filled in. The message is
   * set last because `pickMethod` clears it.
   */
  resume(attempt: Attempt): void {
    if (attempt.jobId !== this.jobId) return void openCollectPayment(attempt.jobId)
    this.reference = attempt.unrecorded ?? ''
    this.cents = attempt.cents
    this.option = this.options.find(({ amount }) => amount === attempt.cents / 100)?.key ?? 'custom'
    this.pickMethod(attempt.unrecorded ? 'Other' : 'Square')
    this.sheet.setError(attemptText(attempt))
  }

  /** Answers whether it closed: nothing takes the place of a payment on its way. */
  leave(): boolean {
    if (!this.busy) this.sheet.close()
    return !this.busy
  }

  /**
   * Steps in only while no method is picked, so it can't overwrite a choice that was already made.
   */
  offerOpenCharge(): void {
    const attempt = openFor(this.jobId)
    if (attempt && !this.method && !this.closed) this.resume(attempt)
  }

  /**
   * The right to create payments is just the default here: a panel with its own `mayUse` is judged
   * by that alone.
   */
  private get offered(): Panel[] {
    return panels.filter(({ mayUse = () => canDo('payments', 'create') }) => mayUse())
  }

  /**
   * Reading this opens the form on first use and keeps it, so later reads give the same object.
   */
  private get form(): PanelForm | undefined {
    const panel = panels.find(({ key }) => key === this.method)
    if (!panel) return undefined
    const form = this.forms.get(panel.open) ?? panel.open(this)
    this.forms.set(panel.open, form)
    return form
  }

  /**
   * Keeps the last known options when the job is no longer in the store.
   */
  private offeredAmounts(): AmountOption[] {
    const job = findJob(this.jobId)
    return job ? amountOptions(job, APP_CONFIG.settings) : this.options
  }

  /** While a payment is on its way the dialog keeps showing what was asked for. */
  private follow(): void {
    if (this.busy || this.closed) return
    const before = this.options
    this.options = this.offeredAmounts()
    this.take(choiceAfterChange(this, before, this.options))
  }

  private take({ option, cents }: ChosenAmount): void {
    this.option = option
    this.cents = cents
    this.redraw()
  }

  /**
   * Selecting the text comes after the redraws, so the person can type over the amount at once.
   */
  private pickAmount(key: AmountKey): void {
    this.take(choose(key, this.options, this))
    this.dropQuestion()
    if (key === 'custom') this.sheet.body.querySelector<HTMLInputElement>('#rp-amount')?.select()
  }

  /**
   * `before` has to be read while the old method is still set. If both methods share a form,
   * neither `left` nor `shown` runs, as the form stays in place. The panel is scrolled into view a
   * second time once `shown` is done.
   */
  private pickMethod(key: string): void {
    const before = this.form
    this.method = key
    const { form } = this
    if (before !== form) before?.left?.()
    this.question = null
    this.sheet.setError('')
    this.redraw()
    this.showPanel()
    if (before !== form) void form?.shown?.().then(this.showPanel)
  }

  private readonly showPanel = (): void =>
    this.sheet.body.querySelector('.rp-panel')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })

  /** It was about a payment that is another one now. */
  private dropQuestion(): void {
    // Without a question the sheet's message is about something else, so it stays.
    if (!this.question) return
    this.question = null
    this.sheet.setError('')
    this.redraw()
  }

  /**
   * Runs the form and tells the sheet whether it succeeded: null from the form means false, while
   * an empty message means true without a toast.
   */
  private async submit(): Promise<boolean> {
    this.busy = true
    this.redraw()
    try {
      const message = await this.form!.submit()
      if (message) showToast(message, 'success')
      return message !== null
    } catch (error) {
      // An open charge is something to decide about, not a failure. Other errors are passed on to
      // the sheet.
      if (!(error instanceof OpenCharge)) throw error
      this.question = error.attempt
      this.sheet.setError(attemptText(error.attempt))
      return false
    } finally {
      // Has to be reset before `follow`, which returns at once while busy and would miss what
      // changed during the payment.
      this.busy = false
      this.follow()
      // A message takes some of the room.
      requestAnimationFrame(this.showPanel)
    }
  }

  /**
   * Tries again in spite of the earlier attempt. `past` is set first so that it is in place when
   * the form submits. An attempt that still has to be recorded isn't ended here.
   */
  private goOn(attempt: Attempt): void {
    this.past = attempt
    if (!attempt.unrecorded) end(attempt.id)
    this.question = null
    void this.sheet.submit()
  }

  private body(): TemplateResult {
    const job = findJob(this.jobId)
    if (!job) return html`<p>${JOB_GONE}</p>`
    return html`
      <div ?inert=${this.busy}>
        <p class="rp-job"><strong>Job #${job.jobNumber}</strong> · ${job.customer.name}</p>
        ${collectedPrice(job)}
      </div>
      ${amountFields({
        options: this.options,
        chosen: this,
        onPick: (key) => this.pickAmount(key),
        onInput: (cents) => {
          this.cents = cents
          this.dropQuestion()
        },
      })}
      ${methodButtons(this.offered, this.method, (key) => this.pickMethod(key))}
      ${this.form ? html`<div class="rp-part rp-panel">${this.form.draw()}</div>` : nothing}
    `
  }

  /**
   * A pending question replaces the usual buttons. A form without a `submitLabel` gets no buttons
   * here.
   */
  private foot(): TemplateResult {
    const { question, form, busy } = this
    if (question) {
      return html`
        <button type="button" class="btn" @click=${() => this.goOn(question)}>Go on anyway</button>
        <button type="button" class="btn btn-primary" @click=${() => this.resume(question)}>
          ${question.unrecorded ? 'Record it by hand' : 'Finish that charge'}
        </button>
      `
    }
    if (!form?.submitLabel || !findJob(this.jobId)) return html``
    return html`
      <button type="button" class="btn" @click=${() => this.leave()}>Cancel</button>
      <button
        type="button"
        class="btn btn-primary rp-submit"
        aria-busy=${busy ? 'true' : nothing}
        @click=${() => this.sheet.submit()}
      >
        ${busy ? 'Processing…' : form.submitLabel}
      </button>
    `
  }
}
