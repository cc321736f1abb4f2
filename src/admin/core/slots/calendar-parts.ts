import type { TemplateResult } from 'lit-html'

/** What another area shows on the calendar while it has something to say: a banner on wide screens, a chip on phones. */
export const calendarParts: {
  banner?: () => TemplateResult | undefined
  chip?: () => TemplateResult | undefined
} = {}
