import { html, nothing, type TemplateResult } from 'lit-html'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { type CardOptions, card } from '../../shared/ui/card.ts'
import { icon } from '../../shared/ui/icons.ts'

/** A form that takes the place of a card's content. What was typed stays over a reload of the working set. */
export interface CardEditor {
  /** The name of the pencil that opens it. */
  label: string
  open(job: JobRecord): void
  isOpen(job: JobRecord): boolean
  draw(): TemplateResult | typeof nothing
  close(): void
}

/** A card whose editor is missing has no pencil. */
export const cardEditors: { customer?: CardEditor; schedule?: CardEditor } = {}

export function editableCard(
  name: keyof typeof cardEditors,
  job: JobRecord,
  options: CardOptions,
  content: () => unknown,
): TemplateResult {
  const editor = cardEditors[name]
  if (editor?.isOpen(job)) return card({ ...options, actions: nothing }, editor.draw())
  const pencil = editor && editButton(editor.label, () => openEditor(editor, job), `jp-edit-${name}`)
  return card({ ...options, actions: html`${options.actions ?? nothing} ${pencil ?? nothing}` }, content())
}

/** For people who may change the job. */
export function editButton(label: string, onPress: () => void, className = ''): TemplateResult | typeof nothing {
  if (!canDo('jobs', 'update')) return nothing
  return html`<button type="button" class="btn btn-icon jp-edit ${className}" aria-label=${label} @click=${onPress}>
    ${icon('edit')}
  </button>`
}

/** One at a time. */
function openEditor(editor: CardEditor, job: JobRecord): void {
  closeCardEditors()
  editor.open(job)
}

export function closeCardEditors(): void {
  for (const editor of Object.values(cardEditors)) editor.close()
}
