/*
 * Shows which address the business's e-mails come from and offers the ways to change it. The
 * settings row decides between three cards: an own account, a connected domain with its DNS
 * records, or the forms for connecting either. All three draw the same shared status line, so the
 * outcome of a press still shows when that press swaps one card for another.
 */
import './sender.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { MAIL_SENDER } from '../../../../shared/platform/settings.ts'
import { mailSender } from '../../../../shared/rules/messages/mail-sender.ts'
import { badge, type Tone } from '../../../../shared/ui/lists/badge.ts'
import { card } from '../../../../shared/ui/lists/card.ts'
import { mailAddress } from '../../../../shared/ui/lists/mail-address.ts'
import type { Settings } from '../../../core/slots/panes.ts'
import { connectAccount, ownAccount } from './account.ts'
import { status } from './actions.ts'
import { connectDomain, domainRecords } from './domain.ts'

/** The sender of the business's e-mails: the service's address, an own domain, or an own account with Resend. */

const STATES: Record<Settings['email_domain_status'], [label: string, tone: Tone]> = {
  not_started: ['Tovrena address', 'neutral'],
  pending: ['Waiting for DNS', 'warn'],
  verified: ['Your domain ✓', 'ok'],
  failed: ['DNS check failed', 'danger'],
}

export function senderBadge({ email_mode, email_domain_status }: Settings): TemplateResult {
  const [label, tone] = STATES[email_domain_status]
  return badge(email_mode === 'own_key' ? 'Your Resend account ✓' : label, tone)
}

export function senderPreview(settings: Settings): TemplateResult {
  const { name, address, replyTo } = mailSender(settings, MAIL_SENDER)
  return html`<p id="set-sender-preview" class="sender-preview">
    Customers see: <strong>${name} &lt;${mailAddress(address)}&gt;</strong>.${replyTo ? ` Replies go to ${replyTo}.` : nothing}
  </p>`
}

export function senderCard(settings: Settings): TemplateResult {
  const { email_mode, email_domain } = settings
  // The mode is tested before the domain, so an own account wins even while a domain is still set.
  if (email_mode === 'own_key') {
    return card({ title: 'Your Resend account' }, html`${ownAccount(settings)}${status.draw()}`)
  }
  // A domain in any state lands here. With 'pending' or 'failed' the records have to stay in view,
  // because the user still needs to copy them and check again.
  if (email_domain) {
    return card({ title: `Send from ${email_domain}` }, html`${domainRecords(settings)}${status.draw()}`)
  }
  return card(
    {
      title: 'Send from your own domain',
      sub: `Customers trust emails from your own address more, and they are less likely to land in spam. Until your domain is verified, emails go out from ${MAIL_SENDER} with your business name, and replies come to you.`,
    },
    html`${connectDomain()}${status.draw()}${connectAccount()}`,
  )
}
