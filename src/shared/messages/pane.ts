/*
 * Puts a conversation on the screen in three parts: a head, the feed of messages and, unless the
 * channel names an obstacle, the box to write in. Messages come from the channel's rows, newest
 * first, and are turned round for display. What is typed lives in the conversation's draft, so it
 * outlasts a redraw; the box's handlers change the draft and then call redraw. A message goes out
 * through sendDraft and the channel, which adds it to the rows.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { keyed } from 'lit-html/directives/keyed.js'
import type { OwnRows } from '../business/own-rows.ts'
import { failureText } from '../platform/rows.ts'
import type { SignedLinks } from '../platform/signed-links.ts'
import { linksIn, messageTime } from '../rules/messages/conversations.ts'
import { listOf } from '../rules/values/stored.ts'
import { announce } from '../ui/layers/announce.ts'
import { toggleMenu } from '../ui/layers/menu.ts'
import { showToast } from '../ui/layers/toast.ts'
import { emptyState } from '../ui/lists/empty-state.ts'
import { showMore } from '../ui/lists/show-more.ts'
import { icon } from '../ui/page/icons.ts'
import type { Photo } from '../ui/pictures/photo-grid.ts'
import { openPhotoViewer } from '../ui/pictures/photo-viewer.ts'
import type { Channel, Conversation, StoredMessage } from './channel.ts'
import { composer } from './composer.ts'
import { attach, detach, draftOf, sendDraft } from './drafts.ts'
import { face, faceOf, unknownMark } from './face.ts'
import { type ThreadMessage, thread } from './thread.ts'

export interface PaneOptions {
  channel: Channel
  conversation: Conversation
  links: SignedLinks
  /** Another number tells that names may have changed. */
  names: number
  back: () => void
  redraw: () => void
}

/** One conversation: who it is with, what was written, and the box for the next message. */
export function pane(options: PaneOptions): TemplateResult {
  const { channel, conversation } = options
  const obstacle = channel.obstacle(conversation)
  // Another key builds the feed anew, so nothing of the last thread, such as its scroll position,
  // carries over. Head and box are reused; the box takes its text from the draft.
  return html`${head(options)} ${keyed(conversation.key, html`${feed(options)}`)}
  ${obstacle ? html`<div class="mc-obstacle">${obstacle}</div>` : box(options)}`
}

export const backButton = (back: () => void) => html`<button
  type="button"
  class="btn btn-icon mc-back"
  aria-label="Back to conversations"
  @click=${back}
>
  ${icon('back')}
</button>`

function head({ channel, conversation, back }: PaneOptions): TemplateResult {
  const items = channel.menu(conversation)
  return html`<div class="mc-with">
    ${backButton(back)} ${face(channel, conversation)}
    <div class="mc-who">
      <h3>${channel.nameOf(conversation)}${unknownMark(channel, conversation)}</h3>
      <p class="muted small">${channel.about(conversation)}</p>
    </div>
    ${
      items.length
        ? html`<button
            type="button"
            class="btn btn-icon"
            aria-label="More actions"
            aria-haspopup="menu"
            aria-expanded="false"
            @click=${({ currentTarget }: Event) => toggleMenu(currentTarget as HTMLElement, items)}
          >
            ${icon('more')}
          </button>`
        : nothing
    }
  </div>`
}

function feed(options: PaneOptions): unknown {
  const { channel, conversation, links, names } = options
  const messages = channel.messagesOf(conversation)
  const { rows, loading, failed, done } = messages
  if (!rows.length) return html`<div class="th">${nothingYet(messages)}</div>`
  // Typing redraws the pane too, and this keeps the thread from being built again each time.
  // Values are compared by identity, so rows must be replaced by a new array, not changed in
  // place, and whatever else alters an entry has to show in links.version or names.
  return guard([rows, loading, failed, done, links.version, names], () =>
    thread({
      label: `Messages with ${channel.nameOf(conversation)}`,
      messages: rows.map((message) => entry(message, options)).reverse(),
      before: done
        ? nothing
        : showMore({ shown: rows.length, things: 'messages', label: 'Earlier messages', onMore: messages.readMore }),
      // After a failure the person says when to try again.
      onNearStart: done || failed ? undefined : messages.readMore,
      onOpenPhoto: openPhotoViewer,
      onMissingPhoto: ({ id }) => links.renew(id),
    }),
  )
}

/**
 * Loading is asked first, so a new try shows as loading even if the old failure is still noted. A
 * conversation that was read and has no messages shows nothing.
 */
function nothingYet({ loading, failed, readFirst }: OwnRows<StoredMessage>): TemplateResult | typeof nothing {
  if (loading) return html`<p class="loading" role="status">Loading…</p>`
  if (!failed) return nothing
  const button = { label: 'Try again', onPress: readFirst }
  return emptyState({ icon: 'warn', title: 'This conversation could not be loaded', button })
}

function entry(message: StoredMessage, { channel, conversation, links }: PaneOptions): ThreadMessage {
  const { id, created_at, body, media } = message
  const { isOwn, name, label, problem } = channel.writerOf(message, conversation)
  // The label stands above the message, while the name only gives the initials; a null name gets a
  // bolt instead. A photo's path is also its id, by which feed renews a missing link.
  return {
    id,
    isOwn,
    name: label,
    problem,
    lead: name === null ? html`<span class="avatar avatar-sm">${icon('bolt', 'sm')}</span>` : faceOf(name, 'sm'),
    time: messageTime(created_at),
    text: body && linksIn(body).map(({ text, isLink }) => (isLink ? link(text) : text)),
    photos: listOf(media).map((path): Photo => ({ id: String(path), url: links.get(String(path)), name: 'photo' })),
  }
}

const link = (address: string) => html`<a href=${address} target="_blank" rel="noopener">${address}</a>`

function box({ channel, conversation, links, redraw }: PaneOptions): TemplateResult {
  const draft = draftOf(conversation.key)
  const { text, photo, isSending } = draft
  const tell = (error: unknown) => showToast(failureText('', error), 'error')
  // sendDraft sets isSending before it first waits, so the redraw right after the call already
  // shows the button as busy. The second redraw comes after success and failure alike, because an
  // error has become a toast by then; it shows the emptied box or the text that was kept.
  const send = async () => {
    const sending = sendDraft(draft, async (message) => {
      // Has to come before the channel's send, which redraws with the new message: entry looks its
      // photo up by this path.
      if (message.photo) links.keep(message.photo.path, message.photo.url)
      await channel.send(conversation, message)
      announce('Message sent')
    })
    redraw()
    await sending.catch(tell)
    redraw()
  }
  return composer({
    id: 'mc-text',
    text,
    photo,
    isSending,
    limit: channel.limit,
    line: channel.line(text),
    onText: (text) => {
      draft.text = text
      redraw()
    },
    // The picture is made smaller first, so an earlier photo stays until the new one is ready, and
    // remains if that fails.
    onPhoto: (file) => void attach(draft, file, channel.kind).catch(tell).then(redraw),
    onRemovePhoto: () => {
      detach(draft)
      redraw()
    },
    onSend: () => void send(),
  })
}
