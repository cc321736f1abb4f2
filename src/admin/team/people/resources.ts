import { html, nothing, type TemplateResult } from 'lit-html'
import { field } from '../../../shared/ui/edit-sheet.ts'

/** Vans and equipment, noted for as long as the page is open. */

export interface Resource {
  name: string
  type: string
  notes: string
}

const noted: Resource[] = []

export const noteResource = (resource: Resource) => noted.push(resource)

export function resourceFields(resource: Resource): TemplateResult {
  const set = (key: keyof Resource) => (value: string) => {
    resource[key] = value
  }
  return html`
    <p class="fld-help">
      Resources are kept on this page only, until it is loaded again.
      ${noted.length ? html`Noted so far: ${noted.map(({ name }) => name).join(', ')}.` : nothing}
    </p>
    ${field({ id: 'pe-resource', label: 'Resource Name', value: resource.name, onInput: set('name') })}
    ${field({
      id: 'pe-resource-type',
      label: 'Type',
      options: ['Van', 'Equipment', 'Other'],
      value: resource.type,
      onInput: set('type'),
    })}
    ${field({ id: 'pe-resource-notes', label: 'Notes', tag: 'textarea', value: resource.notes, onInput: set('notes') })}
  `
}
