import { openAddress } from './customers/address-sheet.ts'
import { openVehicle } from './customers/vehicle-sheet.ts'
import { parseAddressLine } from './rules/customers/address-line.ts'

/**
 * Modules that both apps publish on `window` under these names, for scripts outside the bundle. What such a module
 * exports stays, whether or not anything here calls it. Each app adds its own in its `globals.ts`.
 */

export * as TovrenaVehicle from './inspection/vehicle-drawing.ts'
export * as JobBuilder from './job-builder/job-builder.ts'
export * as TovrenaMsgCenter from './messages/center.ts'
export * as TovrenaRoute from './platform/app-route.ts'
export * as TovrenaNative from './platform/native.ts'
export * as TovrenaPush from './platform/push.ts'
export * as TovrenaSquare from './platform/square-web.ts'
export * as TovrenaVehicleLibrary from './platform/vehicle-library.ts'
export * as TovrenaVinScan from './platform/vin-scan.ts'
export * as TovrenaEvents from './rules/calendar/events.ts'
export * as TovrenaPrice from './rules/catalog/price.ts'
export * as TovrenaContacts from './rules/customers/contacts.ts'
export * as TovrenaDropoff from './rules/jobs/dropoff.ts'
export * as TovrenaInspect from './rules/jobs/inspect.ts'
export * as TovrenaJobItems from './rules/jobs/job-items.ts'
export * as TovrenaPlace from './rules/jobs/place.ts'
export * as TovrenaSms from './rules/messages/sms.ts'
export * as TovrenaDiscount from './rules/money/discount.ts'
export * as TovrenaGift from './rules/money/gift.ts'
export * as TovrenaPerms from './rules/settings/permissions.ts'
export * as TovrenaTZ from './rules/time/tz.ts'
export * as TovrenaVehicleInfo from './rules/vehicles/vehicle-info.ts'
export * as TovrenaDriveReturn from './schedule/drive-return.ts'
export * as TovrenaDropoffUI from './schedule/dropoff-fields.ts'
export * as TovrenaOmw from './schedule/on-my-way.ts'
export * as TovrenaBusinessSwitch from './shell/business-switch.ts'
export * as TovrenaShell from './shell/shell.ts'
export * as TovrenaTheme from './ui/page/theme.ts'
export * as TovrenaEditSheet from './ui/sheet/edit-sheet.ts'
export * as TovrenaVehicleForm from './vehicles/screen.ts'

export const TovrenaCustomerSheets = { openAddress, openVehicle, parseAddressLine }
