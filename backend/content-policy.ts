import { createHash } from 'node:crypto'

const INLINE_SCRIPT = /<script>([\s\S]*?)<\/script>/g

const hashesIn = (page: string) =>
  [...page.matchAll(INLINE_SCRIPT)].map(([, script = '']) => {
    const hash = createHash('sha256').update(script).digest('base64')
    return `'sha256-${hash}'`
  })

/**
 * The Content-Security-Policy under which the pages work: whatever somebody smuggles into a page, the browser runs none of
 * it. `others` are the addresses that a hosted system adds: its back end, maps, the card form.
 */
export function contentPolicy(pages: readonly string[], others: readonly string[] = []): string {
  const from = (...sources: string[]) => ["'self'", ...sources, ...others].join(' ')
  const hashes = [...new Set(pages.flatMap(hashesIn))]
  const rules = {
    'default-src': "'none'",
    'script-src': from(...hashes),
    'style-src': from("'unsafe-inline'"),
    'img-src': from('data:', 'blob:'),
    'font-src': from(),
    'connect-src': from('ws:', 'blob:'),
    'manifest-src': "'self'",
    'worker-src': "'self'",
    'frame-src': from(),
    'frame-ancestors': "'none'",
    'base-uri': "'none'",
    'form-action': "'self'",
  }
  return Object.entries(rules)
    .map((rule) => rule.join(' '))
    .join('; ')
}
