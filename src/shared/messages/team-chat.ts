/*
 * Fills the team tab of the message center from the database. A conversation's key holds the ids
 * of its members, and much follows from whether the signed-in person is one of them: if so, the
 * other one gives the name and receives what is sent; if not, the conversation can only be read.
 * Names, roles and activity come from the member map, which readList refreshes together with the
 * conversations.
 */
import { db } from '../business/backend.ts'
import { myEmployee } from '../business/person.ts'
import { employeeFullName } from '../business/records/employee.ts'
import type { Row } from '../platform/database.ts'
import { rowsOf } from '../platform/rows.ts'
import { membersOf, nameLetters, teamKey } from '../rules/messages/conversations.ts'
import { fold } from '../rules/values/text.ts'
import { Channel, type Choice, type Conversation, MOST_LISTED, type Outgoing, type Writer } from './channel.ts'

const COLUMNS = 'id,created_at,sender_id,recipient_id,body,media'
type Message = Pick<Row<'team_messages'>, 'id' | 'created_at' | 'sender_id' | 'recipient_id' | 'body' | 'media'>

interface Member {
  id: string
  name: string
  role: string
  /**
   * False keeps the name readable in old conversations, but colleagues leaves the person out and
   * obstacle closes the box.
   */
  active: boolean
}

const me = () => myEmployee()?.id ?? ''

/** What team members write to each other. Owners and Managers read all of it and answer in their own conversations. */
export class TeamChat extends Channel<Message> {
  readonly kind = 'team'
  readonly limit = 2000
  readonly filters = () => [
    { value: 'all', label: 'All' },
    { value: 'unread', label: 'Unread' },
  ]
  readonly emptyText = 'No team messages yet. Use Select employee to start one.'
  readonly picker = { title: 'Select employee', label: 'Search team members', placeholder: 'Search by name' }

  private members = new Map<string, Member>()

  protected async readList(): Promise<Conversation[]> {
    const [threads, members] = await Promise.all([
      db.rpc('team_thread_list', { p_limit: MOST_LISTED }),
      db.rpc('team_members'),
    ])
    const found = rowsOf(threads)
    // Without an answer the earlier members stay, so a failed read costs no names. An answer
    // replaces them all, and whoever is not in it shows as a former team member.
    if (members.data) this.members = new Map((members.data as Member[]).map((member) => [member.id, member]))
    return found.map(({ thread_key, last_at, last_body, last_sender, unread }) => ({
      key: thread_key ?? '',
      last: { at: last_at ?? '', text: this.preview(last_body, last_sender === me()) },
      unread: unread ?? 0,
    }))
  }

  protected async readMessages(key: string, before: string | undefined, count: number): Promise<Message[]> {
    const pair = membersOf(key)
    // Either member may stand in either column, which finds what A wrote to B and what B wrote to
    // A.
    let query = db.from('team_messages').select(COLUMNS).in('sender_id', pair).in('recipient_id', pair)
    // Includes the moment of the oldest message shown, since others may share it and would
    // otherwise be skipped. That message therefore comes again and counts towards the limit.
    if (before) query = query.lte('created_at', before)
    return rowsOf(await query.order('created_at', { ascending: false }).order('id').limit(count))
  }

  protected async begin(key: string): Promise<Conversation | undefined> {
    // Nothing is stored here: the conversation stays on this device until its first message goes
    // out.
    return this.isMine(key) ? { key, last: null, unread: 0 } : undefined
  }

  protected markRead(key: string) {
    return db.rpc('team_mark_read', { p_peer: this.peer(key) })
  }

  protected async deliver({ key }: Conversation, { id, body, photo }: Outgoing): Promise<Message> {
    const message = { p_to: this.peer(key), p_body: body, p_media: photo?.path ?? null, p_id: id }
    const { data, error } = await db.rpc('team_send', message)
    if (error) throw error
    // The channel's send needs the id and time of the stored row, so an empty answer counts as a
    // failure and the draft keeps its text.
    if (!data) throw new Error('Not sent.')
    return data as Message
  }

  nameOf({ key }: Conversation): string {
    return this.isMine(key) ? this.member(this.peer(key)) : membersOf(key).map(this.member).join(' & ')
  }

  override lettersOf(conversation: Conversation): string {
    if (this.isMine(conversation.key)) return super.lettersOf(conversation)
    // Where nameLetters gives AB and CD for the two, the face shows AC.
    return membersOf(conversation.key)
      .map((id) => nameLetters(this.member(id)).slice(0, 1))
      .join('')
  }

  about({ key }: Conversation): string {
    if (!this.isMine(key)) return 'Team chat · view only'
    return `${this.members.get(this.peer(key))?.role || 'Team member'} · Team chat`
  }

  writerOf({ sender_id }: Message): Writer {
    const person = myEmployee()
    const isOwn = sender_id === person?.id
    // One's own name comes from the signed-in employee, so it needn't wait for the members.
    const name = (isOwn && employeeFullName(person)) || this.member(sender_id)
    return { isOwn, name, label: name }
  }

  /**
   * Once members were read, a person missing among them counts as no longer active.
   */
  obstacle({ key }: Conversation): string | null {
    if (!this.isMine(key)) return `Only ${membersOf(key).map(this.member).join(' and ')} can reply here.`
    // Who is active is unknown until they were read; the server knows.
    if (!this.members.size || this.members.get(this.peer(key))?.active) return null
    return 'This team member is no longer active, so they can’t get new messages.'
  }

  line(): string {
    return 'Team chat · not sent as a text'
  }

  /**
   * An empty query finds all colleagues, since every name includes it.
   */
  choices(query: string): Choice[] {
    return this.colleagues()
      .filter(({ name }) => fold(name).includes(fold(query)))
      .map(({ id, name, role }) => ({ key: teamKey(me(), id), name, about: role }))
  }

  noChoice(): string {
    return this.colleagues().length ? 'No team members match.' : 'No other team members yet.'
  }

  protected override preview(body: string | null, isOwn: boolean): string {
    return (isOwn ? 'You: ' : '') + (body || 'Photo')
  }

  private colleagues(): Member[] {
    return [...this.members.values()]
      .filter(({ id, active }) => active && id !== me())
      .sort((a, b) => a.name.localeCompare(b.name))
  }

  private readonly isMine = (key: string) => membersOf(key).includes(me())
  /**
   * Tells the other person only in one's own conversation. Between two others it would answer the
   * first of them, so nameOf, about and obstacle ask isMine before.
   */
  private readonly peer = (key: string) => membersOf(key).find((id) => id !== me()) ?? ''
  /**
   * An arrow function because it is handed to map by itself, where a method would lose `this`.
   */
  private readonly member = (id: string) => this.members.get(id)?.name ?? 'Former team member'
}
