/*
 * Opens the sheet that the address and vehicle editors share. The caller brings the fields, checks
 * and save; added here are the title, the button labels and the default switch, which writes
 * straight into the caller's form object.
 */
import { html, type TemplateResult } from 'lit-html'
import { open, type SheetHandle, type SheetOptions } from '../ui/sheet/edit-sheet.ts'
import { defaultSwitch } from './entry-fields.ts'

interface EntrySheetOptions extends Omit<SheetOptions, 'title' | 'saveLabel' | 'deleteLabel' | 'body'> {
  thing: 'address' | 'vehicle'
  /** Begins the ids of the sheet's fields. */
  prefix: string
  /**
   * A new entry gets the focus in an input and no delete button, even if the caller passed
   * onDelete.
   */
  isNew: boolean
  form: { isDefault: boolean }
  wasDefault: () => boolean
  fields: () => TemplateResult
}

/** One of a customer's addresses or vehicles, of which one is the default. */
export function openEntry(options: EntrySheetOptions): SheetHandle {
  const { thing, prefix, isNew, form, wasDefault, fields, onDelete, ...sheet } = options
  return open({
    ...sheet,
    title: `${isNew ? 'New' : 'Edit'} ${thing}`,
    saveLabel: `Save ${thing}`,
    initialFocus: isNew ? 'input' : undefined,
    // A function, so that wasDefault() and form.isDefault are read when the body is drawn, not
    // when the sheet is opened.
    body: () => html`
      ${fields()}
      ${defaultSwitch({
        id: `${prefix}-default`,
        thing,
        wasDefault: wasDefault(),
        checked: form.isDefault,
        onChange: (on) => {
          form.isDefault = on
        },
      })}
    `,
    deleteLabel: `Delete ${thing}`,
    onDelete: isNew ? undefined : onDelete,
  })
}
