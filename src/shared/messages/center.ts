/*
 * Shows the Message Center, a dialog of which one at most is open, held in `center`. Two channels,
 * customers and team, load the conversations and answer questions about them, while the class
 * keeps the tab, the open conversation and the search. Its methods change these fields and then
 * call `draw`, which renders the whole frame from them. Whatever waits for a channel has to check
 * afterwards whether the center is still open and the same conversation still chosen. Closing runs
 * the `end` list, which undoes what the constructor set up.
 */
import './center.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { db, smsOn } from '../business/backend.ts'
import { canDo, isOwnerRole } from '../business/person.ts'
import { screens } from '../business/screens.ts'
import { onChange } from '../business/store.ts'
import { askAgain } from '../platform/ask-again.ts'
import { messageOf } from '../platform/rows.ts'
import { SignedLinks } from '../platform/signed-links.ts'
import { isTeamKey, messageTime } from '../rules/messages/conversations.ts'
import { announce } from '../ui/layers/announce.ts'
import { measureKeyboard, onKeyboard } from '../ui/layers/keyboard.ts'
import { pushLayer } from '../ui/layers/layers.ts'
import { noticeBar } from '../ui/layers/notice.ts'
import { keepFocus, rememberOpener } from '../ui/layers/opener.ts'
import { showToast } from '../ui/layers/toast.ts'
import { emptyState } from '../ui/lists/empty-state.ts'
import { filters } from '../ui/lists/filters.ts'
import { row, rows } from '../ui/lists/row.ts'
import { stepped } from '../ui/lists/stepped.ts'
import { tabs } from '../ui/lists/tabs.ts'
import { icon } from '../ui/page/icons.ts'
import type { Channel, Conversation, StoredMessage } from './channel.ts'
import { BUCKET } from './drafts.ts'
import { face, unknownMark } from './face.ts'
import { backButton, pane } from './pane.ts'
import { picker } from './picker.ts'
import { TeamChat } from './team-chat.ts'
import { Texts } from './texts.ts'
import { letCenterCount, refreshUnread, tellUnread } from './unread.ts'

/** Where people read and write what customers text and what the team says to each other. */

export { refreshUnread }

type Tab = 'customers' | 'team'

export interface OpenOptions {
  tab?: Tab
  /** The conversation to begin with. */
  thread?: string
}

let center: Center | null = null

/**
 * Looks `center` up at each call, so the photo links, which live longer, reach whichever center is
 * open and none after it closes.
 */
const redraw = () => center?.draw()

/** They outlive the center: opened again, it shows its photos at once. */
const links = new SignedLinks(db, BUCKET, redraw)

export const isOpen = () => center !== null
export const close = () => center?.close()

/**
 * An open center is closed first, so that its listeners and its layer are gone before the next one
 * adds its own. The promise settles after the first load and, if a thread was asked for, after
 * that is opened.
 */
export async function open(options: OpenOptions = {}): Promise<void> {
  center?.close()
  center = new Center()
  await center.start(options)
}

/**
 * What somebody wrote themselves is not read out to them. A message without text is announced as a
 * photo.
 */
function announceNew(message: StoredMessage, channel: Channel, conversation: Conversation): void {
  const { isOwn, label } = channel.writerOf(message, conversation)
  if (!isOwn) announce(`${label}: ${message.body || 'Photo'}`)
}

/**
 * In a conversation that stands beside the list people write at once. On a phone, where it takes the list's place, the
 * keyboard would cover what they came to read.
 */
const goesOn = () => (matchMedia('(min-width: 1024px)').matches ? 'textarea' : '.mc-back')

/**
 * `key` and `query` are never both set: a key shows a conversation, a query the picker, and
 * neither the hint to choose one. An empty query still means that the picker is open, which is why
 * it is compared with null.
 */
class Center {
  private readonly root = document.createElement('div')
  private readonly seesTexts = canDo('messages', 'view')
  private readonly channels: Record<Tab, Channel>
  private tab: Tab = 'team'
  /** The conversation that is open. */
  private key: string | null = null
  /** What was typed to find somebody, while somebody is looked for. */
  private query: string | null = null
  /**
   * Goes up with each change of the store and is handed to the pane, which so gets another number
   * than at the last draw.
   */
  private names = 0
  private readonly end: (() => void)[]

  constructor() {
    // For channels that lead elsewhere: the center is closed before the next step runs.
    const leave = (then: () => void) => {
      this.close()
      then()
    }
    this.channels = { customers: new Texts(redraw, leave), team: new TeamChat(redraw, leave) }
    this.root.className = 'mc'
    // Has to come before `start` moves the focus into the center. It stands last in `end`, so the
    // focus goes back once everything else is undone.
    const returnFocus = rememberOpener()
    document.body.append(this.root)
    letCenterCount(this)
    this.end = [
      pushLayer({ box: this.root, onEscape: this.close, onBack: this.close }),
      onChange(() => {
        this.names++
        this.draw()
      }),
      onKeyboard(() => measureKeyboard(this.root)),
      () => letCenterCount(null),
      returnFocus,
    ]
  }

  private get channel(): Channel {
    return this.channels[this.tab]
  }

  /**
   * A field, not a method, because it is passed around as a bare handler and would lose `this`.
   * The check makes a second call harmless, so the cleanup runs once. `center` is cleared before
   * the cleanup, and a draw that it sets off returns at once.
   */
  readonly close = (): void => {
    if (center !== this) return
    center = null
    this.root.remove()
    for (const work of this.end) work()
  }

  /**
   * A team thread, or no right to see texts, leads to the team tab whatever `tab` says. A thread
   * that belongs to the other tab is dropped: with `tab` team and a customer's thread, the team
   * list opens with nothing chosen.
   */
  async start({ tab, thread }: OpenOptions): Promise<void> {
    const isTeam = tab === 'team' || (thread && isTeamKey(thread)) || !this.seesTexts
    this.tab = isTeam ? 'team' : 'customers'
    // A customer's conversation stays closed to those who may not see it.
    const first = thread && isTeamKey(thread) === (this.tab === 'team') ? thread : null
    // Set before the first draw, so that the pane says it is loading instead of asking for a
    // choice.
    this.key = first
    this.draw()
    this.root.querySelector<HTMLElement>('.mc-close')?.focus({ preventScroll: true })
    await this.load()
    // Somebody may have picked another conversation or gone back during the load, and that choice
    // stands.
    if (first && this.key === first) await this.open(first)
  }

  private readonly load = async (): Promise<void> => {
    // Each channel catches its own failure, so one that cannot be loaded does not hold up the
    // other.
    const read = (tab: Tab, things: string) =>
      this.channels[tab].load().catch((error) => {
        if (center !== this) return
        showToast(`Could not load ${things}: ${messageOf(error)}`, 'error')
        askAgain(error, this.retry)
      })
    await Promise.all([this.seesTexts && read('customers', 'messages'), read('team', 'team messages')])
  }

  /** After something happened: what is on the screen follows. */
  async reload(): Promise<void> {
    // Both are kept from before the waiting, since a switch of tabs would make `this.channel`
    // another one halfway through.
    const { channel, key } = this
    try {
      await Promise.all([this.seesTexts && this.channels.customers.load(), this.channels.team.load()])
      const conversation = channel.find(key)
      if (!conversation || center !== this) return
      const messages = channel.messagesOf(conversation)
      // Rows come newest first. Comparing the first id before and after the reading tells whether
      // something arrived; if three messages did, only the newest is announced.
      const known = messages.rows[0]?.id
      if (!(await messages.readAgain())) return askAgain(null, this.retry)
      // Another conversation is open by now, so news of the old one is neither announced nor
      // passed to `look`.
      if (this.key !== key) return
      const [newest] = messages.rows
      if (newest && newest.id !== known) announceNew(newest, channel, conversation)
      await channel.look(key)
    } catch (error) {
      console.warn('[msgcenter] reload failed:', messageOf(error))
      askAgain(error, this.retry)
    }
  }

  private readonly retry = () => center === this && this.reload()

  /**
   * Draws at once, so that the pane turns to the conversation while its messages are still on
   * their way, and again when they are there. The focus is tried both times because the text field
   * may be missing at first.
   */
  private readonly open = async (key: string): Promise<void> => {
    const { channel } = this
    this.key = key
    this.query = null
    this.draw()
    this.focusPane()
    try {
      if (!(await channel.open(key))) askAgain(null, this.retry)
    } catch (error) {
      if (center === this) showToast(messageOf(error), 'error')
    }
    // Whichever was picked last owns the pane, so a slow answer for an earlier one must not touch
    // it.
    if (center !== this || this.key !== key) return
    // There is no such conversation, and none can begin.
    if (!channel.find(key)) this.key = null
    this.draw()
    this.focusPane()
    await channel.look(key)
  }

  /**
   * Relies on a draw before it, since the frame brings both the pane and the selector in
   * `data-goes-on`. If nothing matches that, the `.th` element is tried. Focus that is already in
   * the pane is not moved, which keeps a cursor where somebody is typing.
   */
  private focusPane(): void {
    const pane = this.root.querySelector<HTMLElement>('.mc-pane')!
    const target = pane.querySelector<HTMLElement>(pane.dataset.goesOn!) ?? pane.querySelector<HTMLElement>('.th')
    if (!pane.contains(document.activeElement)) target?.focus({ preventScroll: true })
  }

  /**
   * The key is noted before it is cleared, to put the focus back on the entry that the person came
   * from. After the picker there is no key, and a filter may hide the entry; then the button for a
   * new conversation gets the focus. A key may hold characters that mean something in a selector,
   * hence the escaping.
   */
  private readonly back = (): void => {
    const { key } = this
    this.key = this.query = null
    this.draw()
    const entry = key && this.root.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"] button`)
    ;(entry || this.root.querySelector<HTMLElement>('.mc-new'))?.focus()
  }

  private choose(query: string | null): void {
    this.key = null
    this.query = query
    this.draw()
  }

  /**
   * The tab has to change first, because `channel` follows it and the filter to reset is that of
   * the new tab. Pressing the current tab leaves its conversation open.
   */
  private switchTo(tab: Tab): void {
    if (tab === this.tab) return
    this.tab = tab
    this.channel.filter = 'all'
    this.choose(null)
  }

  readonly draw = (): void => {
    if (center !== this) return
    const { customers, team } = this.channels
    tellUnread({ texts: customers.unread(), chats: team.unread() })
    // Has to be read before rendering: when the focused element is removed, the focus falls to the
    // body and its former place is lost. The pane then takes it back.
    const wasInPane = this.root.querySelector('.mc-pane')?.contains(document.activeElement)
    keepFocus(() => {
      render(this.frame(), this.root)
      if (wasInPane && document.activeElement === document.body) this.focusPane()
    })
  }

  private frame(): TemplateResult {
    const isTurned = this.key !== null || this.query !== null
    // The way to the preferences is offered only if that screen is there and the person is an
    // owner; others just read the notice.
    const { openPreferences } = screens
    const connect = () => {
      this.close()
      openPreferences?.('sms')
    }
    return html`<div class="mc-scrim" @click=${this.close}></div>
      <section class="mc-panel ${isTurned ? 'mc-turned' : ''}" role="dialog" aria-modal="true" aria-labelledby="mc-title">
        <div class="mc-head">
          <h2 id="mc-title">Message Center</h2>
          ${this.tabs()}
          <button type="button" class="btn btn-icon mc-close" aria-label="Close Message Center" @click=${this.close}>
            ${icon('x')}
          </button>
        </div>
        ${
          this.tab === 'customers' && !smsOn()
            ? noticeBar({
                tone: 'warn',
                text: 'Text messages are off. Connect your Twilio number in Preferences → Text Messages.',
                action: openPreferences && isOwnerRole() ? { label: 'Connect', onPress: connect } : undefined,
              })
            : nothing
        }
        <div class="mc-body" id="mc-body">
          <div class="mc-side">${this.tools()} ${this.list()}</div>
          <div class="mc-pane" data-goes-on=${goesOn()}>${this.pane()}</div>
        </div>
      </section>`
  }

  private tabs(): TemplateResult {
    // A count of 0 is passed as undefined, so that no zero goes to the tab.
    const tab = (value: Tab, label: string) => ({ value, label, count: this.channels[value].unread() || undefined })
    return tabs({
      label: 'Messages',
      tabs: [...(this.seesTexts ? [tab('customers', 'Customers')] : []), tab('team', 'Employees')],
      value: this.tab,
      panel: 'mc-body',
      onPick: (tab) => this.switchTo(tab),
    })
  }

  private tools(): TemplateResult {
    const { channel } = this
    return html`<div class="mc-tools">
      <button type="button" class="btn btn-block mc-new" @click=${this.look}>${icon('plus')}${channel.picker.title}</button>
      ${filters({
        label: 'Show',
        filters: channel.filters(),
        value: channel.filter,
        onPick: (filter) => {
          channel.filter = filter
          this.draw()
        },
      })}
    </div>`
  }

  /**
   * Rendering is done when `choose` returns, so the search field can be focused right away.
   */
  private readonly look = (): void => {
    this.choose('')
    this.root.querySelector<HTMLElement>('.mc-pane input')?.focus()
  }

  /**
   * Conversations that are at hand are shown whatever the state, so a failed reload does not take
   * them away. Loading and failure are told only when there is nothing to list. Trying again loads
   * both channels.
   */
  private list(): TemplateResult {
    const { channel } = this
    const shown = channel.shown()
    if (!shown.length) {
      if (channel.state === 'loading') return html`<p class="loading" role="status">Loading…</p>`
      if (channel.state === 'failed') {
        const button = { label: 'Try again', onPress: this.load }
        return emptyState({ icon: 'warn', title: 'The messages could not be loaded', button })
      }
      return html`<p class="mc-none">${channel.filter === 'all' ? channel.emptyText : 'Nothing here.'}</p>`
    }
    return html`<div class="mc-list" ${stepped('Conversations')}>${rows(shown.map((conversation) => this.entry(conversation)))}</div>`
  }

  /**
   * `data-key` is what `back` searches for to return the focus to this entry.
   */
  private entry(conversation: Conversation): TemplateResult {
    const { channel } = this
    const { key, last } = conversation
    const isUnread = channel.unreadIn(conversation) > 0
    return html`<div class="mc-entry ${isUnread ? 'mc-unread' : ''}" data-key=${key}>
      ${row({
        lead: face(channel, conversation),
        title: html`<span class="mc-name"><span class="cut" dir="auto">${channel.nameOf(conversation)}</span></span>
          <time>${last ? messageTime(last.at) : nothing}</time>`,
        sub: html`${unknownMark(channel, conversation)}<span class="cut" dir="auto">${last?.text ?? 'New conversation'}</span>${
          isUnread ? html`<i class="mc-dot" role="img" aria-label="Unread"></i>` : nothing
        }`,
        current: key === this.key,
        onPick: () => void this.open(key),
      })}
    </div>`
  }

  /**
   * The order matters: the picker comes before a conversation, and a key without a conversation
   * yet is taken as loading, with a button to go back. If it still is not found after loading,
   * `open` clears the key and the hint appears.
   */
  private pane(): TemplateResult {
    const { channel, back } = this
    if (this.query !== null) {
      const onQuery = (query: string) => this.choose(query)
      return picker({ channel, query: this.query, onQuery, onChoose: this.open, back })
    }
    const conversation = channel.find(this.key)
    if (conversation) return pane({ channel, conversation, links, names: this.names, back, redraw })
    if (!this.key) return html`<p class="mc-none">Choose a conversation.</p>`
    return html`<div class="mc-with">${backButton(back)}</div>
      <p class="loading" role="status">Loading…</p>`
  }
}
