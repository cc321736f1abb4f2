import type { TemplateResult } from 'lit-html'

/** What another area shows on the calendar while it has something to say: a banner on wide screens, a chip on phones. */
interface CalendarParts {
  banner(): TemplateResult | undefined
  chip(): TemplateResult | undefined
}

let provided: CalendarParts | undefined

export function provideCalendarParts(parts: CalendarParts): void {
  provided = parts
}

export const calendarParts = () => provided
