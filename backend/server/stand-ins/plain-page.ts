import { type Markup, markup } from '../../../src/shared/rules/values/markup.ts'
import type { Answer } from '../http.ts'

/** Pages that stand in for those of other programs: they work without scripts and without a look of their own. */

interface PlainPage {
  title: string
  content: Markup
  status?: number
}

export const plainPage = ({ title, content, status = 200 }: PlainPage): Answer => ({
  status,
  headers: {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'",
    // The address may hold the way into an account, or to an invoice.
    'Referrer-Policy': 'no-referrer',
    'Cache-Control': 'no-store',
  },
  body: String(markup`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 1rem/1.5 system-ui, sans-serif }
  body { max-width: 22rem; margin: 8vh auto; padding: 0 1rem }
  label, input, select, button { display: block; box-sizing: border-box; width: 100%; font: inherit }
  label, button { margin-top: 1rem }
  input, select, button { min-height: 2.75rem; padding: 0 .75rem }
  [type=checkbox] { display: inline; width: auto; min-height: 0 }
</style>
<h1>${title}</h1>
${content}
</html>
`),
})
