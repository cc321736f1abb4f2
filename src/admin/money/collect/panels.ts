import { canDo } from '../../../shared/business/person.ts'
import type { PanelForm } from '../../../shared/money/collecting.ts'
import { giftCardPanel } from '../../../shared/money/gift-card-panel.ts'
import { METHOD_ICONS } from '../../../shared/money/method-icons.ts'
import type { IconName } from '../../../shared/ui/page/icons.ts'
import { byCard } from './by-card.ts'
import { byHand } from './by-hand.ts'
import { byInvoice } from './by-invoice.ts'
import type { CollectDialog, PanelKey } from './dialog.ts'

/** The ways to pay in Collect Payment, in their order. */

export interface Panel {
  icon: IconName
  /** What somebody needs beside the right to collect payments. */
  mayUse?: () => boolean
  /** Called once for each opening of the dialog. Panels with the same function share one form. */
  open: (collecting: CollectDialog) => PanelForm
}

export const PANELS: Record<PanelKey, Panel> = {
  Square: { icon: METHOD_ICONS.Square, open: byCard },
  Cash: { icon: METHOD_ICONS.Cash, open: byHand },
  Zelle: { icon: METHOD_ICONS.Zelle, open: byHand },
  Check: { icon: METHOD_ICONS.Check, open: byHand },
  'Gift card': { icon: METHOD_ICONS['Gift card'], open: giftCardPanel },
  Other: { icon: METHOD_ICONS.Other, open: byHand },
  // What was sent has to be read again.
  Invoice: { icon: 'send', mayUse: () => canDo('payments', 'view'), open: byInvoice },
}
