/*
 * Edits who automatic mails come from, where internal notices go, which mails are sent and which
 * links they carry. Reading turns missing texts into empty strings so that the fields have
 * something to show, and saving turns empty texts back into null. The parts about the sender's
 * address are drawn from the stored row and not from the draft, so they take no part in this
 * form's save.
 */
import { html, type TemplateResult } from 'lit-html'
import { AUTOMATIC_MAILS, type AutomaticMail, mailChoices } from '../../../shared/rules/messages/automatic.ts'
import { mailFault, withoutSlash } from '../../../shared/rules/values/text.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import { settingsRow } from '../../core/settings-row.ts'
import type { Form, Pane, Settings } from '../../core/slots/panes.ts'
import { switches } from '../fields.ts'
import { paneLink } from '../open-pane.ts'
import { senderBadge, senderCard, senderPreview } from './sender/card.ts'

type TextKey = 'resend_from_name' | 'notification_email' | 'review_url' | 'link_domain'
/**
 * The mail switches lie flat beside the texts, so switches can address each one by its key. That
 * is why read spreads mailChoices into the draft and columns gathers them again under
 * email_toggles.
 */
type Draft = Record<TextKey, string> & Record<AutomaticMail, boolean>

/** Which e-mails go out by themselves, and from whom. The sender's address is changed on its own, beside the form. */
export const notificationsPane: Pane<Draft> = {
  saveLabel: 'Save Notification Settings',
  read: (row) => ({
    resend_from_name: row.resend_from_name ?? '',
    notification_email: row.notification_email ?? '',
    review_url: row.review_url ?? '',
    link_domain: row.link_domain ?? '',
    ...mailChoices(row.email_toggles),
  }),
  // The keys are the ids of the fields drawn below, so an id has to be changed in both places.
  check: (draft) => ({
    'set-notif-email': mailFault(draft.notification_email, settingsRow.now?.notification_email),
    'set-review-url': isLink(draft.review_url) ? '' : 'The review link must start with https://',
    'set-link-domain': isWebsite(draft.link_domain) ? '' : 'The website must look like https://www.yourbusiness.com',
  }),
  // Uses || and not ??, because a field that was emptied holds a string: "  " is trimmed to "" and
  // stored as null. The website is stored in the form that withoutSlash gives, which is also the
  // form that isWebsite judges.
  columns: (draft): Partial<Settings> => ({
    resend_from_name: draft.resend_from_name.trim() || null,
    notification_email: draft.notification_email.trim() || null,
    review_url: draft.review_url.trim() || null,
    link_domain: withoutSlash(draft.link_domain) || null,
    email_toggles: mailChoices(draft),
  }),
  draw,
}

const isLink = (typed: string) => /^(https:\/\/[^\s<>"]+)?$/.test(typed.trim())
const isWebsite = (typed: string) => /^(https:\/\/[a-z0-9.-]+\.[a-z]{2,})?$/i.test(withoutSlash(typed))

function draw(form: Form<Draft>): TemplateResult {
  // Ties a text field to its key in the draft. What is passed in more comes last, so it can
  // replace the settings given here.
  const text = (key: TextKey, id: string, label: string, more: Partial<Parameters<typeof field>[0]> = {}) =>
    field({ id, label, value: form.draft[key], onInput: (typed) => form.set({ [key]: typed }), ...more })
  // Forms are drawn only once the settings are there.
  const stored = settingsRow.now!
  return html`${card(
    { title: 'Sender email', actions: senderBadge(stored) },
    html`${senderPreview(stored)}
      <div class="pane-pair">
        ${text('resend_from_name', 'set-resend-from-name', 'From Name', {
          attrs: { placeholder: 'Your business name', autocomplete: 'off' },
        })}
        ${text('notification_email', 'set-notif-email', 'Internal Notification Email', { type: 'email' })}
      </div>`,
  )}
  ${senderCard(stored)}
  ${card(
    { title: 'Email Types' },
    switches(
      form,
      'set-email',
      AUTOMATIC_MAILS.map(({ key, label }) => [key, label]),
    ),
  )}
  ${card(
    { title: 'Links in your emails and texts' },
    html`${text('link_domain', 'set-link-domain', 'Your website for payment links', {
      type: 'url',
      help: 'Optional. Payment links in texts and emails use your website (it needs a /pay/ page that forwards to Tovrena). Phone carriers trust your own domain more.',
      attrs: { maxlength: 200, placeholder: 'https://www.yourbusiness.com' },
    })}
    ${text('review_url', 'set-review-url', 'Google review link', {
      type: 'url',
      help: 'Sent to customers about 2 hours after a job is marked Completed. Leave empty to send no review requests.',
      attrs: { maxlength: 500, placeholder: 'https://g.page/r/your-business/review' },
    })}`,
  )}
  ${card({ title: 'Text messages' }, paneLink('sms', 'Your number and automatic texts'))}`
}
