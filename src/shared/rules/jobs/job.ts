/** What the job page and the customer profile show, under one name. */

export * from '../messages/own-phone.ts'
export * from '../time/durations.ts'
export * from '../values/person-names.ts'
export * from './job-money.ts'
export * from './job-steps.ts'
