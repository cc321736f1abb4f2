import type { Collecting, PanelForm } from '../../../shared/money/collecting.ts'
import type { ChosenAmount } from '../../../shared/rules/money/collect.ts'
import type { IconName } from '../../../shared/ui/page/icons.ts'

/**
 * The ways to pay in Collect Payment. Each stands in a file of its own, which `collect.ts` imports, and provides its panel
 * there.
 */

/** The dialog, as its panels know it. */
export interface CollectDialog extends Collecting, ChosenAmount {
  /** The chosen panel's key. */
  method: string | null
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
  open: (collecting: CollectDialog) => PanelForm
}

export const panels: Panel[] = []

export function providePanel(panel: Panel): void {
  panels.push(panel)
  panels.sort((a, b) => a.order - b.order)
}
