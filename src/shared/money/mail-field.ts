import type { TemplateResult } from 'lit-html'
import { mayEditCustomers } from '../business/person.ts'
import { mailFault } from '../rules/values/text.ts'
import { field } from '../ui/sheet/edit-sheet.ts'

interface MailFieldOptions {
  id: string
  label: string
  value: string
  onInput: (value: string) => void
  /** Says what the customer owes or paid: whoever may not change customers writes only to the address on file. */
  aboutMoney?: boolean
}

/** Where an invoice or a receipt goes: the customer's address, or another one for this time. */
export function mailField({ aboutMoney, ...options }: MailFieldOptions): TemplateResult {
  const readonly = aboutMoney === true && !mayEditCustomers()
  const help = readonly ? 'The address on file. The office can change it.' : undefined
  return field({ ...options, type: 'email', help, attrs: { maxlength: 200, autocomplete: 'off', readonly } })
}

export function mailError(address: string, whenMissing: string): string {
  return address.trim() ? mailFault(address) : whenMissing
}
