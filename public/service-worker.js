/*
 * Caches the client for use without a network. Answers of the service are never cached. The build writes the list of
 * files into this script, so that browsers install a new worker with every release.
 */

/** @type {{ url: string, revision: string | null }[]} `revision` is null if the file's name contains a hash. */
const FILES = []

const DAY = 24 * 60 * 60 * 1000
const PRECACHE = 'klvr-precache-v1'
const FONTS = { name: 'klvr-fonts', entries: 160, age: 365 * DAY }
const IMAGES = { name: 'klvr-static-images', entries: 80, age: 30 * DAY }
const SHELL = 'klvr-app-shell'
const NETWORK_PATIENCE = 5000
const KEPT_AT = 'x-kept-at'

/** The address under which a file is cached; each revision has its own. */
const keptAddress = ({ url, revision }) =>
  new URL(revision ? `${url}?revision=${revision}` : url, self.registration.scope).href

const keptFiles = new Map(
  FILES.map((file) => [new URL(file.url, self.registration.scope).href, keptAddress(file)]),
)

/**
 * Pages are cached by their address, except for answers of the service, such as a private file that is opened in a tab
 * of its own, and the page to which a vendor sends the runner back with an authorization code.
 */
const isKeptPage = (address) => !new URL(address).pathname.startsWith('/api/') && !/[?&#]code=/.test(address)

self.addEventListener('install', (event) => {
  event.waitUntil(keepFiles().then(renewPages))
  self.skipWaiting()
})

async function keepFiles() {
  const cache = await caches.open(PRECACHE)
  const present = new Set((await cache.keys()).map(({ url }) => url))
  const missing = [...keptFiles].filter(([, address]) => !present.has(address))
  // Only three at a time, because the page's own requests come first.
  const fetchNext = async () => {
    for (let next = missing.pop(); next; next = missing.pop()) {
      const [url, address] = next
      const answer = await fetch(url, { cache: address === url ? 'default' : 'reload' })
      if (!answer.ok || isPage(answer)) throw new Error(`${url} is missing: ${answer.status}`)
      await cache.put(address, answer)
    }
  }
  await Promise.all([fetchNext(), fetchNext(), fetchNext()])
}

/**
 * Caches the open pages, which were loaded before this worker was installed, and reads cached ones again, because they
 * refer to files of the previous release that will soon be deleted.
 */
async function renewPages() {
  const cache = await caches.open(SHELL)
  const open = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
  const pages = [...open, ...(await cache.keys())].map(({ url }) => url).filter(isKeptPage)
  for (const address of new Set(pages.map((url) => url.replace(/#.*/, '')))) {
    const answer = await fetch(address).catch(() => null)
    if (answer?.ok && !answer.redirected) await cache.put(address, answer)
  }
}

self.addEventListener('activate', (event) => {
  event.waitUntil(Promise.all([forgetOldFiles(), self.clients.claim()]))
})

async function forgetOldFiles() {
  const cache = await caches.open(PRECACHE)
  const current = new Set(keptFiles.values())
  for (const request of await cache.keys()) if (!current.has(request.url)) await cache.delete(request)
}

self.addEventListener('fetch', (event) => {
  const answer = answerFor(event.request)
  if (answer) event.respondWith(answer)
})

/** Null for requests that always go to the network */
function answerFor(request) {
  const { origin, pathname, href } = new URL(request.url)
  if (request.method !== 'GET' || pathname.startsWith('/api/')) return null
  if (keptFiles.has(href)) return fromFiles(request, keptFiles.get(href))
  if (origin === self.location.origin && /\/fonts\/v\d+\//.test(pathname)) return cacheFirst(request, FONTS)
  if (request.mode === 'navigate') return isKeptPage(href) ? networkFirst(request) : null
  return request.destination === 'image' ? cacheFirst(request, IMAGES) : null
}

async function fromFiles(request, address) {
  const kept = await caches.match(address, { cacheName: PRECACHE })
  return kept ?? fetch(request)
}

async function cacheFirst(request, { name, entries, age }) {
  const cache = await caches.open(name)
  const kept = await cache.match(request)
  if (kept && Date.now() - Number(kept.headers.get(KEPT_AT)) < age) return kept
  const answer = await fetch(request)
  if (answer.status === 200 && !isPage(answer))
    await keep(cache, request, answer.clone(), entries).catch(() => {})
  return answer
}

async function keep(cache, request, answer, entries) {
  const headers = new Headers(answer.headers)
  headers.set(KEPT_AT, String(Date.now()))
  await cache.put(request, new Response(answer.body, { headers }))
  const requests = await cache.keys()
  await Promise.all(requests.slice(0, -entries).map((oldest) => cache.delete(oldest)))
}

/** Downloads are navigations, too, but aren't cached. Some hosts answer with a page if a file is missing. */
const isPage = ({ status, headers }) => status === 200 && headers.get('content-type')?.includes('text/html')

async function networkFirst(request) {
  const cache = await caches.open(SHELL)
  const fresh = fetch(request).then((answer) => {
    if (isPage(answer)) cache.put(request, answer.clone()).catch(() => {})
    return answer
  })
  const late = new Promise((resolve) => setTimeout(resolve, NETWORK_PATIENCE))
  const kept = () => cache.match(request)
  return (await Promise.race([fresh.catch(kept), late.then(kept)])) ?? fresh
}

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  event.waitUntil(openSubject(event.notification.data))
})

/** An open page shows what the notification is about. If there is none, a new one opens at its address. */
async function openSubject(data) {
  const pages = await self.clients.matchAll({ type: 'window' })
  const page = pages.find(({ url }) => new URL(url).pathname === '/')
  if (!page) return self.clients.openWindow(data.address)
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a worker's pages share its origin
  page.postMessage(data)
  return page.focus()
}
