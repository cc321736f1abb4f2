/**
 * Everything that decides what a team member worked and earned in a week, under one name.
 * There is no overtime: an hour has the rate of its shift or its job.
 * The database works out no pay: it keeps rates, percents and the reported sheets (backend/schema/procedures/time.sql).
 */

export { addDays, dayOf, weekOf } from './hours.ts'
export { hourlyPay } from './pay-hourly.ts'
export {
  type Commission,
  commissionBase,
  jobCommission,
  moneyJob,
  saleCommission,
  sharedDriving,
  tipShares,
} from './pay-jobs.ts'
export { type PayWeekRows, payNotSet } from './pay-not-set.ts'
export { csv, reportSnapshot, sameReport } from './pay-sheet.ts'
export { estimateShifts, paidSpans, shiftMinutes } from './pay-shifts.ts'
export { serviceDurations } from './service-time.ts'
