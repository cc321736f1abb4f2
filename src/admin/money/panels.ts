import type { TemplateResult } from 'lit-html'
import type { Attempt } from '../../shared/money/attempts.ts'
import type { ChosenAmount } from '../../shared/rules/collect.ts'
import type { IconName } from '../../shared/ui/icons.ts'

/**
 * The ways to pay in Collect Payment. Each stands in a file of its own, which `collect.ts` imports, and provides its panel
 * there.
 */

/** What one opening of the dialog collects. The amount is more than 0 whenever a panel is submitted. */
export interface Collecting extends ChosenAmount {
  readonly jobId: string
  /** The chosen panel's key. */
  method: string | null
  /** Of a payment by hand: a cheque's number, or a card payment that has to be recorded. */
  reference: string
  /** The unfinished card charge that the person chose to go on in spite of. */
  past?: Attempt
  redraw(): void
  /**
   * Reads the job once more, right before money is taken: somebody else, or another tab, may have collected it. Throws when
   * the amounts are other ones now, unless that comes from an earlier try under the same id.
   */
  checkAmounts(id?: string): Promise<void>
  /** For what ends after its press did: tells it, and closes the dialog if that is still open. */
  finish(message: string): void
  /** Leads to where a card charge is finished: charged again under its id, or recorded by hand. */
  resume(attempt: Attempt): void
}

export interface PanelForm {
  draw(): TemplateResult
  /** Without one the panel has nothing to submit now. */
  submitLabel: string | null
  /** Messages for the ids of fields that are wrong. */
  validate?(): Record<string, string>
  /**
   * Answers what the person is told once it is done, and the dialog closes; null keeps it open. What is thrown stands in
   * the dialog with everything that was typed.
   */
  submit(): Promise<string | null>
  /** The panel is on the page from here on; settles when it has everything that it shows … */
  shown?(): Promise<void>
  /** … until here. */
  left?(): void
}

export interface Panel {
  /** What `openCollectPayment` is given to begin with this panel. */
  key: string
  label: string
  icon: IconName
  order: number
  /** For whom, when not for everybody who may collect payments. */
  mayUse?: () => boolean
  /** Called once for each opening of the dialog. Panels with the same function share one form. */
  open: (collecting: Collecting) => PanelForm
}

export const panels: Panel[] = []

export function providePanel(panel: Panel): void {
  panels.push(panel)
  panels.sort((a, b) => a.order - b.order)
}

/** Thrown by a panel that must not take money before the person knows of this card charge. */
export class OpenCharge extends Error {
  constructor(readonly attempt: Attempt) {
    super()
  }
}
