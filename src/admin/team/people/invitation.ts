/*
 * Offers the Owner a notice with a button for a person whose invitation is still due. It draws
 * nothing for others, so a caller can pass everybody through it.
 */
import { nothing, type TemplateResult } from 'lit-html'
import { isOwnerRole } from '../../../shared/business/person.ts'
import { type EmployeeRecord, employeeFullName } from '../../../shared/business/records/employee.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { noticeBar } from '../../../shared/ui/layers/notice.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { busyClick } from '../../../shared/ui/page/busy.ts'
import { awaitsInvitation, invite } from './writes.ts'

/** For the Owner: somebody whose invitation never went out can't sign in, and nobody else would notice. */
export function invitationNotice(person: EmployeeRecord): TemplateResult | typeof nothing {
  const { toInvite, email } = person
  // All three have to hold. Checking toInvite here also lets send pass it on as a value that is
  // set.
  if (!toInvite || !isOwnerRole() || !awaitsInvitation(person)) return nothing
  const name = employeeFullName(person)
  const send = async () => {
    try {
      // False is no failure: no mail went out, but the person can sign in again, and the toast
      // says so. Failures are thrown.
      const isInvited = await invite(person, toInvite)
      showToast(isInvited ? `Invite sent to ${email}.` : `${name} can sign in again.`, 'success')
    } catch (error) {
      showToast(failureText('The invite email was not sent:', error), 'error')
    }
  }
  return noticeBar({
    tone: 'warn',
    text: `${name} was not invited yet.`,
    action: { label: 'Send invite', onPress: busyClick(send) },
  })
}
