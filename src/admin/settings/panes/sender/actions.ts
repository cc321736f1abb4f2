import { html, type TemplateResult } from 'lit-html'
import { changed } from '../../../../shared/business/store.ts'
import { failureText } from '../../../../shared/platform/rows.ts'
import { MAIL_SENDER } from '../../../../shared/platform/settings.ts'
import { whileBusy } from '../../../../shared/ui/page/busy.ts'
import { StatusLine } from '../../status-line.ts'
import type { SenderStatus } from './calls.ts'

/** What the sender's forms and buttons have in common. */

export const status = new StatusLine('set-domain-status', changed)

/** For fields that hold neither words nor the person's own data. */
export const PLAIN = { autocomplete: 'off', autocapitalize: 'off', spellcheck: 'false' }

export async function act(
  button: HTMLElement,
  call: () => Promise<SenderStatus>,
  success: (sender: SenderStatus) => string,
): Promise<void> {
  try {
    await whileBusy(button, async () => status.tell(success(await call())))
  } catch (error) {
    status.tell(failureText('', error), true)
  }
}

export interface Fields {
  of(name: string): string
  /** Says what is wrong and leads to the field. */
  refuse(name: string, message: string): void
}

export function submitted(work: (button: HTMLElement, fields: Fields) => unknown) {
  return (event: SubmitEvent) => {
    event.preventDefault()
    const form = event.currentTarget as HTMLFormElement
    const input = (name: string) => form.elements.namedItem(name) as HTMLInputElement
    work(form.querySelector<HTMLElement>('[type="submit"]')!, {
      of: (name) => input(name).value.trim(),
      refuse(name, message) {
        status.tell(message, true)
        input(name).focus()
      },
    })
  }
}

const ARMED_MS = 4000
let armed: ReturnType<typeof setTimeout> | undefined

function arm(on: boolean): void {
  clearTimeout(armed)
  armed = on ? setTimeout(() => arm(false), ARMED_MS) : undefined
  changed()
}

interface LeaveOptions {
  id: string
  label: string
  again: string
  leave: () => Promise<SenderStatus>
  done: string
}

/** Goes back to the service's address. Asks by a second press; there is never more than one such button. */
export function leaveButton({ id, label, again, leave, done }: LeaveOptions): TemplateResult {
  const press = ({ currentTarget }: Event) => {
    const isSure = armed !== undefined
    arm(!isSure)
    if (isSure) void act(currentTarget as HTMLElement, leave, () => `${done} Emails go out from ${MAIL_SENDER}.`)
  }
  return html`<button type="button" id=${id} class="btn btn-danger-text" @click=${press}>
    ${armed === undefined ? label : again}
  </button>`
}
