/** What a notification carries, and where a tap on it leads. */
export interface Notice {
  url?: unknown
  thread?: unknown
  entity?: unknown
  id?: unknown
}

export interface NoticeItem {
  entity: 'job' | 'event'
  id: string
}

/** A thread opens on the page that is open, an address needs another page. */
export type NoticeTarget = { thread: string } | { address: string }

/** The open page: its address and its business. */
export interface OpenPage {
  href: string
  businessId: string
}

export function targetOf(notice: Notice, page: OpenPage): NoticeTarget {
  const thread = textOf(notice.thread)
  const url = pageOnThisSite(textOf(notice.url), page.href)
  if (!url) return { thread }
  const business = url.searchParams.get('b')
  const sameApp = firstFolder(url) === firstFolder(new URL(page.href))
  const sameBusiness = !business || business.toLowerCase() === page.businessId.toLowerCase()
  // A notice without a thread can only say by its fragment what to open.
  if (sameApp && sameBusiness && (thread || !url.hash)) return { thread }
  if (thread) url.searchParams.set('mc', thread)
  return { address: url.pathname + url.search + url.hash }
}

export function itemOf(notice: Notice): NoticeItem | null {
  const id = textOf(notice.id)
  if (isItemKind(notice.entity) && id) return { entity: notice.entity, id }
  const [, entity, named] = /^assign:(job|event):(.+)$/.exec(textOf(notice.thread)) ?? []
  return isItemKind(entity) && named ? { entity, id: named } : null
}

/** Notices come from outside: backslashes and dot segments can turn a harmless looking path into another site. */
function pageOnThisSite(path: string, base: string): URL | null {
  if (!path.startsWith('/')) return null
  try {
    const url = new URL(path, base)
    return url.origin === new URL(base).origin && !url.pathname.startsWith('//') ? url : null
  } catch {
    return null
  }
}

function firstFolder(url: URL): string | undefined {
  return url.pathname.split('/')[1]
}

function isItemKind(value: unknown): value is NoticeItem['entity'] {
  return value === 'job' || value === 'event'
}

function textOf(value: unknown): string {
  return value === null || value === undefined ? '' : String(value)
}
