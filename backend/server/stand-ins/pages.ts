import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { type Markup, markup } from '../../../src/shared/rules/values/markup.ts'
import { Refusal } from '../../functions/call.ts'
import { once } from '../../functions/lib/once.ts'
import { SERVICE } from '../../identity.ts'
import type { Backend } from '../backend.ts'
import { customerSide } from '../customer-side.ts'
import { type Answer, Failure, readBody } from '../http.ts'
import { CALLS, FORMS, LONGEST_TEXT } from './customer-forms.ts'
import { plainPage } from './plain-page.ts'

/** Pages for customers that belong to other programs, and what a link to them opens. */
export const PUBLIC_PAGES: Record<string, string> = {
  '/booking/': 'Online booking',
  '/pay/': 'Invoice payment',
  '/estimate/': 'Estimate approval',
  '/gift/': 'Gift card',
  '/inspection/': 'Inspection report',
  '/legal/': 'Terms and privacy',
  '/download/': 'Get the app',
}

/** One plain page in place of all of them, so that no link in the apps is dead and a newcomer can play the customer. */
export async function publicPage(backend: Backend, req: IncomingMessage, _path: string, url: URL): Promise<Answer> {
  const [start = '', title = ''] = Object.entries(PUBLIC_PAGES).find(([start]) => url.pathname.startsWith(start)) ?? []
  try {
    const content = req.method === 'POST' ? await carryOut(backend, req) : await shown(backend, start, url.searchParams)
    return plainPage({ title, content })
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    const back = req.method === 'POST' && markup`<p>Go back to change what you entered.</p>`
    const content = markup`<p role="alert">${error.message}</p>${back}`
    return plainPage({ title, content, status: error.status })
  }
}

async function shown({ data, switches, origin }: Backend, start: string, asked: URLSearchParams): Promise<Markup> {
  const about = 'This page is for customers and belongs to another program.'
  const draw = FORMS[start]
  if (!draw || !asked.size) {
    const facts = [...asked].map(([name, value]) => markup`<dt>${name}</dt><dd><code>${value}</code></dd>`)
    return markup`<p>${about} The local server only shows what the link carries.</p><dl>${facts}</dl>`
  }
  const db = await data.open
  const content = await draw(db, asked)
  // The office sees that its invoice was looked at.
  const body = { token: asked.get('token'), step: 'open' }
  if (start === '/pay/') await customerSide.pay?.({ db, body, caller: SERVICE, switches, origin: origin() })
  return markup`<p>${about} This plain form stands in for it.</p>${content}`
}

async function carryOut({ data, switches, origin }: Backend, req: IncomingMessage): Promise<Markup> {
  // A page of another site that a person has open could pay and book.
  if ((req.headers['sec-fetch-site'] ?? 'same-origin') !== 'same-origin')
    throw new Refusal(403, 'Open this page itself.')
  const sent = new URLSearchParams((await readBody(req)).toString('utf8'))
  const call = sent.get('call') ?? ''
  const fields = Object.hasOwn(CALLS, call) && CALLS[call]
  const run = fields && customerSide[call]
  if (!run) throw new Refusal(404, 'There is no such form.')
  const filled = [...sent].filter(([name, value]) => fields.includes(name) && value.trim())
  if (filled.some(([, value]) => value.length > LONGEST_TEXT)) {
    throw new Refusal(400, `Use at most ${LONGEST_TEXT.toLocaleString('en-US')} letters for each answer.`)
  }
  const body = {
    ...Object.fromEntries(filled),
    options: sent.getAll('options'),
    receive_reminders: sent.has('receive_reminders'),
  }
  const db = await data.open
  const work = () => run({ db, body, caller: SERVICE, switches, origin: origin() })
  // People press twice, and load the page again when its answer gets lost.
  const key = `form ${createHash('sha256').update(String(sent)).digest('hex')}`
  await (sent.has('form') ? once(db, { key, work }) : work())
  if (sent.get('step') === 'fail') throw new Refusal(400, 'The card was declined. Nothing was charged.')
  return markup`<p role="status">Thank you. The office has it now.</p>`
}

const SCRIPTS = ['card.js', 'maps.js']

/** `/local/card.js` and `/local/maps.js`: the scripts that outside services hand to a page. */
export async function script(_backend: Backend, _req: IncomingMessage, path: string): Promise<Answer> {
  const name = SCRIPTS.find((known) => known === path)
  if (!name) throw new Failure(404, 'There is nothing here.')
  const body = readFileSync(new URL(name, import.meta.url), 'utf8')
  return { status: 200, headers: { 'Content-Type': 'text/javascript; charset=utf-8' }, body }
}
