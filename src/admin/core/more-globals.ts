import { openAddress } from '../../shared/customers/address-sheet.ts'
import { openVehicle } from '../../shared/customers/vehicle-sheet.ts'
import * as JobBuilder from '../../shared/job-builder/job-builder.ts'
import * as TovrenaGiftThemes from '../../shared/money/giftcard-themes.ts'
import * as InvoiceDoc from '../../shared/money/invoice-doc.ts'
import * as TovrenaPush from '../../shared/platform/push.ts'
import * as TovrenaSquare from '../../shared/platform/square-web.ts'
import * as TovrenaVehicleLibrary from '../../shared/platform/vehicle-library.ts'
import * as TovrenaVinScan from '../../shared/platform/vin-scan.ts'
import { parseAddressLine } from '../../shared/rules/address-line.ts'
import * as TovrenaAnalytics from '../../shared/rules/analytics.ts'
import * as TovrenaCatalog from '../../shared/rules/catalog.ts'
import * as TovrenaDiscount from '../../shared/rules/discount.ts'
import * as TovrenaEstimates from '../../shared/rules/estimates.ts'
import * as TovrenaEvents from '../../shared/rules/events.ts'
import * as TovrenaGift from '../../shared/rules/gift.ts'
import * as TovrenaInspect from '../../shared/rules/inspect.ts'
import * as TovrenaInvoiceState from '../../shared/rules/invoice-state.ts'
import * as TovrenaMiles from '../../shared/rules/miles.ts'
import * as TovrenaPastDue from '../../shared/rules/past-due.ts'
import * as TovrenaPay from '../../shared/rules/pay.ts'
import * as TovrenaSms from '../../shared/rules/sms.ts'
import * as TovrenaTime from '../../shared/rules/time.ts'
import * as TovrenaDriveReturn from '../../shared/schedule/drive-return.ts'
import * as TovrenaDropoffUI from '../../shared/schedule/dropoff-fields.ts'
import * as TovrenaOmw from '../../shared/schedule/on-my-way.ts'
import * as TovrenaScheduleFields from '../../shared/schedule/schedule-fields.ts'
import * as TovrenaAssignPicker from '../../shared/ui/assign-picker.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import * as TovrenaVehicleForm from '../../shared/vehicles/screen.ts'

/** Published after the first load: the page does without most of this until somebody opens a sheet. */
Object.assign(window, {
  InvoiceDoc,
  JobBuilder,
  TovrenaAnalytics,
  TovrenaAssignPicker,
  TovrenaCatalog,
  TovrenaCustomerSheets: { openAddress, openVehicle, parseAddressLine },
  TovrenaDiscount,
  TovrenaDriveReturn,
  TovrenaDropoffUI,
  TovrenaEditSheet,
  TovrenaEstimates,
  TovrenaEvents,
  TovrenaGift,
  TovrenaGiftThemes,
  TovrenaInspect,
  TovrenaInvoiceState,
  TovrenaMiles,
  TovrenaOmw,
  TovrenaPastDue,
  TovrenaPay,
  TovrenaPush,
  TovrenaScheduleFields,
  TovrenaSms,
  TovrenaSquare,
  TovrenaTime,
  TovrenaVehicleForm,
  TovrenaVehicleLibrary,
  TovrenaVinScan,
})
