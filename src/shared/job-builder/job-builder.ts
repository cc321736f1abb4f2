/** Jobs and their lines, built on a sheet. Both apps use it. */
export { editItems } from './edit-items.ts'
export { open } from './new-job.ts'
export { pickCustomer } from './pick-customer.ts'
