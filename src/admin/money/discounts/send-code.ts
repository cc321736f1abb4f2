/*
 * Sends a code by email, either straight away or after asking for an address in a sheet. Both ways
 * end in mail, which makes the request and confirms it.
 */
import { sendMessage } from '../../../shared/business/once.ts'
import { mailField } from '../../../shared/money/mail-field.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { isMailAddress } from '../../../shared/rules/values/text.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import type { Code } from './discounts.ts'

/** Mails a code to its customer. One for everybody goes wherever the person says. */
export function sendCode(code: Code): void {
  if (code.scope === 'individual') {
    // Nothing waits for this promise, so its failure has to be shown here. In the sheet below, the
    // promise is returned from onSave instead.
    mail(code).catch((error) => showToast(failureText('', error), 'error'))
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
        // Trimmed on input, so the check and the request see the same address.
        email = typed.trim()
      },
    }),
    validate: () => ({ 'dc-email': isMailAddress(email) ? '' : 'Enter a valid email.' }),
    onSave: () => mail(code, email),
  })
}

async function mail(code: Code, email?: string): Promise<void> {
  const call = { action: 'send_code', codeId: code.id, email }
  // The address in the answer wins; the typed one stands in where the answer names none.
  const { to = email } = await sendMessage('discounts', call, { fallback: 'The discount request failed.' })
  showToast(`Code sent to ${to}`, 'success')
}
