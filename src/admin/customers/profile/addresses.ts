import type { TemplateResult } from 'lit-html'
import { changeCustomer } from '../../../shared/business/customers.ts'
import { canDo } from '../../../shared/business/person.ts'
import { entryChange, openAddress } from '../../../shared/customers/address-sheet.ts'
import type { RowChange } from '../../../shared/platform/database.ts'
import { changedBook, type EntryChange } from '../../../shared/rules/address-book.ts'
import { type KnownAddress, profileOf } from '../../../shared/rules/profile-of.ts'
import { entryList } from './entries.ts'
import type { Profile } from './state.ts'

/** Where the customer lives and works, and where their jobs were done. */
export function addresses({ customer, jobs }: Profile): TemplateResult {
  return entryList({
    sign: 'pin',
    none: 'No saved addresses yet.',
    addLabel: 'Add address',
    onAdd: () => edit(customer.id),
    entries: profileOf(customer, jobs).addresses.map((address) => ({
      title: address.entry.label || 'Other',
      lines: [address.entry.text, address.entry.notes, `${address.jobs} job(s) performed here`],
      isDefault: address.isDefault,
      onOpen: () => edit(customer.id, address),
    })),
  })
}

function edit(customerId: string, address?: KnownAddress): void {
  const write = (to: EntryChange['to']) =>
    changeCustomer(
      customerId,
      (now) => changedBook('address', now, [{ was: address?.entry.text, to }]) as RowChange<'customers'>,
    )
  openAddress({
    address: address && { ...address.entry, matchString: address.entry.text, isDefault: address.isDefault },
    canDelete: address?.isStored && canDo('customers', 'update'),
    // Somebody else may have marked another address since: only a new choice takes the mark.
    onSave: (data) => write(entryChange({ ...data, isDefault: data.isDefault && !address?.isDefault })),
    onDelete: () => write(null),
  })
}
