import { canDo } from '../../../shared/business/person.ts'
import { InvoiceForm } from '../../../shared/money/invoice-form.ts'
import { providePanel } from './panels.ts'

/** The customer pays later, on the page that the invoice's link opens. */
providePanel({
  key: 'Invoice',
  label: 'Invoice',
  icon: 'send',
  order: 70,
  // What was sent has to be read again.
  mayUse: () => canDo('payments', 'create') && canDo('payments', 'view'),
  open: (collecting) =>
    new InvoiceForm({
      jobId: collecting.jobId,
      invoice: () => ({ amount: Number(collecting.cents) / 100 }),
      redraw: collecting.redraw,
      amountId: 'rp-amount',
      check: () => collecting.checkAmounts(),
    }),
})
