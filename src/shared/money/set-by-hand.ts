import { html } from 'lit-html'
import { fmtUsd } from '../business/money.ts'
import { confirm } from '../ui/sheet/edit-sheet/confirm.ts'

/** A total that was set by hand doesn't follow the services: whoever changes those says whether it stays. In dollars. */
export async function staysByHand(total: number, services: number): Promise<boolean> {
  const isReplaced = await confirm({
    title: 'Keep the total that was set by hand?',
    message: html`It is ${fmtUsd(total)}. The services now come to ${fmtUsd(services)}.`,
    confirmLabel: 'Use the new one',
    cancelLabel: 'Keep it',
  })
  return !isReplaced
}
