/*
 * Lets a person choose how an invoice goes out, by email, text, both or a link to copy, and then
 * sends it. The form keeps the channel, the typed address and the last link made; its owner draws
 * it with `draw` and redraws when `redraw` is called. `validate` has to come before `submit`,
 * which doesn't check the address or amount itself. The invoice is read from the options each
 * time, so both see what the owner holds at that moment.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { smsOn } from '../business/backend.ts'
import { jobEmail, jobTextPhone } from '../business/job-view.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findJob } from '../business/store.ts'
import { askingProblem } from '../rules/money/asked.ts'
import { formatPhoneUS, toE164 } from '../rules/values/phone.ts'
import { linkField } from '../ui/fields/link-field.ts'
import { segmented } from '../ui/fields/segmented.ts'
import { showToast } from '../ui/layers/toast.ts'
import { mailError, mailField } from './mail-field.ts'
import { jobOf } from './money-calls.ts'
import { copyText, type InvoiceChannel, invoiceSender, type PayableInvoice, payLinkFor } from './payable-invoice.ts'

interface InvoiceFormOptions {
  jobId: string
  /** What the customer is asked for, and what they read with it, at the moment of sending. */
  invoice: () => Omit<PayableInvoice, 'id' | 'channel' | 'email'>
  redraw: () => void
  /** Of the field with the amount, where people can type one. */
  amountId?: string
  /** Throws when what the customer is asked for may no longer be right. */
  check?: () => Promise<void>
  /** Said where texts can't be sent, in place of where to set them up. */
  noTexts?: string
}

/** How an invoice reaches its customer. */
export class InvoiceForm {
  private channel: InvoiceChannel
  private email: string
  private link = ''
  private readonly send = invoiceSender()

  constructor(private readonly options: InvoiceFormOptions) {
    const job = jobOf(options.jobId)
    this.email = jobEmail(job)
    // Text is the first choice only when there is no address on file and the job's phone can take
    // texts. With neither it stays on email, where `validate` asks for an address.
    this.channel = !this.email && canText(job) ? 'sms' : 'email'
  }

  /** There is one to copy and to look at. */
  get hasLink(): boolean {
    // The link outlives a change of channel, so it counts only while the link channel is picked,
    // and is there again on return.
    return this.channel === 'link' && this.link !== ''
  }

  get submitLabel(): string {
    if (this.channel !== 'link') return 'Send Invoice'
    return this.link ? 'Create another link' : 'Create link'
  }

  readonly draw = (): TemplateResult => {
    const { channel } = this
    // Looked up on every draw and allowed to be missing, unlike in the constructor, where `jobOf`
    // throws. A form that is already open can still be drawn after its job is gone.
    const job = findJob(this.options.jobId)
    const mayText = job !== undefined && canText(job)
    const segments = [
      { value: 'email', label: 'Email' },
      { value: 'sms', label: 'SMS', disabled: !mayText },
      { value: 'both', label: 'Both', disabled: !mayText },
      { value: 'link', label: 'Copy link' },
    ] as const
    return html`
      <div class="fld">
        <span class="fld-label">Send Via</span>
        ${segmented<InvoiceChannel>({ label: 'Send Via', segments, value: channel, onPick: this.pick })}
        ${mayText ? nothing : html`<p class="fld-help">${this.options.noTexts ?? whyNoTexts()}</p>`}
      </div>
      ${
        byMail(channel)
          ? mailField({
              id: 'inv-email',
              label: 'Email',
              aboutMoney: true,
              value: this.email,
              onInput: (email) => {
                this.email = email
              },
            })
          : nothing
      }
      ${job && byText(channel) ? html`<p>Text to <strong>${formatPhoneUS(jobTextPhone(job))}</strong></p>` : nothing}
      ${channel === 'link' ? this.linkPart() : nothing}
    `
  }

  readonly validate = (): Record<string, string> => {
    const { jobId, invoice, amountId = 'inv-amount' } = this.options
    const { amount, adjustments } = invoice()
    // A problem is reported under the id of the amount field, so it belongs to the field where the
    // amount is typed. Without a problem that key is left out, while the email key is always there
    // and empty when all is well.
    const problem = askingProblem(findJob(jobId) ?? {}, amount, adjustments)
    return {
      'inv-email': byMail(this.channel) ? mailError(this.email, 'An email is required to send the invoice.') : '',
      ...(problem && { [amountId]: problem }),
    }
  }

  /** Answers what the person is told; null after a link was made, which they still have to hand on. */
  async submit(): Promise<string | null> {
    // Taken before the first wait, so switching the channel or typing meanwhile changes neither
    // what is sent nor what is reported.
    const { channel, email } = this
    // Runs before the invoice is read: when it throws, nothing has been sent.
    await this.options.check?.()
    const invoice = this.options.invoice()
    const { number, token } = await this.send(jobOf(this.options.jobId), { ...invoice, channel, email })
    if (channel !== 'link') {
      // For both channels this gives "to", the address, "and by text"; for one channel just its
      // own half.
      const to = [byMail(channel) && `to ${email.trim()}`, byText(channel) && 'by text'].filter(Boolean)
      return `Invoice ${number} sent ${to.join(' and ')}`
    }
    this.link = await payLinkFor(token)
    // Drawn before copying, so the link is on screen even when the clipboard refuses and the
    // person has to copy it by hand.
    this.options.redraw()
    const isCopied = await copyText(this.link)
    showToast(`Payment link for ${number} ${isCopied ? 'copied' : 'is ready — tap Copy Link'}`, 'success')
    return null
  }

  /**
   * An arrow property, because `draw` hands it over bare and it would lose `this` as a method.
   */
  private readonly pick = (channel: InvoiceChannel): void => {
    this.channel = channel
    this.options.redraw()
  }

  private linkPart(): TemplateResult {
    const { link } = this
    if (!link) return html`<p>Creates a payment link without sending anything, so you can send it yourself.</p>`
    return html`${linkField({
      id: 'inv-link',
      label: 'Payment link (send it any way you like)',
      link,
      copied: 'Payment link copied',
      shareAs: { title: 'Invoice', text: 'Here is your payment link:' },
    })}
      <a class="btn btn-text" href=${link} target="_blank" rel="noopener">Preview Invoice</a>`
  }
}

const byMail = (channel: InvoiceChannel) => channel === 'email' || channel === 'both'
const byText = (channel: InvoiceChannel) => channel === 'sms' || channel === 'both'

/**
 * Needs both texting switched on for the business and a number that `toE164` can read;
 * `whyNoTexts` tells which of the two is missing.
 */
const canText = (job: JobRecord) => smsOn() && toE164(jobTextPhone(job)) !== null

const whyNoTexts = () =>
  smsOn() ? 'There is no phone number that takes texts.' : 'Texting can be set up in Preferences.'
