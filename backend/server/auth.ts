/*
 * Answers sign-in, refresh, current user, sign-out and password recovery. The function at the end
 * picks by method and path, and the others return an answer or throw a Failure with the status to
 * send. A session is a row in auth.sessions: signing in adds it, refreshing finds it by the hash
 * of its refresh token, and signing out deletes it. The access token is signed, lasts an hour and
 * names its session, so it can be refused once that row is gone.
 */
import { randomBytes } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { PGlite } from '@electric-sql/pglite'
import type { Backend } from './backend.ts'
import { type Answer, Failure, readFields } from './http.ts'
import { passwordLink } from './password-links.ts'
import { passwordMatches } from './passwords.ts'
import { bearerOf, hashed, sessionOf } from './tokens.ts'
import { Tries } from './tries.ts'

const SESSION_SECONDS = 3600
/** A device that asks for no new token for so long has to sign in again. */
const IDLE_DAYS = 90
/**
 * Per address and within the window below, which is ten minutes in milliseconds.
 */
const RECOVER_LIMIT = 3
const RECOVER_WINDOW = 10 * 60_000
const RESET_HOURS = 1

interface User {
  id: string
  email: string
  created_at: string
}

/**
 * The fields are picked one by one because the rows come from "select *" and also hold the
 * password hash, which a spread would send to the client.
 */
function userAnswer({ id, email, created_at }: User) {
  return {
    id,
    email,
    created_at,
    aud: 'authenticated',
    role: 'authenticated',
    app_metadata: { provider: 'email', providers: ['email'] },
    user_metadata: {},
  }
}

/**
 * Shared by signing in and refreshing, so both answer in the same form. The session's id goes into
 * the claims, where currentUser and signOut find it again. The expiry is in whole seconds, not in
 * the milliseconds of Date.now().
 */
function sessionAnswer(backend: Backend, user: User, sessionId: string, refreshToken: string): Answer {
  const claims = { sub: user.id, email: user.email, role: 'authenticated', session_id: sessionId }
  return {
    status: 200,
    body: {
      access_token: backend.tokens.sign('authenticated', claims, SESSION_SECONDS),
      token_type: 'bearer',
      expires_in: SESSION_SECONDS,
      expires_at: Math.floor(Date.now() / 1000) + SESSION_SECONDS,
      refresh_token: refreshToken,
      user: userAnswer(user),
    },
  }
}

/**
 * Runs at each sign-in and refresh instead of on a timer. A session last used 89 days ago stays,
 * one of 91 days goes.
 */
const forgetIdleSessions = (db: PGlite) =>
  db.query('delete from auth.sessions where used_at < now() - make_interval(days => $1)', [IDLE_DAYS])

/**
 * Some account's hash to compare with when the address has none. Undefined while no account has a
 * password.
 */
const anyHash = async (db: PGlite) =>
  (
    await db.query<{ password_hash: string }>(
      'select password_hash from auth.users where password_hash is not null limit 1',
    )
  ).rows[0]?.password_hash

/**
 * One for the whole process, so it outlives a single request.
 */
const tries = new Tries()

async function signIn(backend: Backend, db: PGlite, fields: Record<string, unknown>, from = ''): Promise<Answer> {
  const email = String(fields.email ?? '')
    .trim()
    .toLowerCase()
  const { rows } = await db.query<User & { password_hash: string | null }>(
    'select * from auth.users where lower(email) = $1',
    [email],
  )
  const user = rows[0]
  // Whoever guesses from elsewhere doesn't hold up the person.
  const isRight = await tries.run(`${from} ${email}`, async () => {
    // An address that nobody has takes as long as the others, else the time would tell which ones exist.
    const isSame = await passwordMatches(String(fields.password ?? ''), user?.password_hash ?? (await anyHash(db)))
    // The comparison may have run against another account's hash and come out true. Only an
    // account with a hash of its own may pass.
    return isSame && Boolean(user?.password_hash)
  })
  // Unknown address, account without a password and wrong password end in the same words.
  if (!isRight || !user) throw new Failure(400, 'Invalid login credentials', 'invalid_credentials')
  await forgetIdleSessions(db)
  // 24 random bytes make 32 characters. Only the hash is stored, so the token itself can't be read
  // back from the table later.
  const refreshToken = randomBytes(24).toString('base64url')
  const session = await db.query<{ id: string }>(
    'insert into auth.sessions (user_id, token_hash) values ($1, $2) returning id',
    [user.id, hashed(refreshToken)],
  )
  return sessionAnswer(backend, user, session.rows[0]!.id, refreshToken)
}

/** The refresh token stays the same for a session's whole life: an answer lost on the way must not sign a person out. */
async function refresh(backend: Backend, db: PGlite, fields: Record<string, unknown>): Promise<Answer> {
  // Has to come before the update, which would otherwise renew a session that had been idle for
  // too long.
  await forgetIdleSessions(db)
  const refreshToken = String(fields.refresh_token ?? '')
  // One statement finds the session, marks it as used and returns its person, so no other call can
  // delete it between a look and an update.
  const { rows } = await db.query<User & { session_id: string }>(
    `update auth.sessions set used_at = now() from auth.users
      where users.id = user_id and token_hash = $1 returning users.*, sessions.id as session_id`,
    [hashed(refreshToken)],
  )
  if (!rows[0]) throw new Failure(400, 'Invalid Refresh Token: Refresh Token Not Found', 'refresh_token_not_found')
  return sessionAnswer(backend, rows[0], rows[0].session_id, refreshToken)
}

function signedIn(backend: Backend, req: IncomingMessage) {
  const session = sessionOf(backend.tokens, bearerOf(req) ?? '')
  // A token may be valid and still belong to nobody, as the public key does with its role anon.
  if (session.role !== 'authenticated') throw new Failure(401, 'This needs a signed-in person.', 'no_authorization')
  return session
}

async function currentUser(backend: Backend, db: PGlite, req: IncomingMessage): Promise<Answer> {
  const { userId, sessionId } = signedIn(backend, req)
  // The join on the session is what ends a token early: after signing out no row is left, though
  // the signature would hold for the rest of the hour.
  const { rows } = await db.query<User>(
    'select users.* from auth.users join auth.sessions on user_id = users.id where users.id = $1 and sessions.id = $2',
    [userId, sessionId],
  )
  if (!rows[0]) throw new Failure(401, 'This session has ended.', 'session_not_found')
  return { status: 200, body: userAnswer(rows[0]) }
}

async function signOut(backend: Backend, db: PGlite, req: IncomingMessage, scope: string | null): Promise<Answer> {
  const { userId, sessionId } = signedIn(backend, req)
  // "local" ends this session and "others" all but this one. Anything else, a missing scope
  // included, ends every session of the person.
  await db.query(
    `delete from auth.sessions where user_id = $1 and
     case $3 when 'local' then id = $2 when 'others' then id <> $2 else true end`,
    [userId, sessionId, scope ?? 'global'],
  )
  return { status: 204 }
}

/** The page that the mail leads to. Only this service's own: the link opens a person's account. */
function resetPage(backend: Backend, redirect: string | null): string {
  const own = new URL('/reset-password/', backend.origin())
  // A missing or malformed address counts as the service's own page.
  const asked = URL.canParse(redirect ?? '') ? new URL(redirect ?? '') : own
  const hosts = [own.host, `127.0.0.1:${own.port}`, `localhost:${own.port}`]
  // Of an accepted address only the origin is kept. Its path and query are dropped, so the mail
  // leads to the reset page whatever was asked for.
  return hosts.includes(asked.host) && asked.protocol === own.protocol ? `${asked.origin}/reset-password/` : own.href
}

async function recover(backend: Backend, db: PGlite, email: string, redirect: string | null): Promise<Answer> {
  const since = Date.now() - RECOVER_WINDOW
  // Requests at minutes 0, 2 and 4 fill the limit. One at minute 9 is refused, one at minute 11
  // passes, as the first has dropped out by then. Refused requests aren't recorded and don't
  // prolong the wait.
  const recent = (backend.recoveries.get(email) ?? []).filter((moment) => moment > since)
  if (recent.length >= RECOVER_LIMIT)
    throw new Failure(429, 'Too many reset e-mails were asked for. Try again later.', 'over_email_send_rate_limit')
  // Counted before the account is looked up, so an unknown address meets the same limit and the
  // answer gives nothing away.
  backend.recoveries.set(email, [...recent, Date.now()])
  const { rows } = await db.query<{ id: string }>('select id from auth.users where lower(email) = $1', [email])
  if (rows[0]) {
    // The link goes into the mail alone and never into the answer, which is the same empty body
    // with or without an account.
    const link = await passwordLink(db, rows[0].id, resetPage(backend, redirect), RESET_HOURS)
    await db.query(
      `insert into app.outbox (kind, to_address, subject, body) values ('email', $1, 'Reset your password', $2)`,
      [email, `Choose a new password here: ${link}`],
    )
  }
  return { status: 200, body: {} }
}

/** `/auth/v1/…` */
export async function auth(backend: Backend, req: IncomingMessage, path: string, url: URL): Promise<Answer> {
  const db = await backend.data.open
  const call = `${req.method} ${path}`
  if (call === 'POST token') {
    const fields = await readFields(req)
    const grant = url.searchParams.get('grant_type')
    // The socket may have no remote address any more; signIn then takes an empty one for its key.
    if (grant === 'password') return signIn(backend, db, fields, req.socket.remoteAddress)
    if (grant === 'refresh_token') return refresh(backend, db, fields)
    throw new Failure(400, 'This way to sign in is not offered.', 'unsupported_grant_type')
  }
  if (call === 'GET user') return currentUser(backend, db, req)
  if (call === 'POST logout') return signOut(backend, db, req, url.searchParams.get('scope'))
  if (call === 'POST recover') {
    const { email } = await readFields(req)
    if (typeof email !== 'string' || !email.includes('@'))
      throw new Failure(400, 'Enter an e-mail address.', 'validation_failed')
    // Trimmed and lowercased here, because recover uses the address both as the key of its count
    // and in the comparison with lower(email).
    return recover(backend, db, email.trim().toLowerCase(), url.searchParams.get('redirect_to'))
  }
  throw new Failure(404, 'There is nothing here.', 'not_found')
}
