import { html, type TemplateResult } from 'lit-html'
import { open, type SheetHandle, type SheetOptions } from '../ui/edit-sheet.ts'
import { defaultSwitch } from './entry-fields.ts'

interface EntrySheetOptions extends Pick<SheetOptions, 'validate' | 'deleteName' | 'onDelete'> {
  thing: 'address' | 'vehicle'
  /** Begins the ids of the sheet's fields. */
  prefix: string
  /** None for a new one. */
  entry?: { isDefault?: boolean | null } | null
  fields: TemplateResult
  onSave: (isDefault: boolean) => unknown
}

/** One of a customer's addresses or vehicles, of which one is the default. */
export function openEntry(options: EntrySheetOptions): SheetHandle {
  const { thing, prefix, entry, fields, onSave, onDelete, ...sheet } = options
  let isDefault = Boolean(entry?.isDefault)
  return open({
    ...sheet,
    title: `${entry ? 'Edit' : 'New'} ${thing}`,
    saveLabel: `Save ${thing}`,
    initialFocus: entry ? undefined : 'input',
    body: html`
      ${fields}
      ${defaultSwitch({
        id: `${prefix}-default`,
        thing,
        wasDefault: isDefault,
        onChange: (on) => {
          isDefault = on
        },
      })}
    `,
    onSave: () => onSave(isDefault),
    deleteLabel: `Delete ${thing}`,
    onDelete: entry ? onDelete : undefined,
  })
}
