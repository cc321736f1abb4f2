import './step-list.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from '../page/icons.ts'

export interface Step {
  label: string
  text?: string
  isDone: boolean
  /** What takes the person there; done steps show none. */
  action?: { label: string; onPress: () => void }
}

export interface StepListOptions {
  label: string
  steps: readonly Step[]
  /** For steps that follow each other: they carry numbers, and the first open one is marked as the next. */
  inOrder?: boolean
}

/** What has been done and what is left to do. */
export function stepList({ label, steps, inOrder = false }: StepListOptions): TemplateResult {
  const next = inOrder ? steps.findIndex(({ isDone }) => !isDone) : -1
  return html`<ol class="plain-list steps" role="list" aria-label=${label}>
    ${steps.map(
      ({ label, text, isDone, action }, at) => html`<li
        class=${isDone ? 'steps-done' : at === next ? 'steps-now' : ''}
        aria-current=${at === next ? 'step' : nothing}
      >
        <span class="steps-mark" aria-hidden="true">${isDone ? icon('check', 'sm') : inOrder ? at + 1 : nothing}</span>
        <span class="steps-text">
          <span>${isDone ? html`<span class="sr-only">Done: </span>` : nothing}${label}</span>
          ${text ? html`<small class="muted small">${text}</small>` : nothing}
        </span>
        ${
          action && !isDone
            ? html`<button type="button" class="btn" aria-label="${action.label}: ${label}" @click=${action.onPress}>
                ${action.label}
              </button>`
            : nothing
        }
      </li>`,
    )}
  </ol>`
}
