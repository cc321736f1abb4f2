import { readFileSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { estimateTotal } from '../customers/estimate-page.ts'
import { invoiceDue } from '../customers/pay-page.ts'
import { type Answer, Failure } from '../http.ts'
import type { Backend } from '../server.ts'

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

const ASKED = [
  ['/estimate/', 'Total', estimateTotal],
  ['/pay/', 'Amount due', invoiceDue],
] as const

export function escaped(text: string): string {
  return text.replace(/[&<>"']/g, (mark) => `&#${mark.charCodeAt(0)};`)
}

/** One plain page in place of all of them, so that no link in the apps is dead. */
export async function publicPage(backend: Backend, _req: IncomingMessage, _path: string, url: URL): Promise<Answer> {
  const title = Object.entries(PUBLIC_PAGES).find(([start]) => url.pathname.startsWith(start))?.[1] ?? ''
  const facts = [...url.searchParams]
  const token = url.searchParams.get('token')
  for (const [start, name, read] of ASKED) {
    const amount = token && url.pathname.startsWith(start) && (await read(await backend.data.open, token))
    if (amount) facts.push([name, amount])
  }
  const shown = facts.map(([name, value]) => `<dt>${escaped(name)}</dt><dd><code>${escaped(value)}</code></dd>`)
  return {
    status: 200,
    headers: { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': "default-src 'none'" },
    body: `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<h1>${title}</h1>
<p>This page is for customers and belongs to another program. The local server only shows what the link carries.</p>
<dl>${shown.join('') || '<dt>Nothing</dt>'}</dl>
</html>
`,
  }
}

const SCRIPTS = ['card.js', 'maps.js']

/** `/local/card.js` and `/local/maps.js`: the scripts that outside services hand to a page. */
export async function script(_backend: Backend, _req: IncomingMessage, path: string): Promise<Answer> {
  const name = SCRIPTS.find((known) => known === path)
  if (!name) throw new Failure(404, 'There is nothing here.')
  const body = readFileSync(new URL(name, import.meta.url), 'utf8')
  return { status: 200, headers: { 'Content-Type': 'text/javascript; charset=utf-8' }, body }
}
