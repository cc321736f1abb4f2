/**
 * Everything that decides what a team member worked and earned in a week, under one name.
 * The database works out no pay: it keeps rates, percents and the reported sheets (backend/schema/procedures/time.sql).
 */

export { addDays, dayOf, weekOf } from './hours.ts'
export { type HourlyPart, type HourlyPay, hourlyPay } from './pay-hourly.ts'
export {
  type Commission,
  commissionBase,
  type DrivingLeg,
  jobCommission,
  moneyJob,
  saleCommission,
  sharedDriving,
  type TipShares,
  tipShares,
} from './pay-jobs.ts'
export { type NotSetItem, type PayWeekRows, payNotSet } from './pay-not-set.ts'
export { csv, type PayPart, type PaySheet, reportSnapshot, sameReport, type TimesheetRow } from './pay-sheet.ts'
export { estimateShifts, type PaidSpan, paidSpans, type ShiftEstimate, shiftMinutes } from './pay-shifts.ts'
export { type ServiceDuration, serviceDurations } from './service-time.ts'
