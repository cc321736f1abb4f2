/*
 * Builds the menu of a discount or code and carries out what is picked from it. Editing is left to
 * the function the caller passes in, and mailing to sendCode. Switching and deleting both go
 * through tell, which reports the outcome and has the shared list read again.
 */
import type { TemplateResult } from 'lit-html'
import { db } from '../../../shared/business/backend.ts'
import { deleteOnce } from '../../../shared/business/new-rows.ts'
import { seesAllJobs } from '../../../shared/business/person.ts'
import { changedRows, failureText } from '../../../shared/platform/rows.ts'
import { copyAndTell } from '../../../shared/ui/layers/copy-button.ts'
import type { MenuItem } from '../../../shared/ui/layers/menu.ts'
import { menuButton } from '../../../shared/ui/layers/menu-button.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { type Code, type Discount, discounts } from './discounts.ts'
import { sendCode } from './send-code.ts'

export function discountMenu(discount: Discount, name: string, edit: () => void): TemplateResult {
  const { id, code, given } = discount
  // Where there is a code, its own flag decides, since the row behind it stays active even while
  // the code is off.
  const isActive = (code ?? discount).is_active
  // A code with 0 jobs and 2 uses gets Edit, Copy code, Send by email and Deactivate or Activate,
  // but no Delete. Where given is null, nobody knows what hangs on the discount, so Delete is left
  // out as well.
  const items: MenuItem[] = [
    { label: 'Edit', icon: 'edit', onPick: edit },
    ...(code ? codeItems(code) : []),
    { label: isActive ? 'Deactivate' : 'Activate', icon: isActive ? 'ban' : 'check', onPick: () => turn(discount) },
  ]
  // What a job carries belongs to its price, and a use to its customer.
  if (seesAllJobs() && given && !given.jobs && !given.uses) {
    items.push({ label: 'Delete', icon: 'trash', danger: true, onPick: () => remove(discount, name) })
  }
  return menuButton({
    id: `dc-more-${id}`,
    className: 'btn-icon',
    label: `More actions for ${name}`,
    content: icon('more'),
    items,
  })
}

const codeItems = (code: Code): MenuItem[] => [
  { label: 'Copy code', icon: 'copy', onPick: () => copyAndTell(code.code, 'code', `Code ${code.code} copied`) },
  { label: 'Send by email', icon: 'send', onPick: () => sendCode(code) },
]

async function turn({ id, code, is_active }: Discount): Promise<void> {
  // The new state is the opposite of what the loaded row says, not of what the database holds at
  // this moment.
  const to = { is_active: !(code ?? { is_active }).is_active }
  const write = () =>
    code ? db.from('discount_codes').update(to).eq('id', code.id) : db.from('discounts').update(to).eq('id', id)
  await tell(`${code ? 'Code' : 'Discount'} ${to.is_active ? 'activated' : 'deactivated'}`, () =>
    changedRows(write().select('id')),
  )
}

/** The code goes with the discount behind it. */
async function remove({ id, code }: Discount, name: string): Promise<void> {
  const sure = await TovrenaEditSheet.confirm({
    title: `Delete ${code ? `code ${name}` : name}?`,
    message: 'This cannot be undone.',
    confirmLabel: 'Delete',
    danger: true,
  })
  if (sure) await tell('Deleted', () => deleteOnce('discounts', id))
}

/**
 * A failed write ends here as a toast and is not passed on, so the menu items can call this
 * without catching anything.
 */
async function tell(done: string, write: () => Promise<unknown>): Promise<void> {
  try {
    await write()
    showToast(done, 'success')
  } catch (error) {
    showToast(failureText('', error) || 'Could not save.', 'error')
  }
  // Runs after a failure too, because the next switch is worked out from the row in the list.
  void discounts.readAgain()
}
