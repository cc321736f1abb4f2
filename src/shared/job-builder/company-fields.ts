/*
 * Builds two form fields that hold no state: the caller passes the current value and gets each
 * change back through a callback. Either gives nothing where there is no choice to make. The idp
 * prefix keeps element ids apart between forms.
 */
import { nothing, type TemplateResult } from 'lit-html'
import { mayNotSeePrices } from '../business/money.ts'
import type { Row } from '../platform/database.ts'
import { percentText } from '../rules/values/typed-amount.ts'
import { field, switchRow } from '../ui/sheet/edit-sheet.ts'

/** What is agreed with a company, for jobs and estimates: with whom, and its discount. */

type Contact = Pick<Row<'customer_contacts'>, 'id' | 'name' | 'role'>

export function contactField(
  idp: string,
  contacts: readonly Contact[],
  contactId: string | null | undefined,
  onPick: (id: string) => void,
): TemplateResult | typeof nothing {
  if (!contacts.length) return nothing
  // A contact without a role shows the name alone, without the dot.
  const choices = contacts.map(({ id, name, role }) => [id, [name, role].filter(Boolean).join(' · ')] as const)
  return field({
    id: `${idp}-contact`,
    label: 'Contact',
    value: contactId ?? '',
    options: contactId ? choices : [['', 'Choose a contact'], ...choices],
    onInput: onPick,
  })
}

export function fleetSwitch(
  idp: string,
  percent: number,
  checked: boolean,
  onChange: (on: boolean) => void,
): TemplateResult | typeof nothing {
  // Zero percent means there is no discount to apply.
  if (!percent || mayNotSeePrices()) return nothing
  return switchRow({ id: `${idp}-fleet`, label: `Apply fleet discount (${percentText(percent)}%)`, checked, onChange })
}
