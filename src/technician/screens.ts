import { type Screens, screens as shared } from '../shared/business/screens.ts'
import type { Collecting, PanelForm } from '../shared/money/collecting.ts'
import type { PayableInvoice } from '../shared/money/payable-invoice.ts'
import type { Phase } from '../shared/rules/jobs/inspect.ts'

/**
 * How one area opens a screen of another, in the table that the shared screens use as well. An opener that is missing
 * belongs to an area that is not there yet, and controls that need it are not shown.
 */
interface TeamScreens extends Screens {
  /** Also calls `onDone` once the inspection is completed. */
  openInspection(jobId: string, phase: Phase, onDone?: () => void): void
  openEdit(jobId: string, what: 'service' | 'price' | 'customer' | 'people' | 'date'): void
  openSendInvoice(jobId: string): void
  /** The part of Collect Payment that asks the customer to pay later, also for what was added on site. */
  invoicePanel(collecting: Collecting, adjustments: () => PayableInvoice['adjustments']): Promise<PanelForm | undefined>
  /** Leads back to where the job was opened. */
  closeJob(): void
  openRefund(jobId: string): void
}

export const screens: Partial<TeamScreens> = shared
