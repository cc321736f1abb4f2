/*
 * Draws the campaigns page: a composer, the recipients with the send button, and the campaigns
 * sent last. It keeps no state of its own but draws from `draft` and `lists`, so every change
 * there is followed by a redraw of the whole view. Opening the page empties the lists and loads
 * them; changes to campaigns or customers load them again without emptying them first.
 */
import './campaigns.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { smsOn } from '../../shared/business/backend.ts'
import { formatEventTime } from '../../shared/business/formats.ts'
import { isOwnerRole } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { CAMPAIGN_LIMIT, segments } from '../../shared/rules/messages/sms.ts'
import { counted } from '../../shared/rules/values/text.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { field } from '../../shared/ui/sheet/edit-sheet.ts'
import { redraw, type View } from '../core/views.ts'
import { canSend, chosenRecipients, draft, finalText, type Kind, sendCampaign } from './campaign-draft.ts'
import { lists, loadLists } from './campaign-lists.ts'
import { listed, recipientList } from './recipient-list.ts'

/** One text to many customers, and what became of the last ones. */
export const campaignsView: View = {
  draw: (host) => render(view(), host),
  opened() {
    listed.toTop()
    // Both are emptied so that a new visit shows "Loading…" and not the lists of the last one.
    lists.recipients = null
    lists.campaigns = null
    void load()
  },
  left(host) {
    // Only the text is dropped on leaving. The kind and the ticked customers remain in the draft
    // for the next visit.
    draft.text = ''
    render(nothing, host)
  },
  follows: { kinds: ['campaigns', 'customers'], readAgain: load },
}

async function load(): Promise<void> {
  // Called without waiting at first: loadLists sets isLoading before it pauses, so the first
  // redraw can already show that something is on its way. The second one shows the result.
  const loaded = loadLists()
  redraw()
  await loaded
  redraw()
}

const KINDS = [
  { value: 'informational', label: 'Informational' },
  { value: 'promotional', label: 'Promotional' },
] as const

const HELP: Record<Kind, string> = {
  informational: 'News your customers need: closures, schedule changes, reminders.',
  promotional: 'Offers and discounts. “Reply STOP to opt out.” is added at the end.',
}

/**
 * The parts are called anew at each draw, so the preview, the count and the button always agree
 * with the draft. A list that is null gives way to notThere.
 */
const view = () => html`${pageHead({ title: 'Campaigns' })}
  ${smsOn() ? nothing : textingOff()}
  <div class="cp-new">
    ${card({ title: 'New text campaign' }, composer())}
    ${card({ title: 'Send to', sub: lists.recipients?.length ? 'Customers who agreed to offers by text' : undefined }, html`${lists.recipients ? recipientList(lists.recipients) : notThere()}${sendButton()}`)}
  </div>
  ${card({ title: 'Sent' }, lists.campaigns ? sentList(lists.campaigns) : notThere())}`

/**
 * The way to the settings is offered only to an owner, and only if that screen has been brought
 * in; others see the notice without a button.
 */
function textingOff(): TemplateResult {
  const { openPreferences } = screens
  return noticeBar({
    tone: 'warn',
    text: html`Text messages are off. Connect your Twilio number in <strong>Preferences → Text Messages</strong> first.`,
    action:
      isOwnerRole() && openPreferences
        ? { label: 'Open Text Messages', onPress: () => openPreferences('sms') }
        : undefined,
  })
}

function composer(): TemplateResult {
  // Preview, character count and segments all go by the final text. The field itself stops typing
  // at CAMPAIGN_LIMIT, yet the count can pass it through what a promotional text gets added, and
  // is then marked as over. The preview stays hidden while the final text is the same as the typed
  // one.
  const text = finalText()
  const parts = segments(text).segments
  return html`${segmented<Kind>({
    label: 'Kind of message',
    segments: KINDS,
    value: draft.kind,
    onPick: (kind) => {
      draft.kind = kind
      redraw()
    },
  })}
    <p class="fld-help">${HELP[draft.kind]}</p>
    ${field({
      id: 'cp-text',
      label: 'Message',
      tag: 'textarea',
      value: draft.text,
      attrs: { rows: 3, maxlength: CAMPAIGN_LIMIT },
      onInput: (typed) => {
        draft.text = typed
        redraw()
      },
    })}
    <p id="cp-preview" class="cp-preview" ?hidden=${text === draft.text.trim()}>${text}</p>
    <p id="cp-count" class="fld-help num ${text.length > CAMPAIGN_LIMIT ? 'is-over' : ''}">
      ${text.length} / ${CAMPAIGN_LIMIT} characters · ${counted(parts, 'segment')}
    </p>`
}

/**
 * The number is that of the customers who would really be included, also those whom the current
 * search hides. canSend disables the button, and sendCampaign tests it once more when pressed.
 */
function sendButton(): TemplateResult {
  const { length } = chosenRecipients()
  const label = length ? `Send now to ${length.toLocaleString()}` : 'Send now'
  return html`<button
    type="button"
    id="cp-send"
    class="btn btn-primary btn-block"
    ?disabled=${!canSend()}
    @click=${sendCampaign}
  >
    ${draft.isSending ? 'Sending…' : label}
  </button>`
}

/**
 * An empty list means that it was read and holds nothing, unlike null, which never gets here.
 */
function sentList(campaigns: NonNullable<typeof lists.campaigns>): TemplateResult {
  if (!campaigns.length) return html`<p class="muted">No campaigns yet.</p>`
  return rows(
    campaigns.map((campaign) =>
      row({
        title: campaign.body,
        sub: `${formatEventTime(campaign.created_at)} · ${campaign.category === 'promotional' ? 'Promotional' : 'Informational'}`,
        end: campaign.status === 'sending' ? 'Sending…' : `${campaign.sent_count} of ${campaign.recipient_count} sent`,
      }),
    ),
  )
}

/**
 * Stands in for a list that is null: either it is still loading, or reading it failed and the
 * person can try again.
 */
const notThere = () =>
  lists.isLoading
    ? html`<p class="loading">Loading…</p>`
    : emptyState({
        icon: 'warn',
        title: 'This list could not be loaded.',
        button: { label: 'Try again', onPress: load },
      })
