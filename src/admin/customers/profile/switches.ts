/*
 * Draws one switch for each thing a customer can agree to receive and saves a change at once. The
 * table `SWITCHES` ties each switch to its column in the customer record, so drawing and saving
 * share the same generic code.
 */
import type { TemplateResult } from 'lit-html'
import { changeCustomer } from '../../../shared/business/customers.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { switchRow } from '../../../shared/ui/fields/switch.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'

/**
 * `as const` keeps the column names as literal types, which lets them index a `CustomerRecord`.
 */
const SWITCHES = [
  { id: 'pf-reminders', column: 'receive_reminders', name: 'Reminders', label: 'Receive automated reminders' },
  { id: 'pf-offers', column: 'receive_offers', name: 'Offers', label: 'Receive exclusive offers and news' },
  {
    id: 'pf-sms-marketing',
    column: 'sms_marketing_opt_in',
    name: 'SMS marketing',
    label: 'SMS marketing',
    help: 'Customer asked to receive offers by text',
  },
] as const

type Switch = (typeof SWITCHES)[number]

/** What the customer agreed to receive. */
export function switches(customer: CustomerRecord): TemplateResult[] {
  // `??` replaces just null and undefined, so a stored false stays off. With nothing stored,
  // reminders and offers show as on and SMS marketing as off.
  return SWITCHES.map((entry) =>
    switchRow({
      ...entry,
      // Texts need a consent; the others hold until somebody says no.
      checked: customer[entry.column] ?? entry.column !== 'sms_marketing_opt_in',
      disabled: !canDo('customers', 'update'),
      onChange: (on) => void save(customer.id, entry, on),
    }),
  )
}

/**
 * Writes the single column of this switch, leaving the others out of the change. The toast names
 * the switch by its short `name`.
 */
async function save(id: string, { column, name }: Switch, on: boolean): Promise<void> {
  try {
    await changeCustomer(id, { [column]: on })
    showToast(`${name} ${on ? 'on' : 'off'}.`, 'success')
  } catch (error) {
    showToast(failureText(`${name} preference was not saved.`, error), 'error')
  }
}
