/*
 * Describes what the payment dialog shows its panels: the shared collecting state, the chosen
 * amount and the chosen method.
 */
import type { Collecting } from '../../../shared/money/collecting.ts'
import type { ChosenAmount } from '../../../shared/rules/money/collect.ts'
import type { CollectMethod } from '../../../shared/rules/money/payment-methods.ts'

export type PanelKey = CollectMethod | 'Invoice'

/** The dialog, as its panels know it. */
export interface CollectDialog extends Collecting, ChosenAmount {
  /**
   * Null until a method is picked.
   */
  method: PanelKey | null
}
