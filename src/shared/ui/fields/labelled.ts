import '../sheet/edit-sheet.css'
import { html, nothing, type TemplateResult } from 'lit-html'

export interface LabelOptions {
  id: string
  label: string
  /** For fields that explain themselves to the eye. */
  hiddenLabel?: boolean
  optional?: boolean
  help?: string | TemplateResult
}

/** The frame of a form's field, for controls of their own kind: name, help, and the place of its error. */
export function labelled(
  { id, label, hiddenLabel, optional, help }: LabelOptions,
  control: TemplateResult,
): TemplateResult {
  return html`<div class="fld">
    <label for=${id} class=${hiddenLabel ? 'sr-only' : nothing}>${label}${optional ? html`<span class="es-opt"> (optional)</span>` : nothing}</label>
    ${control}
    ${help ? html`<p class="fld-help" id="${id}-help">${help}</p>` : nothing}
    <p class="fld-err" id="${id}-err" role="alert"></p>
  </div>`
}
