import './stage-badge.css'
import { html, type TemplateResult } from 'lit-html'
import type { Stage } from '../../../shared/rules/lists/lists.ts'

export const STAGE_LABEL: Record<Stage, string> = {
  lead: 'Lead',
  new: 'New',
  contacted: 'Contacted',
  existing: 'Existing',
}

/** How far a customer has come with the business. */
export const stageBadge = (stage: Stage): TemplateResult =>
  html`<span class="badge stage-${stage}">${STAGE_LABEL[stage]}</span>`
