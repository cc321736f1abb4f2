import type { TemplateResult } from 'lit-html'
import { OwnRows } from '../business/own-rows.ts'
import { oneAtATime } from '../platform/one-at-a-time.ts'
import { messageOf } from '../platform/rows.ts'
import { answerIn } from '../platform/within.ts'
import { nameLetters } from '../rules/messages/conversations.ts'
import type { MenuItem } from '../ui/layers/menu.ts'
import { showToast } from '../ui/layers/toast.ts'

export interface Conversation {
  key: string
  /** Of texts: the number that the newest one came from or went to. */
  phone?: string
  /** Of texts: the number that the newest one to the business came from. */
  writer?: string | null
  /** None in a conversation that was begun here and has no message yet. */
  last: { at: string; text: string } | null
  unread: number
}

export interface StoredMessage {
  id: string
  created_at: string
  body: string
  media: unknown
}

/** What stands in the message box, ready to go. A repeated request with the same id sends nothing twice. */
export interface Outgoing {
  id: string
  body: string
  /** Where it is stored, and its address on this device. */
  photo: { path: string; url: string } | null
}

export interface Writer {
  isOwn: boolean
  /** Stands above the message. */
  label: string
  /** Whose initials stand beside it; null for what the system sent by itself. */
  name: string | null
  problem?: string
}

export interface Choice {
  key: string
  name: string
  about: string
}

/** So many of the newest conversations are listed, and all others with unread texts. */
export const MOST_LISTED = 300
const PAGE_ROWS = 100
/** Later news would wait for an answer that does not come. */
const LIMIT_MS = 30_000

/**
 * One tab of the message center: its conversations and their messages. What makes texts and team chat different stands in
 * the classes made from this one.
 */
export abstract class Channel<Message extends StoredMessage = StoredMessage> {
  /** The folder of its photos. */
  abstract readonly kind: 'sms' | 'team'
  abstract readonly limit: number
  abstract readonly filters: () => { value: string; label: string }[]
  abstract readonly emptyText: string
  abstract readonly picker: { title: string; label: string; placeholder: string }

  filter = 'all'
  state: 'loading' | 'ready' | 'failed' = 'loading'
  protected listed: Conversation[] = []
  private begun: Conversation[] = []
  private readonly messages = new Map<string, OwnRows<Message>>()
  /** The newest message that the person has seen: an older answer must not count it again. */
  private readonly seen = new Map<string, string>()

  constructor(
    protected readonly redraw: () => void,
    /** Closes the center for a screen that lies below it. */
    protected readonly leave: (then: () => void) => void,
  ) {}

  protected abstract readList(): Promise<Conversation[]>
  protected abstract readMessages(key: string, before: string | undefined, count: number): Promise<Message[]>
  /** A conversation without messages; undefined where the person can't begin one. */
  protected abstract begin(key: string): Promise<Conversation | undefined>
  protected abstract markRead(key: string): PromiseLike<{ error: unknown }>
  protected abstract deliver(conversation: Conversation, message: Outgoing): Promise<Message>

  abstract nameOf(conversation: Conversation): string
  /** Stands below the name. */
  abstract about(conversation: Conversation): string
  abstract writerOf(message: Message, conversation: Conversation): Writer
  /** Why nothing can be written here. */
  abstract obstacle(conversation: Conversation): string | TemplateResult | null
  /** Stands below the message box. */
  abstract line(text: string): string
  abstract choices(query: string): Choice[]
  abstract noChoice(query: string): string | TemplateResult

  lettersOf(conversation: Conversation): string {
    return nameLetters(this.nameOf(conversation))
  }

  isKnown(_: Conversation): boolean {
    return true
  }

  menu(_: Conversation): MenuItem[] {
    return []
  }

  protected passes(conversation: Conversation): boolean {
    return this.filter !== 'unread' || this.unreadIn(conversation) > 0
  }

  readonly load = oneAtATime(async () => {
    this.state = this.state === 'ready' ? 'ready' : 'loading'
    try {
      this.listed = await answerIn(LIMIT_MS, this.readList())
      this.state = 'ready'
    } finally {
      // What was read before still stands.
      if (this.state !== 'ready') this.state = 'failed'
      this.redraw()
    }
  })

  find(key: string | null): Conversation | undefined {
    return this.all().find((conversation) => conversation.key === key)
  }

  shown(): Conversation[] {
    return this.all().filter((conversation) => this.passes(conversation))
  }

  private all(): Conversation[] {
    const isListed = ({ key }: Conversation) => this.listed.some((conversation) => conversation.key === key)
    return [...this.begun.filter((conversation) => !isListed(conversation)), ...this.listed]
  }

  unreadIn({ key, unread, last }: Conversation): number {
    return last && last.at <= (this.seen.get(key) ?? '') ? 0 : unread
  }

  /** Undefined while nobody knows. */
  unread(): number | undefined {
    if (this.state !== 'ready') return undefined
    return this.listed.reduce((sum, conversation) => sum + this.unreadIn(conversation), 0)
  }

  messagesOf({ key }: Conversation): OwnRows<Message> {
    const known = this.messages.get(key)
    if (known) return known
    const rows: OwnRows<Message> = new OwnRows<Message>({
      pageRows: PAGE_ROWS,
      redraw: this.redraw,
      read: async (shown, count) => {
        try {
          return await this.readMessages(key, shown.at(-1)?.created_at, count)
        } catch (error) {
          // Whoever looks at messages reads on; without any they have to know why.
          if (!rows.rows.length) showToast(`Could not load this conversation: ${messageOf(error)}`, 'error')
          throw error
        }
      },
    })
    this.messages.set(key, rows)
    return rows
  }

  /** Reads a conversation, and begins it where there is none yet. Answers whether it was read. */
  async open(key: string): Promise<boolean> {
    if (!this.find(key)) {
      const conversation = await this.begin(key)
      if (conversation && !this.find(key)) this.begun = [conversation, ...this.begun]
      this.redraw()
    }
    const conversation = this.find(key)
    return conversation ? this.messagesOf(conversation).readAgain() : true
  }

  async look(key: string | null): Promise<void> {
    const conversation = this.find(key)
    // Nobody reads in a tab that lies behind others.
    if (!conversation?.last || !this.unreadIn(conversation) || document.hidden) return
    // Nor what could not be read here.
    const [newest] = this.messagesOf(conversation).rows
    if (!newest || new Date(newest.created_at) < new Date(conversation.last.at)) return
    this.seen.set(conversation.key, conversation.last.at)
    this.redraw()
    const { error } = await this.markRead(conversation.key)
    if (error) console.warn('[msgcenter] mark read failed:', messageOf(error))
  }

  /** Shows what was sent at once; the next answer brings it as it is stored. */
  async send(conversation: Conversation, outgoing: Outgoing): Promise<void> {
    const message = await this.deliver(conversation, outgoing)
    const { key } = conversation
    const messages = this.messagesOf(conversation)
    messages.rows = [message, ...messages.rows.filter(({ id }) => id !== message.id)]
    const last = { at: message.created_at, text: this.preview(message.body, true) }
    this.listed = [{ ...conversation, last, unread: 0 }, ...this.listed.filter((other) => other.key !== key)]
    this.redraw()
    void messages.readAgain()
    this.reload()
  }

  protected reload(): void {
    this.load().catch((error) => console.warn('[msgcenter] reload failed:', messageOf(error)))
  }

  protected preview(body: string | null, _isOwn: boolean): string {
    return body || 'Photo'
  }
}
