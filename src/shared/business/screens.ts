import type { Row } from '../platform/database.ts'
import type { ReceiptChoice } from '../rules/money/receipt-choice.ts'
import type { VehicleName } from '../rules/vehicles/vehicle-info.ts'
import type { LogLine } from './activity-log.ts'

/**
 * How one area of the console opens a screen of another. Each area fills in its own; an opener that is missing
 * belongs to an area that is not there yet, and controls that need it are not shown (`if (screens.openJob)`).
 */
export interface Screens {
  /** The job page, by its id. */
  openJob(id: string, section?: 'pay' | 'schedule'): void
  /** Lets the person choose a job's status. */
  openStatusPicker(id: string): void
  openNewJob(prefill?: { customerId?: string; date?: string; time?: string; assigned?: string[]; notes?: string }): void
  openEstimate(id: string): void
  openNewEstimate(): void
  openEvent(id: string): void
  openNewEvent(prefill?: { date?: string; time?: string; employeeIds?: string[] }): void
  /** The customer's profile, by the customer's database id. */
  openCustomer(customerId: string): void
  openNewCustomer(prefill?: { phone?: string }): void
  openEditCustomer(customerId: string): void
  /** Lets the person choose or make a customer; null when they leave without one. */
  pickCustomer(): Promise<string | null>
  /**
   * The editor of a customer's vehicle, or of new ones: `another` names the button that goes on with the next, `line` is
   * what the log says of all of them. Answers with the vehicles that were saved.
   */
  openVehicle(options: {
    customerId: string
    vehicleId?: string
    another?: string
    line?: (vehicles: readonly VehicleName[]) => LogLine
  }): Promise<Row<'vehicles'>[]>
  /** The lines of a saved job; answers whether they were changed. */
  editItems(jobId: string): Promise<boolean>
  /** The jobs list, narrowed to one customer's jobs. */
  openJobsOf(customerId: string): void
  /** Without a job the person chooses one first. The method is one of the panels, such as "Gift card". */
  openCollectPayment(jobId?: string, method?: string): void
  /** Lets the person choose the job that is paid, and opens Collect Payment for it. */
  openPaymentPicker(): void
  /** The job's invoice, to look at, print and send. */
  openInvoice(jobId: string): void
  openSendInvoice(jobId: string): void
  /** Lets the person choose one of the job's payments and mail its receipt. */
  /** Of the given payment, or of one that the person chooses there. */
  openReceipt(jobId: string, payment?: ReceiptChoice): void
  /** Gives money back to the card or the gift card that paid; settles once the dialog is there. */
  openRefund(jobId: string): void
  /** Takes a payment by store credit off the job again, after a question. */
  returnCredit(jobId: string, paymentId: string): void
  openNewGiftCard(): void
  /** Answers whether it opened: a customer's conversation needs the right to see messages. */
  openMessageCenter(conversation?: string): boolean
  /** The Owner's settings of the business, or one of their panes. */
  openPreferences(section?: string): void
  /** The places where customers bring their vehicle. */
  openShops(): void
}

export const screens: Partial<Screens> = {}
