/*
 * Draws the fields for a van or a piece of equipment and keeps the noted ones in a list in memory,
 * whose names are shown above the fields.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { field, typedInto } from '../../../shared/ui/sheet/edit-sheet.ts'

/** Vans and equipment, noted for as long as the page is open. */

export interface Resource {
  name: string
  type: string
  notes: string
}

/**
 * Lives in the module, so it outlasts closing and reopening the form but not a reload. Names
 * appear in the order they were noted.
 */
const noted: Resource[] = []

export const noteResource = (resource: Resource) => noted.push(resource)

export function resourceFields(resource: Resource): TemplateResult {
  const text = typedInto(resource, 'pe-resource')
  return html`
    <p class="fld-help">
      Resources are kept on this page only, until it is loaded again.
      ${noted.length ? html`Noted so far: ${noted.map(({ name }) => name).join(', ')}.` : nothing}
    </p>
    ${field({ ...text('name'), id: 'pe-resource', label: 'Resource Name' })}
    ${field({ ...text('type'), label: 'Type', options: ['Van', 'Equipment', 'Other'] })}
    ${field({ ...text('notes'), label: 'Notes', tag: 'textarea' })}
  `
}
