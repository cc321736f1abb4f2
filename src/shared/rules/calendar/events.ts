/** Calendar events and repeating series. */

export { minutesOf } from '../time/clock.ts'
export * from './event-form.ts'
export * from './event-times.ts'
export * from './event-types.ts'
