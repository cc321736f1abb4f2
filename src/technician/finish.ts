import { myPlace } from '../shared/business/kept-work.ts'
import { enterAs } from '../shared/business/person.ts'
import type { EmployeeRecord } from '../shared/business/records/employee.ts'
import { holdsUnsent } from '../shared/business/work-places.ts'
import { within } from '../shared/platform/within.ts'
import { confirm } from '../shared/ui/sheet/edit-sheet/confirm.ts'
import { noteToOffice, sendMoneyAgain, toldOffice } from './refused.ts'
import { sendAll } from './send-all.ts'
import { refusedMoney } from './unsent.ts'

const LIMIT_MS = 30_000

/** For people who work in the console by now: what this phone still holds of their work goes out from here alone. */
export async function finishWork(person: EmployeeRecord): Promise<void> {
  enterAs(person)
  do await within(LIMIT_MS, sendAll)
  while (holdsUnsent(myPlace()) && !(await goesOn()))
  for (const money of refusedMoney()) {
    const question = { title: 'A payment was not saved', message: noteToOffice(money) }
    // With another role they may have the right by now.
    if (await confirm({ ...question, confirmLabel: 'Send again', cancelLabel: 'Not now' })) await sendMoneyAgain(money)
    if (!refusedMoney().some(({ id }) => id === money.id)) continue
    if (await confirm({ ...question, confirmLabel: 'I told them', cancelLabel: 'Later' })) toldOffice(money)
  }
}

const goesOn = () =>
  confirm({
    title: 'Some of your work was not sent',
    message: 'It stays on this phone, and is sent when you open the app here again.',
    confirmLabel: 'Go on',
    cancelLabel: 'Try again',
  })
