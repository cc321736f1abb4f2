import { html, nothing, type TemplateResult } from 'lit-html'
import { BUSINESS_ID, db, smsCall, smsOn } from '../business/backend.ts'
import { customerName, findCustomers, readCustomer, readMissingCustomers } from '../business/customers.ts'
import { canDo, isOwnerOrManager, myEmployee, seesOnlyAssigned } from '../business/person.ts'
import { employeeFullName } from '../business/records/employee.ts'
import { customerOfRequest, requestWithPhone } from '../business/requests.ts'
import { screens } from '../business/screens.ts'
import { findCustomer, findEmployee, JOBS } from '../business/store.ts'
import { unseen } from '../business/unseen.ts'
import type { Row } from '../platform/database.ts'
import { isUndone } from '../platform/refusals.ts'
import { failureText, messageOf, rowsOf } from '../platform/rows.ts'
import { answeredPhone, hasPhone } from '../rules/customers/phones.ts'
import { telHref } from '../rules/jobs/job.ts'
import { isAutomatic, isNumberKey, senderLabel } from '../rules/messages/conversations.ts'
import { segments } from '../rules/messages/sms.ts'
import { formatPhoneUS, phoneKey, toE164, whyNotTexted } from '../rules/values/phone.ts'
import { counted } from '../rules/values/text.ts'
import type { MenuItem } from '../ui/layers/menu.ts'
import { showToast } from '../ui/layers/toast.ts'
import { icon } from '../ui/page/icons.ts'
import { Channel, type Choice, type Conversation, MOST_LISTED, type Outgoing, type Writer } from './channel.ts'
import { type Marks, readMarks } from './marks.ts'

const COLUMNS = 'id,created_at,customer_id,phone,direction,body,status,action,sent_by,media'
type Message = Pick<
  Row<'sms_messages'>,
  'id' | 'created_at' | 'customer_id' | 'phone' | 'direction' | 'body' | 'status' | 'action' | 'sent_by' | 'media'
>

/** Why the server did not send a text, in words. */
const REFUSALS: Record<string, string> = {
  opted_out: 'This number replied STOP.',
  rate_limited: 'Too many texts to this number in the last few minutes. Try again shortly.',
  blocked: 'This number is blocked.',
  'no phone': 'This customer has no number that can be texted.',
  'texting off': 'Text messages are off (Preferences → Text Messages).',
}

const UNKNOWN = 'This number isn’t one of your customers. Add it to a customer to reply from here.'

const BOOKED = 'This number is from an online booking request. Convert the request to reply from here.'

/** A number that belongs to nobody yet may stand on a request that waits. */
const requestIn = ({ key, phone }: Conversation) => (isNumberKey(key) ? requestWithPhone(phone) : undefined)

function customerIn(conversation: Conversation) {
  const request = requestIn(conversation)
  return findCustomer(conversation.key) ?? (request && customerOfRequest(request))
}

/** What customers and the business text each other. */
export class Texts extends Channel<Message> {
  readonly kind = 'sms'
  readonly limit = 1600
  readonly filters = () => [
    { value: 'all', label: 'All (phone)' },
    { value: 'unread', label: 'Unread' },
    { value: 'starred', label: 'Starred' },
    ...(isOwnerOrManager() ? [{ value: 'blocked', label: 'Blocked' }] : []),
  ]
  readonly emptyText = unseen('texts') || 'No texts yet. Replies from customers show up here.'
  readonly picker = { title: 'Select customer', label: 'Search customers', placeholder: 'Search by name or phone' }

  private readonly marks: Marks = { stopped: new Set(), blocked: new Set(), starred: new Set() }

  protected async readList(): Promise<Conversation[]> {
    const [threads, marks] = await Promise.all([db.rpc('sms_thread_list', { p_limit: MOST_LISTED }), readMarks()])
    const found = rowsOf(threads)
    Object.assign(this.marks, marks)
    const customers = found.flatMap(({ customer_id }) => customer_id ?? [])
    // Without their names conversations still tell their numbers.
    await readMissingCustomers(customers).catch((error) => console.warn('[msgcenter] names:', messageOf(error)))
    return found.map(({ thread_key, phone, writer, last_at, last_body, unread }) => ({
      key: thread_key ?? '',
      phone: phone ?? '',
      writer,
      last: { at: last_at ?? '', text: this.preview(last_body, false) },
      unread: unread ?? 0,
    }))
  }

  protected async readMessages(key: string, before: string | undefined, count: number): Promise<Message[]> {
    const texts = db.from('sms_messages').select(COLUMNS)
    let query = isNumberKey(key) ? texts.eq('phone', key).is('customer_id', null) : texts.eq('customer_id', key)
    if (before) query = query.lte('created_at', before)
    return rowsOf(await query.order('created_at', { ascending: false }).order('id').limit(count))
  }

  protected async begin(key: string): Promise<Conversation | undefined> {
    if (isNumberKey(key)) return undefined
    const customer = findCustomer(key) ?? (await readCustomer(key))
    const phone = phoneKey(customer.phone)
    if (!phone) throw new Error(REFUSALS['no phone'])
    return { key, phone, last: null, unread: 0 }
  }

  /** The texts of a number go to the customer who gets it. */
  override find(key: string | null): Conversation | undefined {
    const isOwner = ({ key: id }: Conversation) => {
      const customer = findCustomer(id)
      return customer !== undefined && hasPhone(customer, key)
    }
    return super.find(key) ?? (key && isNumberKey(key) ? this.listed.find(isOwner) : undefined)
  }

  override async open(key: string): Promise<boolean> {
    // Who works at a company changes while the page is open.
    if (!isNumberKey(key) && findCustomer(key)) readCustomer(key).catch(() => undefined)
    return super.open(key)
  }

  protected markRead(key: string) {
    return db.rpc('sms_mark_read', { p_thread: key })
  }

  protected async deliver(conversation: Conversation, { id, body, photo }: Outgoing): Promise<Message> {
    const phone = this.phoneOf(conversation)
    const isMain = phone === phoneKey(findCustomer(conversation.key)?.phone)
    const data = {
      customerId: conversation.key,
      body,
      ...(photo && { mediaPath: photo.path }),
      ...(!isMain && { toPhone: phone }),
    }
    const { sent, skipped } = await smsCall('send-sms', 'manual_reply', { id, businessId: BUSINESS_ID, data })
    if (!sent) throw new Error(REFUSALS[String(skipped)] ?? 'Not sent.')
    return {
      id: `local-${id}`,
      created_at: new Date().toISOString(),
      customer_id: conversation.key,
      phone,
      direction: 'outbound',
      body,
      status: 'queued',
      action: 'manual_reply',
      sent_by: myEmployee()?.id ?? null,
      media: photo && [photo.path],
    }
  }

  nameOf(conversation: Conversation): string {
    const customer = customerIn(conversation)
    return customer ? customerName(customer) : requestIn(conversation)?.fullName || formatPhoneUS(conversation.phone)
  }

  override isKnown(conversation: Conversation): boolean {
    // Whose it is may be known to the server alone: this page lacks some customers, or could not read them.
    return !isNumberKey(conversation.key) || requestIn(conversation) !== undefined
  }

  about(conversation: Conversation): string {
    const phone = this.phoneOf(conversation)
    const { stopped, blocked } = this.marks
    return [
      phone && `${formatPhoneUS(phone)} (Mobile)`,
      stopped.has(phone) && 'Unsubscribed (STOP)',
      blocked.has(phone) && 'Blocked',
    ]
      .filter(Boolean)
      .join(' · ')
  }

  writerOf({ direction, phone, action, sent_by, status }: Message, conversation: Conversation): Writer {
    const name = this.nameOf(conversation)
    if (direction === 'inbound') {
      const customer = findCustomer(conversation.key)
      const isOwnPhone = phone === phoneKey(customer?.phone)
      const contact = !isOwnPhone && customer?.contacts.find((person) => phoneKey(person.phone) === phone)
      return { isOwn: false, name, label: contact && contact.name !== name ? `${contact.name} · ${name}` : name }
    }
    const sender = sent_by ? findEmployee(sent_by) : undefined
    const person = (sender && employeeFullName(sender)) || 'Team member'
    return {
      isOwn: true,
      name: isAutomatic(action) ? null : person,
      label: senderLabel(action, person),
      problem: ['failed', 'undelivered'].includes(status) ? 'Not delivered' : undefined,
    }
  }

  obstacle(conversation: Conversation): string | TemplateResult | null {
    const phone = this.phoneOf(conversation)
    if (this.marks.blocked.has(phone)) return 'This number is blocked. Unblock it from the ⋮ menu to text it.'
    if (requestIn(conversation)) return BOOKED
    if (this.marks.stopped.has(phone)) {
      return 'This number replied STOP, so no more texts can be sent to it. If they text START, they can get texts again.'
    }
    const isKnown = this.isKnown(conversation)
    const why = whyNotTexted(phone)
    if (!isKnown) return html`${why ?? UNKNOWN} ${newCustomer(phone)}`
    if (!smsOn()) return REFUSALS['texting off']!
    if (why) return why
    if (canDo('messages', 'send')) return null
    return 'You can view this conversation. Sending messages needs permission from the Owner.'
  }

  line(text: string): string {
    const { chars, segments: parts } = segments(text)
    return `${chars} characters · ${counted(parts, 'segment')}`
  }

  override menu(conversation: Conversation): MenuItem[] {
    const { key } = conversation
    const phone = this.phoneOf(conversation)
    const { openCustomer } = screens
    const customer = customerIn(conversation)
    const isStarred = this.marks.starred.has(key)
    const isBlocked = this.marks.blocked.has(phone)
    return [
      ...(phone ? [{ label: 'Call', icon: 'phone', href: telHref(phone) ?? '' } as const] : []),
      {
        label: isStarred ? 'Unstar conversation' : 'Star conversation',
        icon: 'star',
        onPick: () => void this.star(key, !isStarred),
      },
      ...(openCustomer && canDo('customers', 'view') && customer
        ? [{ label: 'Open customer', icon: 'link', onPick: () => this.leave(() => openCustomer(customer.id)) } as const]
        : []),
      ...(isOwnerOrManager() && toE164(phone)
        ? [
            {
              label: isBlocked ? 'Unblock number' : 'Block number',
              icon: 'ban',
              danger: true,
              onPick: () => void this.block(phone, !isBlocked),
            } as const,
          ]
        : []),
    ]
  }

  protected override passes(conversation: Conversation): boolean {
    const isBlocked = this.marks.blocked.has(this.phoneOf(conversation))
    if (this.filter === 'blocked') return isBlocked
    // What still counts as unread came from a number that isn't blocked: another one of the customer or their company.
    if (isBlocked && !this.unreadIn(conversation)) return false
    return this.filter === 'starred' ? this.marks.starred.has(conversation.key) : super.passes(conversation)
  }

  choices(query: string): Choice[] {
    const own = seesOnlyAssigned() && new Set(JOBS.map(({ customerId }) => customerId))
    return findCustomers(query, Number.POSITIVE_INFINITY, 1).flatMap((customer) => {
      const phone = phoneKey(customer.phone)
      if (!phone || (own && !own.has(customer.id))) return []
      const about = [formatPhoneUS(phone), whyNotTexted(phone)].filter(Boolean).join(' · ')
      return { key: customer.id, name: customerName(customer), about }
    })
  }

  noChoice(query: string): string | TemplateResult {
    const phone = toE164(query)
    return phone ? html`No customers match. ${newCustomer(phone)}` : 'No customers match.'
  }

  /** The number that the next text goes to, and which marks and calls are about; empty when the customer has none any more. */
  private phoneOf(conversation: Conversation): string {
    const { key, phone = '', writer } = conversation
    const customer = findCustomer(key)
    if (!customer) return phone
    const heard = this.messagesOf(conversation).rows.find(({ direction }) => direction === 'inbound')
    return answeredPhone(customer, heard?.phone ?? writer) ?? ''
  }

  private async star(key: string, isOn: boolean): Promise<void> {
    const change = db.rpc('sms_set_star', { p_thread: key, p_on: isOn })
    await this.change('starred', key, isOn, change, 'Could not update the star:')
  }

  private async block(phone: string, isOn: boolean): Promise<void> {
    const change = db.rpc('sms_set_block', { p_phone: phone, p_on: isOn })
    if (!(await this.change('blocked', phone, isOn, change))) return
    showToast(isOn ? 'Number blocked. No texts will be sent to it.' : 'Number unblocked.')
    // Its texts count as unread again, or no longer.
    this.reload()
  }

  /** Shows a mark at once, and takes it back when it is refused. Answers whether it is known to be stored. */
  private async change(
    kind: keyof Marks,
    value: string,
    isOn: boolean,
    write: PromiseLike<{ error: unknown }>,
    failure = '',
  ): Promise<boolean> {
    this.mark(kind, value, isOn)
    const { error } = await write
    if (!error) return true
    if (isUndone(error)) this.mark(kind, value, !isOn)
    // The marks are read with the conversations.
    else this.reload()
    showToast(failureText(failure, error), 'error')
    return false
  }

  private mark(kind: keyof Marks, value: string, isOn: boolean): void {
    if (isOn) this.marks[kind].add(value)
    else this.marks[kind].delete(value)
    this.redraw()
  }
}

/** The way out for a number that nobody can be texted under yet. */
function newCustomer(phone: string): TemplateResult | typeof nothing {
  const { openNewCustomer } = screens
  if (!openNewCustomer || !canDo('customers', 'create')) return nothing
  return html`<button type="button" class="btn" @click=${() => openNewCustomer({ phone: formatPhoneUS(phone) })}>
    ${icon('plus', 'sm')}New customer
  </button>`
}
