import type { PGlite } from '@electric-sql/pglite'
import { passwordLink } from '../server/password-links.ts'
import { hashPassword, passwordFault } from '../server/passwords.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import type { Business } from './lib/business.ts'
import { byAction, mailAddress } from './lib/fields.ts'
import { sendMailOnce } from './lib/messages.ts'
import { ownerOf } from './lib/owner.ts'
import { type Database, find, rowOf } from './lib/rows.ts'

const INVITATION_HOURS = 7 * 24

interface Person {
  id: string
  business_id: string
  email: string
  is_active: boolean
}

interface Account {
  id: string
  password_hash: string | null
}

const accountOf = async (db: PGlite, email: string) =>
  (await find<Account>(db, 'auth.users', 'lower(email) = $1', [email]))[0]

async function ownEmployee(call: Call): Promise<{ business: Business; email: string }> {
  const business = await ownerOf(call)
  const email = mailAddress(call.body.email).toLowerCase()
  const [employee] = await find(call.db, 'employees', 'business_id = $1 and lower(email) = $2 and is_active', [
    business.business_id,
    email,
  ])
  if (!employee) throw new Refusal(404, 'This person is not an active employee.')
  return { business, email }
}

/** Their password stays, so nothing else would tell them why the old address is refused. */
const tellNewAddress = (call: Call, business: Business, email: string) =>
  sendMailOnce(call, business, {
    to: email,
    subject: `You now sign in to ${business.name} with this address`,
    body: [
      `${business.name} changed the email address of your account to ${email}.`,
      `Sign in with it and your password: ${call.origin}/app/`,
    ],
  })

async function sendInvitation(call: Call, business: Business, email: string): Promise<void> {
  await call.db.query('insert into auth.users (email) values ($1) on conflict do nothing', [email])
  const account = await accountOf(call.db, email)
  const link = await passwordLink(call.db, account!.id, `${call.origin}/reset-password/`, INVITATION_HOURS)
  await sendMailOnce(call, business, {
    to: email,
    subject: `${business.name} invited you to Tovrena`,
    body: [`You can now sign in for ${business.name}.`, `Choose your password: ${link}`],
  })
}

/** Until the person chooses a password by mail, the account opens nothing but the business that decided how to sign in. */
const BOUND = `insert into app.persons (user_id, only_business) values ($1, $2)
  on conflict (user_id) do update set only_business = excluded.only_business`

async function canSignIn(db: PGlite, email: string, business: Business): Promise<boolean> {
  const account = await accountOf(db, email)
  if (!account?.password_hash) return false
  const [bound] = await find(db, 'app.persons', 'user_id = $1 and only_business <> $2', [
    account.id,
    business.business_id,
  ])
  return !bound
}

const noteInvited = (db: Database, email: string, { business_id }: Business) =>
  db.query(
    'update employees set to_invite = null where business_id = $1 and lower(email) = $2 and to_invite is not null',
    [business_id, email],
  )

/** With `ifNeeded` only those are written to who could not sign in otherwise. Answers whether a mail went out. */
async function invite(call: Call) {
  const { business, email } = await ownEmployee(call)
  const invited = call.body.ifNeeded !== true || !(await canSignIn(call.db, email, business))
  if (invited) await sendInvitation(call, business, email)
  await noteInvited(call.db, email, business)
  return { ok: true, invited }
}

const worksElsewhere = async (db: PGlite, email: string, business: Business) =>
  (await find(db, 'employees', 'lower(email) = $1 and business_id <> $2', [email, business.business_id])).length > 0

/**
 * Who changes their own account goes on where they did it. That device registers for notifications anew, the others when
 * they sign in.
 */
async function endSessions(db: Database, account: string, { caller }: Call): Promise<void> {
  await db.query('delete from auth.sessions where user_id = $1 and id is distinct from $2', [account, caller.sessionId])
  await db.query('delete from app.push_devices where user_id = $1', [account])
}

async function setPassword(call: Call) {
  const { business, email } = await ownEmployee(call)
  const { password } = call.body
  const fault = passwordFault(password)
  if (fault) throw new Refusal(400, fault)
  // One account opens every business the person works for, so no single Owner may take it over.
  if (await worksElsewhere(call.db, email, business)) {
    throw new Refusal(400, 'This person also works for another business. Send them a password reset instead.')
  }
  const hash = await hashPassword(String(password))
  await call.db.transaction(async (tx) => {
    const { rows } = await tx.query<Account>(
      `insert into auth.users (email, password_hash) values ($1, $2)
       on conflict (lower(email)) do update set password_hash = excluded.password_hash returning id`,
      [email, hash],
    )
    const { id } = rows[0]!
    if (id !== call.caller.userId) await tx.query(BOUND, [id, business.business_id])
    await tx.query('delete from auth.password_links where user_id = $1', [id])
    await noteInvited(tx, email, business)
    await endSessions(tx, id, call)
  })
  return { ok: true }
}

/**
 * Gives a person another address, and their account with it, else they could not sign in any more. An account that is not
 * this business's alone stays as it is, and the new address is invited. Answers whether it was.
 */
async function changeEmail(call: Call) {
  const business = await ownerOf(call)
  const email = mailAddress(call.body.email).toLowerCase()
  const person = await rowOf<Person>(call.db, 'employees', call.body.employeeId)
  if (person.business_id !== business.business_id) throw new Refusal(404, 'Not found.')
  const before = person.email.toLowerCase()
  // A repeated request finds everything done.
  if (before === email) return { ok: true, invited: false }
  const sameAddress = 'business_id = $1 and lower(email) = $2'
  if ((await find(call.db, 'employees', sameAddress, [business.business_id, email])).length) {
    throw new Refusal(409, 'Somebody on your team has this email address already.')
  }

  const account = await accountOf(call.db, before)
  const isOwn = account?.password_hash && !(await worksElsewhere(call.db, before, business))
  const moves = isOwn && !(await accountOf(call.db, email))
  // Whoever can't be told keeps the address that works.
  if (person.is_active) await (moves ? tellNewAddress : sendInvitation)(call, business, email)
  await call.db.transaction(async (tx) => {
    await tx.query('update employees set email = $2, to_invite = null where id = $1', [person.id, email])
    if (!moves) return
    await tx.query('update auth.users set email = $2 where id = $1', [account.id, email])
    await tx.query(BOUND, [account.id, business.business_id])
    await endSessions(tx, account.id, call)
    // Whoever reads the old address must not get in by a link that is still under way.
    await tx.query('delete from auth.password_links where user_id = $1', [account.id])
  })
  return { ok: true, invited: !moves && person.is_active }
}

export default byAction<{ ok: boolean; invited?: boolean }>({
  invite,
  set_password: setPassword,
  change_email: changeEmail,
}) satisfies ServerFunction
