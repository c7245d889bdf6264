// Keeps one whole version of the program on the device, so that it opens without a network; messages are kept elsewhere.
//
// 1. Each version comes with a worker of its own: the build adds the names of its parts to this file. The browser looks for a new one
//    whenever the page opens, and open pages ask it to every hour.
// 2. The new worker fetches its version while the last one goes on working. When all is here it keeps the new start page and takes over.
//    If anything fails, all stays as it was, and the browser begins again when it looks next.
// 3. Open pages hear of the new worker and offer to load the new version.
const FILES = 'files'
/** Pages of older versions may still be open. Their files go once there are more than this; one version has about 350. */
const MOST = 2000

const START = new URL('./', self.location).href
/** Nothing else below this address is the program's. */
const PART = /^(assets|emoji-data|pictures)\/|^manifest\.json$/

self.addEventListener('install', (event) => event.waitUntil(install()))
self.addEventListener('activate', (event) => event.waitUntil(self.clients.claim()))

async function install() {
  // At the first visit there is nothing to take over from, and the line belongs to the page: it asks for all when it has time.
  if (self.registration.active) await keepVersion()
  await self.skipWaiting()
}

self.addEventListener('fetch', (event) => {
  const { request } = event
  if (request.method !== 'GET' || request.headers.has('range')) return
  const address = request.url.replace(/[?#].*/, '')
  if (request.mode === 'navigate' && [START, `${START}index.html`].includes(address)) event.respondWith(openStart(event))
  else if (address.startsWith(START) && PART.test(address.slice(START.length))) event.respondWith(openPart(request).then(forPage))
})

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

// Each page asks for it some time after its start: at the first visit nothing is kept yet, and later something may be missing.
self.addEventListener('message', (event) => {
  // A page that was just being loaded when this version took over was passed by.
  if (event.data === 'keep parts') event.waitUntil(Promise.all([self.clients.claim(), keepVersionOnce()]))
})

let keeping = null
/** There was no room for a part. A version that isn't whole is of no use, so the rest isn't fetched in vain. */
let isFull = false

/** Several pages may ask, and a slow line would be full of it. */
const keepVersionOnce = () => {
  keeping ??= keepVersion().finally(() => {
    keeping = null
  })
  return keeping
}

async function keepVersion() {
  isFull = false
  const kept = await caches.match(START)
  if (kept && isOwn(await kept.text()) && (await findMissing()).length === 0) return
  await fetchAll(await findMissing(), 'default')
  // What has no digest in its name may have changed, and a bad line may have lost some. What doesn't come now either is kept away, by a
  // filter for instance: the rest works without it.
  await fetchAll([...self.parts.filter((part) => !part.startsWith('assets/')), ...(await findMissing())], 'no-cache')
  await keepStart()

  const files = await caches.open(FILES)
  const own = new Set([START, ...self.parts.map((part) => START + part)])
  const others = (await files.keys()).filter(({ url }) => !own.has(url))
  await Promise.all(others.slice(0, -MOST).map((old) => files.delete(old)))
}

/** The start page is nothing without the parts that it names, so it is kept after them. */
async function keepStart() {
  const start = await fetch(START, { cache: 'no-cache' })
  const page = await start.clone().text()
  // A proxy may answer in its place, or the server have another version by now.
  if (!start.ok || start.redirected || !isOwn(page)) throw new Error('The server has no start page of this version')
  const findNamed = async () => (await findMissing()).filter((part) => part.startsWith('assets/') && page.includes(part))
  await fetchAll(await findNamed(), 'default')
  const missing = await findNamed()
  if (missing.length > 0) throw new Error(`The start page lacks ${missing}`)
  await (await caches.open(FILES)).put(START, start)
}

const namedIn = (page) => page.match(/assets\/[\w.-]+/g) ?? []

const isOwn = (page) => {
  const named = namedIn(page)
  return named.length > 0 && named.every((part) => self.parts.includes(part))
}

async function findMissing() {
  const kept = new Set((await (await caches.open(FILES)).keys()).map(({ url }) => url))
  return self.parts.filter((part) => !kept.has(START + part))
}

/** Two at once: whoever works here goes first. */
async function fetchAll(parts, cache) {
  const fetchSome = async () => {
    for (let part = parts.pop(); part && !isFull; part = parts.pop())
      await fetchPart(new Request(START + part), { priority: 'low', cache }).catch(() => {}) // whoever asked looks for what is missing
  }
  await Promise.all([fetchSome(), fetchSome()])
}

/** What is kept never grows old: it has the digest of its content in its name, or came with this version. */
async function openPart(request) {
  // Servers name the header "Origin" as one that matters, which differs between a script and who fetched it in advance.
  return (await caches.match(request, { ignoreVary: true })) ?? fetchPart(request)
}

/**
 * Chromium writes compiled code beside each kept script that a page is given, and deletes the script where the disk is full: the program
 * would start only once more without a network. Beside a copy it writes nothing.
 */
async function forPage(part) {
  const isChromium = 'userAgentData' in navigator
  return isChromium && part.url.endsWith('.js') ? new Response(await part.blob(), part) : part
}

/** No part is a page: a server may answer with its start page for what it doesn't have, and a proxy with a login. */
const isPart = ({ ok, type, redirected, headers }) =>
  ok && type === 'basic' && !redirected && !headers.get('Content-Type')?.startsWith('text/html')

async function fetchPart(request, options) {
  const response = await fetch(request, options)
  if (isPart(response)) {
    const files = await caches.open(FILES)
    await files.put(request, response.clone()).catch(() => {
      isFull = true // the page works without
    })
  }
  return response
}

/** So long a person waits for a version that is newer than the one that is kept. */
const FRESH_WITHIN = 150

/** The program from the server where that answers at once. Nothing else that comes in its place hides the one that is kept. */
async function openStart(event) {
  const fetchPage = () => fetch(event.request)
  const kept = await caches.match(START)
  if (!kept) {
    // The second visit may come before all was fetched, and the third without a network: what has been seen by then opens.
    const page = await fetchPage()
    event.waitUntil(keepStart().catch((error) => console.warn('The page is not kept yet', error)))
    return page
  }
  const fetchProgram = async () => {
    const page = await fetchPage()
    const text = await page.clone().text()
    if (!text.includes('data-program=')) return kept
    // A new version may just be being copied there, and nothing would open before its last part has come.
    const parts = await Promise.all(namedIn(text).map((part) => openPart(new Request(START + part))))
    return parts.every(isPart) ? page : kept
  }
  const late = new Promise((resolve) => setTimeout(resolve, FRESH_WITHIN, kept))
  return Promise.race([fetchProgram(), late]).catch(() => kept)
}
