/*
 * Opens the shared card form for the dialog, with this screen's wording for a missing Square
 * connection and for a form that fails to load.
 */
import { cardPanel } from '../../../shared/money/card-panel.ts'
import type { Collecting, PanelForm } from '../../../shared/money/collecting.ts'

export const byCard = (collecting: Collecting): PanelForm =>
  cardPanel(collecting, {
    notConnected:
      "Square isn't connected yet — the Owner can connect it in Preferences → Payments. Cash, Zelle, Check and Other still work.",
    notLoaded: 'Unable to load the card form (requires HTTPS). Please try again on the live site.',
  })
