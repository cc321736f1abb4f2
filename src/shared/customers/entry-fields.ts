import type { TemplateResult } from 'lit-html'
import { type FieldOptions, field, switchRow } from '../ui/sheet/edit-sheet.ts'

/** Makes fields that keep their trimmed text in a form, each under the key that ends its id. */
export function fieldsOf<Key extends string>(prefix: string, form: Record<Key, string>) {
  // A field that is redrawn while somebody types keeps the space behind the last word.
  const typed: Partial<Record<Key, string>> = {}
  return (key: Key, label: string, options: Omit<FieldOptions, 'id' | 'label'> = {}): TemplateResult =>
    field({
      ...options,
      id: `${prefix}-${key.toLowerCase()}`,
      label,
      value: typed[key]?.trim() === form[key] ? typed[key] : form[key],
      onInput: (text) => {
        typed[key] = text
        form[key] = text.trim() as (typeof form)[Key]
      },
    })
}

interface DefaultSwitchOptions {
  id: string
  thing: 'address' | 'vehicle'
  wasDefault: boolean
  checked?: boolean
  onChange: (on: boolean) => void
}

/** A default passes on only to another entry, so its own switch can't be turned off. */
export function defaultSwitch({ id, thing, wasDefault, checked = wasDefault, onChange }: DefaultSwitchOptions) {
  return switchRow({
    id,
    label: `Default ${thing}`,
    checked,
    disabled: wasDefault,
    help: wasDefault ? `To change it, make another ${thing} the default.` : undefined,
    onChange,
  })
}
