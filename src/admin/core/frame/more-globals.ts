import * as TovrenaGiftThemes from '../../../shared/money/giftcard-themes.ts'
import * as InvoiceDoc from '../../../shared/money/invoice-doc.ts'
import * as namespaces from '../../../shared/namespaces.ts'
import * as TovrenaCatalog from '../../../shared/rules/catalog/catalog.ts'
import * as TovrenaEstimates from '../../../shared/rules/invoices/estimates.ts'
import * as TovrenaInvoiceState from '../../../shared/rules/invoices/invoice-state.ts'
import * as TovrenaPastDue from '../../../shared/rules/invoices/past-due-reminders.ts'
import * as TovrenaAnalytics from '../../../shared/rules/lists/analytics.ts'
import * as TovrenaTime from '../../../shared/rules/pay/hours.ts'
import * as TovrenaMiles from '../../../shared/rules/pay/miles.ts'
import * as TovrenaPay from '../../../shared/rules/pay/pay.ts'
import * as TovrenaScheduleFields from '../../../shared/schedule/schedule-fields.ts'
import * as TovrenaAssignPicker from '../../../shared/ui/fields/assign-picker.ts'
import { createDropdown } from '../../../shared/ui/fields/dropdown.ts'

/** Published after the first load: the page does without most of this until somebody opens a sheet. */
Object.assign(window, namespaces, {
  InvoiceDoc,
  TovrenaAnalytics,
  TovrenaAssignPicker,
  TovrenaCatalog,
  TovrenaEstimates,
  TovrenaGiftThemes,
  TovrenaInvoiceState,
  TovrenaMiles,
  TovrenaPastDue,
  TovrenaPay,
  TovrenaScheduleFields,
  TovrenaTime,
  createDropdown,
})
