import { type Screens, screens as shared } from '../shared/business/screens.ts'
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
  /** Asks the customer to pay an amount later, as a part of Collect Payment; draws itself. */
  invoicePanel(jobId: string, amount: number, onSent: () => void): HTMLElement
  /** Leads back to where the job was opened. */
  closeJob(): void
  openRefund(jobId: string): void
}

export const screens: Partial<TeamScreens> = shared
