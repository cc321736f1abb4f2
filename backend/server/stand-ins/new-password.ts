/*
 * Lets a person choose a new password through a link that carries a token. Opening the link looks
 * up the token's email address and draws a form with the token in it; sending the form looks the
 * token up again, checks the password and sets it. A token that leads to no email address gets the
 * 410 page either way.
 */
import type { IncomingMessage } from 'node:http'
import { type Markup, markup } from '../../../src/shared/rules/values/markup.ts'
import type { Backend } from '../backend.ts'
import { type Answer, Failure, readBody } from '../http.ts'
import { emailOfLink, setPasswordByLink } from '../password-links.ts'
import { passwordFault } from '../passwords.ts'
import { plainPage } from './plain-page.ts'

const SIGN_IN = markup`<p><a href="/app/">Sign in</a></p>`
const USED_UP = markup`<p>This link was used already or is too old. Ask for a new one on the sign-in page.</p>${SIGN_IN}`

/** `/reset-password/`: where invitations and reset mails lead. The hosted service has a page of its own for it. */
export async function newPassword(backend: Backend, req: IncomingMessage, _path: string, url: URL): Promise<Answer> {
  const db = await backend.data.open
  if (req.method === 'GET') {
    const token = url.searchParams.get('token') ?? ''
    const email = await emailOfLink(db, token)
    return email ? page(form(token, email)) : page(USED_UP, 410)
  }
  if (req.method !== 'POST') throw new Failure(405, 'This page is opened or sent.')
  const fields = new URLSearchParams((await readBody(req)).toString('utf8'))
  const [token, password] = [fields.get('token') ?? '', fields.get('password') ?? '']
  const email = await emailOfLink(db, token)
  const fault = passwordFault(password)
  // Only a link that still works gets the form back with the fault, so the person can try again
  // with the same token. With a dead link the password's fault is not mentioned.
  if (email && fault) return page(form(token, email, fault), 400)
  // The link can stop working between the look-up and this call, so a false result is answered
  // like a dead link.
  if (!email || !(await setPasswordByLink(db, token, password))) return page(USED_UP, 410)
  return page(markup`<p role="status">Your password is set.</p>${SIGN_IN}`)
}

/**
 * The hidden username field tells password managers which account the new password belongs to.
 * Without a fault the alert paragraph stays empty.
 */
const form = (token: string, email: string, fault = '') => markup`<form method="post" action="/reset-password/">
  <input type="hidden" name="token" value="${token}">
  <input type="hidden" name="username" autocomplete="username" value="${email}">
  <p>For ${email}</p>
  <label for="password">New password</label>
  <input id="password" name="password" type="password" autocomplete="new-password" required autofocus>
  <p role="alert">${fault}</p>
  <button>Set password</button>
</form>`

const page = (content: Markup, status?: number) => plainPage({ title: 'New password', content, status })
