import { html, type TemplateResult } from 'lit-html'
import { type SegmentedOptions, segmented } from '../../shared/ui/segmented.ts'

/** One choice out of a few with its name above it, in line with the other fields. */
export function choice<V extends string>(options: SegmentedOptions<V>): TemplateResult {
  return html`<div class="fld"><span class="fld-label" aria-hidden="true">${options.label}</span>${segmented(options)}</div>`
}
