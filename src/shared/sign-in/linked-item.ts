/**
 * What a link names besides its business: a job in the fragment, or a conversation. It goes along to the app that opens it,
 * whichever page the link came to.
 */
export function withItemOf({ search, hash }: Pick<Location, 'search' | 'hash'>, home: string): string {
  const thread = new URLSearchParams(search).get('mc')
  const named = thread ? `${home.includes('?') ? '&' : '?'}mc=${encodeURIComponent(thread)}` : ''
  return home + named + hash
}
