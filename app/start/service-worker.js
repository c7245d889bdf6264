// Keeps the program's own files, so that it opens without a network; messages are kept elsewhere.
const FILES = 'files'
/** Files of older versions go once there are more than this. One version has about 350 parts. */
const MOST = 2000

self.addEventListener('install', () => self.skipWaiting())
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const url = new URL(request.url)
  if (request.method !== 'GET' || url.origin !== self.location.origin || request.headers.has('range')) return
  // A built file carries the digest of its content in its name: what is kept under it never grows old.
  event.respondWith(url.pathname.includes('/assets/') ? keptFirst(request) : freshFirst(request))
})

/** The start page is one page, whatever its address asks for: what somebody followed a link to is nobody else's business. */
const nameOf = (request) => (request.mode === 'navigate' ? request.url.replace(/[?#].*/, '') : request)

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(openAt(event.notification.data))
})

/** In the page that was used last, or in a new one: notifications outlive their page. */
async function openAt(address) {
  const pages = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  const page = pages.find(({ url }) => url.startsWith(self.registration.scope))
  if (!page) return self.clients.openWindow(self.registration.scope + address)
  page.postMessage({ opened: address })
  await page.focus()
}

// Any dialog opens without a network, and in a page that was open while the program was updated. The build adds the names.
self.addEventListener('message', (event) => {
  // A page that was just being loaded when this version took over was passed by.
  if (event.data === 'keep parts') event.waitUntil(Promise.all([self.clients.claim(), keepPartsOnce()]))
})

let keeping = null

/** Every page that starts asks for it, and a slow line would be full of it. */
const keepPartsOnce = () => {
  keeping ??= keepParts().finally(() => {
    keeping = null
  })
  return keeping
}

async function keepParts() {
  const files = await caches.open(FILES)
  const kept = await files.keys()
  const known = new Set(kept.map(({ url }) => url))
  const missing = (self.parts ?? []).map((part) => new URL(part, self.registration.scope).href).filter((url) => !known.has(url))
  // Two at once: whoever works here goes first.
  const fetchSome = async () => {
    for (let url = missing.pop(); url; url = missing.pop()) await fetchAndKeep(new Request(url), { priority: 'low' })
  }
  await Promise.all([fetchSome(), fetchSome()])
  // The first visit began before there was a worker to see its page. It comes last, since it is nothing without its parts.
  const start = self.registration.scope
  if (!known.has(start)) await fetchAndKeep(new Request(start))
  await Promise.all(kept.filter(({ url }, index) => url.includes('?') || index < kept.length - MOST).map((old) => files.delete(old)))
}

async function keptFirst(request) {
  // Servers name the header "Origin" as one that matters, which differs between a script and who fetched it in advance.
  return (await caches.match(request, { ignoreVary: true })) ?? fetchAndKeep(request)
}

/** So long a person waits for a newer version. It is kept all the same and shown at the next start. */
const FRESH_WITHIN = 150

async function freshFirst(request) {
  const fresh = fetchAndKeep(request)
  const late = new Promise((resolve) => setTimeout(resolve, FRESH_WITHIN))
  const first = await Promise.race([fresh, late]).catch(() => null)
  if (first) return first
  const kept = (await caches.match(nameOf(request))) ?? (request.mode === 'navigate' && (await caches.match(self.registration.scope)))
  if (!kept) return fresh
  fresh.catch(() => {})
  return kept
}

async function fetchAndKeep(request, options) {
  const response = await fetch(request, options)
  // A server may answer with the start page for a part that it no longer has.
  const isMissing = request.url.includes('/assets/') && response.headers.get('Content-Type')?.startsWith('text/html')
  if (response.ok && response.type === 'basic' && !isMissing) {
    const files = await caches.open(FILES)
    await files.put(nameOf(request), response.clone()).catch(() => {}) // no room: the page works without
  }
  return response
}
