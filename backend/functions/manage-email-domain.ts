/*
 * Lets an Owner set the sender of the business's emails: the default one, an address at an own
 * domain, or one used with an own Resend key. Each action checks the Owner first, and changes to
 * the sender go through `store`, which writes its five columns together and answers with the
 * `status` read anew. How far a domain has come is kept in its stored records, so `verify` tells
 * from them which look this is.
 */
import { listOf } from '../../src/shared/rules/values/stored.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import type { Business } from './lib/business.ts'
import { byAction, mailAddress, text } from './lib/fields.ts'
import { sendMail } from './lib/mail.ts'
import { ownerOf } from './lib/owner.ts'
import { callerWith } from './lib/people.ts'
import { hintOf, saveSecrets, secretsOf } from './lib/secrets.ts'

interface DnsRecord {
  type: string
  name: string
  value: string
  priority?: number
  status: 'verified' | 'failed' | 'pending'
}

/**
 * `store` writes all of these, so a change has to give each one, if only by spreading the
 * business.
 */
type Sender = Pick<
  Business,
  'email_mode' | 'email_domain' | 'email_domain_status' | 'email_domain_records' | 'resend_from_email'
>

const DEFAULT_SENDER: Sender = {
  email_mode: 'platform',
  email_domain: null,
  email_domain_status: 'not_started',
  email_domain_records: [],
  resend_from_email: null,
}

async function status(call: Call) {
  // Reads the business again, so after `store` the answer shows what was saved.
  const business = await ownerOf(call)
  const { resend_api_key } = await secretsOf(call.db, business.business_id)
  return {
    mode: business.email_mode,
    domain: business.email_domain,
    status: business.email_domain_status,
    records: business.email_domain_records,
    fromEmail: business.resend_from_email,
    ...(resend_api_key && { keyHint: hintOf(resend_api_key) }),
  }
}

/**
 * The update runs before `status` checks the caller, so whoever calls this must have been through
 * `ownerOf` already.
 */
async function store(call: Call, business: Business, sender: Sender) {
  await call.db.query(
    `update business_settings set email_mode = $2, email_domain = $3, email_domain_status = $4,
      email_domain_records = $5, resend_from_email = $6 where business_id = $1`,
    [
      business.business_id,
      sender.email_mode,
      sender.email_domain,
      sender.email_domain_status,
      JSON.stringify(sender.email_domain_records),
      sender.resend_from_email,
    ],
  )
  return status(call)
}

function recordsFor(domain: string): DnsRecord[] {
  const status = 'pending'
  return [
    { type: 'MX', name: `send.${domain}`, value: 'feedback.mail.example.com', priority: 10, status },
    { type: 'TXT', name: `send.${domain}`, value: 'v=spf1 include:mail.example.com ~all', status },
    { type: 'TXT', name: `mail._domainkey.${domain}`, value: 'p=local-public-key', status },
  ]
}

async function add(call: Call) {
  const business = await ownerOf(call)
  const domain = text(call.body.domain).toLowerCase()
  const from = `${text(call.body.fromLocal) || 'bookings'}@${domain}`
  // Needs a dot and an ending of at least two letters: mail.example.com passes, while example and
  // -a.com do not. The pattern knows small letters only, hence the lowercasing above.
  if (!/^([a-z0-9]([a-z0-9-]*[a-z0-9])?\.)+[a-z]{2,}$/.test(domain)) throw new Refusal(400, 'Enter a valid domain.')
  return store(call, business, {
    email_mode: 'platform',
    email_domain: domain,
    email_domain_status: 'pending',
    email_domain_records: recordsFor(domain),
    resend_from_email: mailAddress(from),
  })
}

/**
 * The stand-in finds the first record at the first look and the others at the second. Domains that begin with "bad" fail
 * the very first look.
 */
async function verify(call: Call) {
  const business = await ownerOf(call)
  const records = listOf(business.email_domain_records) as DnsRecord[]
  if (!business.email_domain || !records.length) throw new Refusal(400, 'Connect a domain first.')
  // Any look changes at least one record from pending, so all pending means that none has happened
  // since `add`.
  const isFirstLook = records.every((record) => record.status === 'pending')
  if (isFirstLook && business.email_domain.startsWith('bad')) {
    return store(call, business, {
      ...business,
      email_domain_status: 'failed',
      email_domain_records: records.map((record) => ({ ...record, status: 'failed' })),
    })
  }
  // Three pending records become verified, pending, pending, and the domain stays pending; the
  // next look finds the verified one and passes them all. After a failed look no record is
  // verified, so the next one counts as a first success and the one after it completes the domain.
  const secondLook = records.some((record) => record.status === 'verified')
  return store(call, business, {
    ...business,
    email_domain_status: secondLook ? 'verified' : 'pending',
    email_domain_records: records.map((record, index) => ({
      ...record,
      status: secondLook || index === 0 ? 'verified' : 'pending',
    })),
  })
}

/** Nothing is kept unless a test mail went out with the key. Asked again after a lost answer, it sends no second one. */
async function connectOwnKey(call: Call) {
  const business = await ownerOf(call)
  // `ownerOf` gives only the business; this second check gives the Owner's own address, where the
  // test mail goes.
  const { email } = await callerWith(call, business.business_id, 'owner')
  const apiKey = text(call.body.apiKey)
  const from = mailAddress(call.body.fromEmail)
  if (!apiKey || apiKey.endsWith('bad')) throw new Refusal(400, 'Resend did not accept this API key.')
  const { resend_api_key } = await secretsOf(call.db, business.business_id)
  // Both must match for a repeat: the same key with another address sends a new test mail.
  if (resend_api_key === apiKey && business.resend_from_email === from) return status(call)
  const sender: Sender = {
    email_mode: 'own_key',
    email_domain: null,
    email_domain_status: 'verified',
    email_domain_records: [],
    resend_from_email: from,
  }
  // The new sender is laid over the business in memory only. When `sendMail` throws, the key and
  // the stored sender stay as they were.
  await sendMail(
    call,
    { ...business, ...sender },
    { to: email, subject: 'Your Resend account works', body: ['Your emails now go out from this address.'] },
  )
  await saveSecrets(call.db, business.business_id, { resend_api_key: apiKey })
  return store(call, business, sender)
}

/**
 * Serves both `remove` and `disconnect_own_key`: either way the domain, its records and the Resend
 * key are dropped, while the other credentials of the business stay.
 */
async function backToDefault(call: Call) {
  const business = await ownerOf(call)
  await saveSecrets(call.db, business.business_id, { resend_api_key: null })
  return store(call, business, DEFAULT_SENDER)
}

export default byAction({
  status,
  add,
  verify,
  remove: backToDefault,
  connect_own_key: connectOwnKey,
  disconnect_own_key: backToDefault,
}) satisfies ServerFunction
