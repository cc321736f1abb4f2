/**
 * Shows a page of our own when there is no network, and the notifications that the server sends. Keeps nothing else of
 * the site, so a new version is there with the next load.
 */

const OFFLINE_PAGE = '/app/offline.html'
const CACHE = 'offline-page'

self.addEventListener('install', (event) => {
  self.skipWaiting()
  event.waitUntil(keepOfflinePage())
})

self.addEventListener('activate', (event) => {
  // The page is asked for while the worker still starts.
  event.waitUntil(self.registration.navigationPreload?.enable())
})

self.addEventListener('fetch', (event) => {
  if (event.request.mode === 'navigate') event.respondWith(openPage(event))
})

self.addEventListener('push', (event) => {
  const { title, body, ...data } = readNotice(event.data)
  event.waitUntil(
    self.registration.showNotification(title || 'Tovrena', {
      body: body || '',
      icon: '/brand/icon-192.png',
      data,
    }),
  )
})

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(openNotice(event.notification.data ?? {}))
})

async function openPage(event) {
  try {
    return (await event.preloadResponse) ?? (await fetch(event.request))
  } catch (error) {
    const page = await caches.match(OFFLINE_PAGE)
    if (page) return page
    throw error
  }
}

/** One self-contained page: its styles go into it, whatever names the build gave them. */
async function keepOfflinePage() {
  let page = await read(OFFLINE_PAGE, 'text/html')
  for (const [link] of page.matchAll(/<link\b[^>]*\brel="stylesheet"[^>]*>/g)) {
    const address = /\bhref="([^"]+)"/.exec(link)[1]
    const style = await read(new URL(address, new URL(OFFLINE_PAGE, self.location)), 'text/css')
    page = page.replace(link, () => `<style>${style}</style>`)
  }
  const cache = await caches.open(CACHE)
  await cache.put(OFFLINE_PAGE, new Response(page, { headers: { 'Content-Type': 'text/html; charset=utf-8' } }))
}

async function read(address, type) {
  const answer = await fetch(address, { cache: 'no-cache', headers: { Accept: type } })
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`)
  return answer.text()
}

function readNotice(data) {
  try {
    return data?.json() ?? {}
  } catch {
    return { body: data.text() }
  }
}

/** Tells an open page of the same app and business which conversation to open, else opens the notice's page. */
async function openNotice({ url, thread }) {
  const address = pageOnThisSite(url)
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  const page = thread && pages.find((open) => isSamePlace(new URL(open.url), address))
  if (page) {
    page.postMessage({ mc: thread })
    return page.focus()
  }
  if (thread) address.searchParams.set('mc', thread)
  return self.clients.openWindow(address.href)
}

function pageOnThisSite(url) {
  const home = new URL('/app/', self.location)
  try {
    const address = new URL(url || home, home)
    return address.origin === home.origin ? address : home
  } catch {
    return home
  }
}

function isSamePlace(page, address) {
  const app = (at) => at.pathname.split('/')[1]
  const business = (at) => at.searchParams.get('b')?.toLowerCase()
  return app(page) === app(address) && (!business(address) || business(page) === business(address))
}
