/** The console's lists: which records pass the chips and the search, and in what order. */

export { customerJobs, customerStage, jobsByCustomer, STAGES, type Stage, type StagedJob } from '../customers/stage.ts'
export * from './list-customers.ts'
export * from './list-gift-cards.ts'
export * from './list-jobs.ts'
export * from './list-payments.ts'
export * from './list-proposals.ts'
