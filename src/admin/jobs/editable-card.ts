import { html, nothing, type TemplateResult } from 'lit-html'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { type CardOptions, card } from '../../shared/ui/lists/card.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import type { CardEditor } from './card-editor.ts'

/** A card of the job page whose pencil puts a form in the place of its content. */
export function editableCard<Form extends object>(
  editor: CardEditor<Form>,
  job: JobRecord,
  options: CardOptions,
  content: () => unknown,
): TemplateResult {
  if (editor.isOpen(job)) return card({ ...options, actions: nothing }, editor.draw())
  const { label, pencil } = editor.options
  const actions = html`${options.actions ?? nothing} ${editButton(label, () => editor.open(job), pencil)}`
  return card({ ...options, actions }, content())
}

/** For people who may change the job. */
export function editButton(label: string, onPress: () => void, className = ''): TemplateResult | typeof nothing {
  if (!canDo('jobs', 'update')) return nothing
  return html`<button type="button" class="btn btn-icon jp-edit ${className}" aria-label=${label} @click=${onPress}>
    ${icon('edit')}
  </button>`
}
