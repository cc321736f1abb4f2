import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import * as TovrenaAssignPicker from '../ui/fields/assign-picker.ts'

type Options = TovrenaAssignPicker.AssignPickerOptions<string> & { idp: string; label: string }

/** A labelled picker of people. It draws itself, so that a redraw of the form leaves its open list alone. */
export function peopleField({ label, ...options }: Options): TemplateResult {
  const { idp } = options
  const mountOnce = (host?: Element) => {
    if (host && !host.childElementCount) TovrenaAssignPicker.mount(host as HTMLElement, options)
  }
  return html`<div class="fld" role="group" aria-labelledby="${idp}-label">
    <span class="fld-label" id="${idp}-label">${label}</span>
    <div id=${idp} ${ref(mountOnce)}></div>
  </div>`
}
