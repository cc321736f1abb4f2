import { hashPassword } from '../server/passwords.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import type { Business } from './lib/business.ts'
import { byAction, mailAddress } from './lib/fields.ts'
import { sendMail } from './lib/mail.ts'
import { ownerOf } from './lib/owner.ts'
import { find } from './lib/rows.ts'

const SHORTEST_PASSWORD = 8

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

async function invite(call: Call) {
  const { business, email } = await ownEmployee(call)
  await call.db.query('insert into auth.users (email) values ($1) on conflict do nothing', [email])
  await sendMail(call, business, {
    to: email,
    subject: `${business.name} invited you to Tovrena`,
    body: [`You can now sign in for ${business.name}.`, `Choose your password: ${call.origin}/reset-password/`],
  })
  return { ok: true }
}

async function setPassword(call: Call) {
  const { business, email } = await ownEmployee(call)
  const { password } = call.body
  if (typeof password !== 'string' || password.length < SHORTEST_PASSWORD) {
    throw new Refusal(400, `The password needs at least ${SHORTEST_PASSWORD} characters.`)
  }
  // One account opens every business the person works for, so no single Owner may take it over.
  const elsewhere = await find(call.db, 'employees', 'lower(email) = $1 and business_id <> $2', [
    email,
    business.business_id,
  ])
  if (elsewhere.length) {
    throw new Refusal(400, 'This person also works for another business. Send them a password reset instead.')
  }
  await call.db.query(
    `with account as (
        insert into auth.users (email, password_hash) values ($1, $2)
        on conflict (lower(email)) do update set password_hash = excluded.password_hash returning id
      ) delete from auth.sessions where user_id in (select id from account)`,
    [email, await hashPassword(password)],
  )
  return { ok: true }
}

export default byAction({ invite, set_password: setPassword }) satisfies ServerFunction
