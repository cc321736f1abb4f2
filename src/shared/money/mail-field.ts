import type { TemplateResult } from 'lit-html'
import { isMailAddress } from '../rules/text.ts'
import { field } from '../ui/edit-sheet.ts'

interface MailFieldOptions {
  id: string
  label: string
  value: string
  onInput: (value: string) => void
}

/** Where an invoice or a receipt goes: the customer's address, or another one for this time. */
export const mailField = (options: MailFieldOptions): TemplateResult =>
  field({ ...options, type: 'email', attrs: { maxlength: 200, autocomplete: 'off' } })

export function mailError(address: string, whenMissing: string): string {
  if (!address.trim()) return whenMissing
  return isMailAddress(address) ? '' : "That email doesn't look right."
}
