// Keeps the program's own files, so that it opens without a network; messages are kept elsewhere.
const FILES = 'files'
/** Files of older versions go once there are more than this. */
const MOST = 400

self.addEventListener('install', () => self.skipWaiting())
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const url = new URL(request.url)
  if (request.method !== 'GET' || url.origin !== self.location.origin || request.headers.has('range')) return
  // A built file carries the digest of its content in its name: what is kept under it never grows old.
  event.respondWith(url.pathname.includes('/assets/') ? keptFirst(request) : freshFirst(request))
})

async function keptFirst(request) {
  return (await caches.match(request)) ?? fetchAndKeep(request)
}

async function freshFirst(request) {
  try {
    return await fetchAndKeep(request)
  } catch (error) {
    const kept = await caches.match(request, { ignoreSearch: request.mode === 'navigate' })
    if (kept) return kept
    throw error
  }
}

async function fetchAndKeep(request) {
  const response = await fetch(request)
  if (response.ok && response.type === 'basic') {
    const files = await caches.open(FILES)
    await files.put(request, response.clone()).catch(() => {}) // no room: the page works without
    const kept = await files.keys()
    await Promise.all(kept.slice(0, Math.max(0, kept.length - MOST)).map((old) => files.delete(old)))
  }
  return response
}
