/** The business's preferences: defaults, merging of what is stored, and the checks of their editors. */

export {
  fillTemplate,
  MAX_TEMPLATES,
  PLACEHOLDERS,
  TEMPLATE_DEFAULTS,
  type TextTemplate,
} from '../messages/text-templates.ts'
export { labelOf as minutesLabel, minutesOf as labelMinutes } from '../time/clock.ts'
export { weekOrder, weekStartDate } from '../time/week.ts'
export * from './prefs-booking-page.ts'
export * from './prefs-calendar.ts'
export * from './prefs-documents.ts'
export * from './prefs-forms.ts'
export * from './prefs-job.ts'
export * from './prefs-locale.ts'
