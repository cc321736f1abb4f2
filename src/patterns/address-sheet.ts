import { html } from 'lit-html'
import { field, open, switchRow } from '../shared/ui/edit-sheet.ts'
import { segmented } from '../shared/ui/segmented.ts'

/** A sheet with everything a sheet can have. */
export function openAddressSheet(): void {
  const textOf = (id: string) => (document.getElementById(id) as HTMLInputElement).value.trim()
  open({
    title: 'Edit address',
    saveLabel: 'Save address',
    body: html`
      ${segmented({
        label: 'Kind of address',
        value: 'home',
        segments: [
          { value: 'home', label: 'Home', icon: 'home' },
          { value: 'work', label: 'Work', icon: 'building' },
        ],
      })}
      ${field({ id: 'ad-street', label: 'Street', value: '12 Main St' })}
      <div class="es-grid2">
        ${field({ id: 'ad-city', label: 'City', value: 'Austin' })}
        ${field({ id: 'ad-zip', label: 'ZIP', value: '78701', attrs: { inputmode: 'numeric' } })}
      </div>
      ${field({ id: 'ad-note', label: 'Gate code', optional: true, help: 'Only your team sees this.' })}
      ${switchRow({ id: 'ad-main', label: 'Main address', help: 'New jobs start with it.', checked: true })}
    `,
    validate: () => ({
      'ad-zip': /^\d{5}$/.test(textOf('ad-zip')) ? '' : 'Enter a 5-digit ZIP.',
      'ad-street': textOf('ad-street') ? '' : 'Enter the street.',
    }),
    onSave: () => new Promise((resolve) => setTimeout(resolve, 900)),
    deleteLabel: 'Delete address',
    deleteName: 'Home · 12 Main St',
    onDelete: () => undefined,
  })
}
