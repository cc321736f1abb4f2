import { randomBytes } from 'node:crypto'
import type { PGlite } from '@electric-sql/pglite'
import { hashPassword } from './passwords.ts'
import { hashed } from './tokens.ts'

/** Links by which people choose their password. */

/** The address of the page with a new link of that account. */
export async function passwordLink(db: PGlite, userId: string, page: string, hours: number): Promise<string> {
  await db.query('delete from auth.password_links where expires_at < now()')
  const token = randomBytes(24).toString('base64url')
  await db.query(`insert into auth.password_links values ($1, $2, now() + make_interval(hours => $3))`, [
    hashed(token),
    userId,
    hours,
  ])
  return `${page}?token=${token}`
}

/** Whose password the link sets; null when it was used, is too old or never was one. */
export async function emailOfLink(db: PGlite, token: string): Promise<string | null> {
  const { rows } = await db.query<{ email: string }>(
    `select email from auth.password_links join auth.users on id = user_id where token_hash = $1 and expires_at > now()`,
    [hashed(token)],
  )
  return rows[0]?.email ?? null
}

/** Sets the password, signs the account out everywhere and uses up all of its links. Answers whether the link held. */
export async function setPasswordByLink(db: PGlite, token: string, password: string): Promise<boolean> {
  const hash = await hashPassword(password)
  return db.transaction(async (tx) => {
    const { rows } = await tx.query<{ id: string }>(
      `update auth.users set password_hash = $2 from auth.password_links
        where token_hash = $1 and expires_at > now() and id = user_id returning id`,
      [hashed(token), hash],
    )
    if (!rows[0]) return false
    // The mail reached the person, so the account is theirs wherever they work.
    await tx.query('update app.persons set only_business = null where user_id = $1', [rows[0].id])
    await tx.query('delete from auth.password_links where user_id = $1', [rows[0].id])
    await tx.query('delete from auth.sessions where user_id = $1', [rows[0].id])
    await tx.query('delete from app.push_devices where user_id = $1', [rows[0].id])
    return true
  })
}
