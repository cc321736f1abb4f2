import { mailField } from '../../../shared/money/mail-field.ts'
import { askServer } from '../../../shared/money/write.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { isMailAddress } from '../../../shared/rules/values/text.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import type { Code } from './discounts.ts'

/** Mails a code to its customer. One for everybody goes wherever the person says. */
export function sendCode(code: Code): void {
  const id = newId()
  if (code.scope === 'individual') {
    mail(code, { id }).catch((error) => showToast(messageOf(error), 'error'))
    return
  }
  let email = ''
  TovrenaEditSheet.open({
    title: `Send code ${code.code}`,
    saveLabel: 'Send',
    busyLabel: 'Sending…',
    initialFocus: '#dc-email',
    isDirty: () => false,
    body: mailField({
      id: 'dc-email',
      label: 'Email',
      value: email,
      onInput: (typed) => {
        email = typed.trim()
      },
    }),
    validate: () => ({ 'dc-email': isMailAddress(email) ? '' : 'Enter a valid email.' }),
    onSave: () => mail(code, { id, email }),
  })
}

async function mail(code: Code, fields: { id: string; email?: string }): Promise<void> {
  const call = { action: 'send_code', codeId: code.id, ...fields }
  const { to = fields.email } = await askServer('discounts', call, { fallback: 'The discount request failed.' })
  showToast(`Code sent to ${to}`, 'success')
}
