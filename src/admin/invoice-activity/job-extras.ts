import './comments.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../shared/business/backend.ts'
import { formatEventTime } from '../../shared/business/formats.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { loadUnreadComments } from '../../shared/business/unread-comments.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import type { Row } from '../../shared/platform/database.ts'
import { rowsOf } from '../../shared/platform/rows.ts'
import { isSignature } from '../../shared/rules/invoices/signature.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { isShown } from './shown-job.ts'

/** On the job page: the customer's signature and what they wrote on the pages of their invoices. */

type Comment = Pick<
  Row<'invoice_comments'>,
  'id' | 'invoice_id' | 'author' | 'author_name' | 'body' | 'created_at' | 'read_at'
>
type Signature = Pick<Row<'invoices'>, 'signature_png' | 'signed_at' | 'sent_at' | 'signature_source'>

interface Extras {
  /** The invoices that this was read for. */
  of: string
  /** Null until they were read. */
  comments: Comment[] | null
  failed: boolean
  signature: Signature | null
}

const read = new WeakMap<JobRecord, Extras>()

export function renderJobCustomerExtras(job: JobRecord): TemplateResult | typeof nothing {
  const sent = sentInvoices(job)
  const signed = signedInvoice(job)
  if (!sent.length && !signed) return nothing
  const of = [...sent, signed].join()
  // Each opening asks anew, and so does a job page that is open while an invoice is sent or signed.
  if (!isShown(job) || read.get(job)?.of !== of) void refreshExtras(job)
  const { comments, failed, signature } = read.get(job)!
  return html`<div class="pp-extras" data-extras-of=${job.id}>
    ${signature && isSignature(signature.signature_png) ? signatureCard(signature) : nothing}
    ${sent.length ? commentsCard(comments, failed) : nothing}
  </div>`
}

const sentInvoices = (job: JobRecord) => job.invoiceHistory.flatMap(({ id, sentAt }) => (id && sentAt ? [id] : []))

function signedInvoice(job: JobRecord): string | undefined {
  const signed = job.invoiceHistory.filter(({ id, signedAt }) => id && signedAt)
  return signed.sort((a, b) => Date.parse(b.signedAt!) - Date.parse(a.signedAt!))[0]?.id ?? undefined
}

/** Reads the job's comments and signature; comments that are then on the screen count as read. */
export async function refreshExtras(job: JobRecord): Promise<void> {
  const sent = sentInvoices(job)
  const signed = signedInvoice(job)
  const before = read.get(job)
  const extras: Extras = {
    of: [...sent, signed].join(),
    comments: before?.comments ?? null,
    failed: before?.failed ?? false,
    signature: before?.signature ?? null,
  }
  read.set(job, extras)
  const isCurrent = () => read.get(job) === extras && isShown(job)
  try {
    const [comments, signature] = await Promise.all([readComments(sent), readSignature(signed)])
    if (!isCurrent()) return
    Object.assign(extras, { comments, failed: false, signature })
    changed()
    const fresh = comments.filter(isFresh).map(({ id }) => id)
    if (fresh.length) await markRead(fresh)
  } catch (error) {
    console.warn('[comments] not read:', error)
    extras.failed = true
    changed()
    askAgain(error, () => isCurrent() && refreshExtras(job))
  }
}

async function readComments(invoices: string[]): Promise<Comment[]> {
  if (!invoices.length) return []
  return rowsOf(
    await db
      .from('invoice_comments')
      .select('id,invoice_id,author,author_name,body,created_at,read_at')
      .in('invoice_id', invoices)
      .order('created_at')
      .order('id'),
  )
}

async function readSignature(invoice: string | undefined): Promise<Signature | null> {
  if (!invoice) return null
  const columns = 'signature_png,signed_at,sent_at,signature_source'
  const [signature] = rowsOf(await db.from('invoices').select(columns).eq('id', invoice))
  return signature ?? null
}

async function markRead(ids: string[]): Promise<void> {
  const { error } = await db.from('invoice_comments').update({ read_at: new Date().toISOString() }).in('id', ids)
  if (error) console.warn('[Supabase] mark comments read:', error.message)
  await loadUnreadComments()
}

const isFresh = ({ author, read_at }: Comment) => author === 'customer' && !read_at

function signatureCard(signature: Signature): TemplateResult {
  const inPerson = signature.signature_source ? signature.signature_source === 'in_person' : !signature.sent_at
  return card(
    { id: 'modal-signature', title: 'Customer signature', level: 3 },
    html`<img class="pp-signature" src=${signature.signature_png!} alt="The customer's signature" />
      <p class="row-sub" id="modal-signature-when">
        ${inPerson ? 'Signed in person' : 'Signed on the payment page'} · ${formatEventTime(signature.signed_at)}
      </p>`,
  )
}

function commentsCard(comments: Comment[] | null, failed: boolean): TemplateResult {
  const count = comments?.length
    ? html`<span class="badge" id="modal-comments-count">${comments.length}</span>`
    : nothing
  return card(
    { id: 'modal-comments', title: 'Comments', level: 3, actions: count },
    html`${failed ? html`<p class="muted" role="alert">The comments could not be loaded.</p>` : nothing}
    ${
      comments?.length === 0
        ? html`<p class="muted">No comments yet. The customer can write to you from their payment page.</p>`
        : html`<ol class="stack-2 plain-list" id="modal-comments-list">
            ${comments?.map((comment) => jobComment(comment, isFresh(comment)))}
          </ol>`
    }`,
  )
}

function jobComment(comment: Comment, fresh: boolean): TemplateResult {
  const own = comment.author !== 'customer'
  return html`<li class="pp-comment ${own ? 'is-own' : ''} ${fresh ? 'is-fresh' : ''}">
    <strong>${comment.author_name || (own ? 'You' : 'Customer')}</strong>
    <p class="pp-body">${comment.body}</p>
    <time class="row-sub" datetime=${comment.created_at}>${formatEventTime(comment.created_at)}</time>
  </li>`
}
