import { html, nothing, type TemplateResult } from 'lit-html'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { type CardOptions, card } from '../../shared/ui/card.ts'
import { icon } from '../../shared/ui/icons.ts'

/** A form that takes the place of a card's content. What was typed stays over a reload of the working set. */
export interface CardForm {
  /** The name of the pencil that opens it. */
  label: string
  open(job: JobRecord): void
  isOpen(job: JobRecord): boolean
  draw(): TemplateResult | typeof nothing
  close(): void
}

/** A card whose form is missing has no pencil. */
export const cardForms: { customer?: CardForm; schedule?: CardForm } = {}

export function editableCard(
  name: keyof typeof cardForms,
  job: JobRecord,
  options: CardOptions,
  content: () => unknown,
): TemplateResult {
  const form = cardForms[name]
  if (form?.isOpen(job)) return card({ ...options, actions: nothing }, form.draw())
  const pencil = form && editButton(form.label, () => form.open(job), `jp-edit-${name}`)
  return card({ ...options, actions: html`${options.actions ?? nothing} ${pencil ?? nothing}` }, content())
}

/** For people who may change the job. */
export function editButton(label: string, onPress: () => void, className = ''): TemplateResult | typeof nothing {
  if (!canDo('jobs', 'update')) return nothing
  return html`<button type="button" class="btn btn-icon jp-edit ${className}" aria-label=${label} @click=${onPress}>
    ${icon('edit')}
  </button>`
}

export function closeCardForms(): void {
  for (const form of Object.values(cardForms)) form.close()
}
