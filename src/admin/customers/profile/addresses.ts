/*
 * Lists a customer's addresses with the number of jobs done at each, and opens the sheet in which
 * one is added, changed or deleted. Reading and writing find an entry by its text, so both share
 * the list of texts it may be stored under.
 */
import type { TemplateResult } from 'lit-html'
import { changeCustomer, mayEditCustomer } from '../../../shared/business/customers.ts'
import { canDo, seesAllJobs } from '../../../shared/business/person.ts'
import { findCustomer } from '../../../shared/business/store.ts'
import { openAddress } from '../../../shared/customers/address-sheet.ts'
import type { RowChange } from '../../../shared/platform/database.ts'
import {
  changedBook,
  defaultAddress,
  type EntryChange,
  entriesOf,
} from '../../../shared/rules/customers/address-book.ts'
import { type KnownAddress, profileOf } from '../../../shared/rules/customers/profile-of.ts'
import { entryList } from './entries.ts'
import type { Profile } from './state.ts'

/** Where the customer lives and works, and where their jobs were done. */
export function addresses({ customer, jobs }: Profile): TemplateResult {
  return entryList({
    sign: 'pin',
    none: 'No saved addresses yet.',
    addLabel: 'Add address',
    onAdd: () => edit(customer.id),
    mayEdit: mayEditCustomer(customer.id),
    entries: profileOf(customer, jobs).addresses.map((address) => ({
      title: address.entry.label || 'Other',
      lines: [address.entry.text, address.entry.notes, seesAllJobs() && `${address.jobs} job(s) performed here`],
      isDefault: address.isDefault,
      onOpen: () => edit(customer.id, address),
    })),
  })
}

function edit(customerId: string, opened?: KnownAddress): void {
  /** Under which it may be stored: nobody knows that when the answer to another text got lost. */
  const texts = opened ? [opened.entry.text] : []
  // Looks in the store at each call and falls back to the entry as opened when none of the texts
  // is found. The default is compared by identity, so both sides must come from the same list.
  const find = ({ entry, isDefault }: KnownAddress) => {
    const stored = entriesOf('address', findCustomer(customerId) ?? {})
    const now = stored.find(({ text }) => texts.includes(text))
    const address = now ?? entry
    return { ...address, matchString: address.text, isDefault: now ? now === defaultAddress(stored) : isDefault }
  }
  const write = async (to: EntryChange['to']) => {
    await changeCustomer(customerId, (now) => {
      // The texts are copied before the new one is added. Changing "A" to "B" looks for "A"; a
      // further try with "C" looks for "A" and "B".
      const columns = changedBook('address', now, { was: [...texts], to }) as RowChange<'customers'>
      if (to?.text) texts.push(to.text)
      return columns
    })
  }
  openAddress({
    address: opened && (() => find(opened)),
    canDelete: opened?.isStored && canDo('customers', 'update'),
    jobs: opened?.jobs,
    onSave: (_, changed) => write(changed),
    // Null in place of an entry means that it is removed.
    onDelete: () => write(null),
  })
}
