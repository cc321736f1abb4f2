/*
 * Runs the dialog that takes a payment on one job, on top of what `CollectingSheet` shares with
 * it. Picking a method looks up its panel, opens that panel's form once and draws it under the
 * amounts. Saving goes from the sheet through `take` to the base class, and the resulting message
 * decides whether the save counts as done. Changes in the store refresh the offered amounts,
 * except while a payment is running or after closing.
 */
import './collect.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { canDo } from '../../../shared/business/person.ts'
import { findJob, onChange } from '../../../shared/business/store.ts'
import { type Attempt, attemptText } from '../../../shared/money/attempts.ts'
import { CollectingSheet, collectOpener, JOB_GONE, type PanelForm } from '../../../shared/money/collecting.ts'
import { APP_CONFIG } from '../../../shared/platform/config.ts'
import {
  type AmountKey,
  type AmountOption,
  amountOptions,
  type ChosenAmount,
  choiceAfterChange,
  choose,
  firstChoice,
} from '../../../shared/rules/money/collect.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { collectedPrice } from '../pricing/job-price.ts'
import { amountFields, methodButtons } from './collect-fields.ts'
import type { CollectDialog, PanelKey } from './dialog.ts'
import { PANELS, type Panel } from './panels.ts'

/** Collect Payment: how much is paid on a job, and by which panel. */

export const openCollectPayment = collectOpener((jobId, method?: string) => new CollectSheet(jobId, method))

/**
 * Adds the choice of amount and method to the base class, which brings `busy`, `closed`,
 * `reference` and the handling of questions. The protected getters below are this dialog's part of
 * that work.
 */
class CollectSheet extends CollectingSheet implements CollectDialog {
  method: PanelKey | null = null
  option: AmountKey
  cents: number | null

  private options: AmountOption[]
  /**
   * Cash, Zelle, Check and Other all open with `byHand`, so they share one entry here, and notes
   * typed under Cash are still there under Check.
   */
  private readonly forms = new Map<Panel['open'], PanelForm>()
  readonly sheet: TovrenaEditSheet.SheetHandle

  /**
   * The order matters: the options give the first amount, the sheet's callbacks read both, and a
   * method can be picked only once the sheet exists.
   */
  constructor(jobId: string, method?: string) {
    super(jobId)
    this.options = this.offeredAmounts()
    const { option, cents } = firstChoice(this.options)
    this.option = option
    this.cents = cents
    // The returned function has to be called on closing, or the store would keep calling a dialog
    // that is gone.
    const stopFollowing = onChange(() => this.follow())
    this.sheet = TovrenaEditSheet.open({
      title: 'Collect Payment',
      className: 'rp',
      body: () => this.body(),
      foot: () => this.foot(),
      isDirty: () => false,
      validate: () => ({
        'rp-amount': Number(this.cents) > 0 ? '' : 'Please enter a valid payment amount.',
        ...this.form?.validate?.(),
      }),
      // Null from `take` means that no payment was made, and the sheet is told false. A string,
      // even an empty one, counts as done, but an empty one shows no toast.
      onSave: async () => {
        const message = await this.take()
        if (message) showToast(message, 'success')
        return message === null ? false : undefined
      },
      beforeClose: () => this.mayClose,
      // `closed` is set before the form is told, so a redraw that the form asks for while leaving
      // has no sheet to touch.
      onClose: () => {
        this.closed = true
        stopFollowing()
        this.form?.left?.()
      },
    })
    // Looking the text up among the offered keys gives it the right type and also drops methods
    // this person may not use.
    const asked = this.offered.find((key) => key === method)
    if (asked) this.pickMethod(asked)
  }

  /**
   * The offer as one comparable string. Amounts of 200, 50 and null give "200,50,", so a changed
   * price changes the text.
   */
  protected get offer(): string {
    return this.offeredAmounts()
      .map(({ amount }) => amount)
      .join()
  }

  /**
   * For forms that end by themselves and not through the sheet's save. During a save it just shows
   * the message.
   */
  finish(message: string): void {
    showToast(message, 'success')
    if (!this.busy) this.sheet.close()
  }

  /**
   * Takes over an earlier attempt's amount, reference and method. The amount is matched in whole
   * units: 5000 cents selects the option of 50, and without such an option the choice becomes
   * 'custom'. `setError` follows `pickMethod`, which would otherwise wipe the message.
   */
  resume(attempt: Attempt): void {
    if (attempt.jobId !== this.jobId) return void openCollectPayment(attempt.jobId)
    this.reference = attempt.unrecorded ?? ''
    this.cents = attempt.cents
    this.option = this.options.find(({ amount }) => amount === attempt.cents / 100)?.key ?? 'custom'
    this.pickMethod(attempt.unrecorded ? 'Other' : 'Square')
    this.sheet.setError(attemptText(attempt))
  }

  protected get isFresh(): boolean {
    return !this.method
  }

  /**
   * The right to create payments is needed for every method, and `mayUse` can ask for more on top:
   * Invoice also needs the right to view. The keys keep the order in which `PANELS` lists them.
   */
  private get offered(): PanelKey[] {
    if (!canDo('payments', 'create')) return []
    return (Object.keys(PANELS) as PanelKey[]).filter((key) => PANELS[key].mayUse?.() ?? true)
  }

  /**
   * Opens the form at the first read and returns the same one from then on, so drawing again
   * doesn't lose what was typed.
   */
  protected get form(): PanelForm | undefined {
    if (!this.method) return undefined
    const { open } = PANELS[this.method]
    const form = this.forms.get(open) ?? open(this)
    this.forms.set(open, form)
    return form
  }

  /**
   * A job that has left the store gives no new offer, so the last one stays.
   */
  private offeredAmounts(): AmountOption[] {
    const job = findJob(this.jobId)
    return job ? amountOptions(job, APP_CONFIG.settings) : this.options
  }

  /** While a payment is on its way the dialog keeps showing what was asked for. */
  private follow(): void {
    // What is skipped here during a payment is made up for by the call at the end of `take`.
    if (this.busy || this.closed) return
    const before = this.options
    this.options = this.offeredAmounts()
    this.setAmount(choiceAfterChange(this, before, this.options))
  }

  private setAmount({ option, cents }: ChosenAmount): void {
    this.option = option
    this.cents = cents
    this.redraw()
  }

  /**
   * With 'custom' the amount is meant to be typed, so its field is selected after the redraws.
   */
  private pickAmount(key: AmountKey): void {
    this.setAmount(choose(key, this.options, this))
    this.dropQuestion()
    if (key === 'custom') this.sheet.body.querySelector<HTMLInputElement>('#rp-amount')?.select()
  }

  /**
   * The old form is read before `method` changes, because the getter depends on it. Going from
   * Cash to Zelle keeps the same form, so it is told neither that it was left nor that it is
   * shown. A form that loads something may grow, hence the second scroll after `shown`.
   */
  private pickMethod(key: PanelKey): void {
    const before = this.form
    this.method = key
    const { form } = this
    if (before !== form) before?.left?.()
    this.dropQuestion()
    this.sheet.setError('')
    this.redraw()
    this.showPanel()
    if (before !== form) void form?.shown?.().then(this.showPanel)
  }

  private readonly showPanel = (): void =>
    this.sheet.body.querySelector('.rp-panel')?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })

  /**
   * The `finally` part runs after success, refusal and failure alike. It relies on the base class
   * having cleared `busy` by then, since `follow` does nothing while it is set.
   */
  protected override async take(): Promise<string | null> {
    try {
      return await super.take()
    } finally {
      this.follow()
      // A message takes some of the room.
      requestAnimationFrame(this.showPanel)
    }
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
      ${this.form ? html`<div class="stack-3 rp-panel">${this.form.draw()}</div>` : nothing}
    `
  }

  /**
   * A question from the base class goes before the usual buttons. Those are also left out when the
   * form has no `submitLabel` or the job is gone.
   */
  private foot(): TemplateResult {
    const question = this.questionFoot()
    if (question) return question
    const { form, busy } = this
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
