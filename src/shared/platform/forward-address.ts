/**
 * Where the root page leads: the index page of the folder in the path, or the sign-in page, with the same query and
 * fragment. Leading slashes collapse into one, because an address that begins with two names another host.
 */
export function forwardAddress({ pathname, search, hash }: Pick<Location, 'pathname' | 'search' | 'hash'>): string {
  const folder = pathname.replace(/^[/\\]+/, '/').replace(/\/+$/, '')
  return `${folder || '/app'}/index.html${search}${hash}`
}
