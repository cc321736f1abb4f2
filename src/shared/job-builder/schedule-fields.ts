/*
 * Draws the part of the builder that tells a scheduled job from a quote and, for a job, asks when
 * it is done. A pick is written to the shared state before the refresh, because the redraw reads
 * it there; `state.schedule` stays as it was.
 */
import { html, type TemplateResult } from 'lit-html'
import { scheduleForm } from '../schedule/schedule-form.ts'
import { segmented } from '../ui/fields/segmented.ts'
import type { BuilderView } from './sheet.ts'
import { placeOf } from './state.ts'

export function scheduleFields({ state, refresh }: BuilderView): TemplateResult {
  return html`
    ${segmented({
      label: 'Kind',
      value: state.quote ? 'quote' : 'job',
      segments: [
        { value: 'job', label: 'Scheduled job' },
        { value: 'quote', label: 'Quote' },
      ],
      onPick: (kind) => {
        state.quote = kind === 'quote'
        refresh()
      },
    })}
    ${
      state.quote
        ? html`<p class="fld-help">A quote has no day yet. Schedule it from its page once the customer agrees.</p>`
        : scheduleForm(state.schedule, 'jb', placeOf(state).kind === 'shop')
    }
  `
}
