/**
 * Imitates the phone app or mini-program around the page, for trying and testing: `?fake-host=ios`, `android` or
 * `mini-program` in the address switches it on for the tab, `?fake-host=` off. It imitates the host itself, not the
 * client's native bridge, and runs before the client. It is never part of a build. Tests control it:
 *
 *   await page.evaluate(() => fakeHost.calls)                    // [{ to: 'Clipboard', what: 'write', options: … }]
 *   await page.evaluate(() => fakeHost.raise('backButton'))      // or appUrlOpen { url }, appStateChange { isActive },
 *                                                                // keyboardWillShow { keyboardHeight } and others
 *   await page.evaluate(() => (fakeHost.answers.FilePicker.pickImages = () => Promise.reject('permission denied')))
 *
 * A fake phone also installs the web bundles that the local service publishes (`service/routes/product-site.ts`): each is
 * this same page with another version number, and some don't start.
 */

type Answers = Record<string, (options: any) => unknown> // oxlint-disable-line typescript/no-explicit-any -- each its own

export interface FakeHost {
  kind: 'ios' | 'android' | 'mini-program'
  /** Calls from the page to its host, except those about listeners; oldest first */
  calls: { to: string; what: string; options?: unknown }[]
  raise(event: string, data?: unknown): void
  answers: Record<string, Answers>
}

declare global {
  interface Window {
    fakeHost: FakeHost
  }
  var fakeHost: FakeHost
}

/** Survives reloads of the tab, as a phone's storage survives restarts of the app. */
function stored(name: string) {
  const key = `fake-host.${name}`
  return {
    get: () => sessionStorage.getItem(key),
    set: (text: string) => sessionStorage.setItem(key, text),
    remove: () => sessionStorage.removeItem(key),
  }
}

const clipboard = stored('clipboard')
const notifications = stored('notifications')
const launchUrl = stored('launch-url')
const done = () => undefined

/** The local service answers in place of the product's website. */
const fetchPublished = (url: string, options?: RequestInit) =>
  fetch(url.replace(/^https?:\/\/[^/]+(?=\/(app-web|downloads)\/)/, '/api/sample/site'), options)

interface Bundle {
  id: string
  version: string
  status: 'success' | 'error'
  starts: boolean
}
interface Bundles {
  held: Bundle[]
  /** An id; undefined for the bundle that came with the app */
  running?: string
  /** The last bundle that reported a successful start */
  proven?: string
  isTried?: boolean
}
const bundles = stored('bundles')
const readBundles = (): Bundles => JSON.parse(bundles.get() ?? '{"held":[]}')
const changeBundles = (change: Partial<Bundles>) =>
  bundles.set(JSON.stringify({ ...readBundles(), ...change }))

async function downloadBundle({ url, version, checksum }: Record<'url' | 'version' | 'checksum', string>) {
  const archive = await (await fetchPublished(url)).arrayBuffer()
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', archive))
  const sum = Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
  if (sum !== checksum) throw new Error('checksum-mismatch')
  const { starts } = JSON.parse(new TextDecoder().decode(archive))
  const bundle: Bundle = { id: `bundle-${version}`, version, status: 'success', starts }
  changeBundles({ held: [...readBundles().held, bundle] })
  return bundle
}

/** Starts the chosen bundle. If it was started before and never reported success, the last working one replaces it. */
function startBundle() {
  const { held, running, proven, isTried } = readBundles()
  if (running !== proven && isTried) {
    const spoilt = held.map((bundle) => (bundle.id === running ? { ...bundle, status: 'error' } : bundle))
    changeBundles({ held: spoilt as Bundle[], running: proven })
  } else changeBundles({ isTried: true })
  const bundle = held.find(({ id }) => id === readBundles().running)
  if (!bundle) return
  const name = document.querySelector('meta[name="web-bundle"]') ?? document.createElement('meta')
  document.head.append(Object.assign(name, { name: 'web-bundle', content: bundle.version }))
  // Without its root element, the client can't start.
  if (!bundle.starts) document.querySelector('#app')?.remove()
}

const phoneAnswers: Record<string, Answers> = {
  App: {
    getInfo: () => ({ name: 'Strivon', id: 'app.strivon', version: '1.8.0', build: '42' }),
    getLaunchUrl: () => ({ url: launchUrl.get() ?? undefined }),
    exitApp: done,
  },
  Browser: { open: done, close: done },
  Clipboard: {
    write: ({ string }) => clipboard.set(string),
    read: () => ({ type: 'text/plain', value: clipboard.get() ?? '' }),
  },
  StatusBar: { setOverlaysWebView: done, setStyle: done },
  Keyboard: {},
  FilePicker: {
    pickImages: () => Promise.reject(new Error('pickImages canceled.')),
    pickFiles: () => Promise.reject(new Error('pickFiles canceled.')),
  },
  SecureStorage: {
    get: ({ key }) => ({ value: stored(`secure.${key}`).get() }),
    set: ({ key, value }) => stored(`secure.${key}`).set(value),
    remove: ({ key }) => stored(`secure.${key}`).remove(),
  },
  LocalNotifications: {
    checkPermissions: () => ({ display: notifications.get() ?? 'prompt' }),
    requestPermissions() {
      notifications.set('granted')
      return { display: 'granted' }
    },
    schedule: done,
    createChannel: done,
  },
  AppleHealth: {
    isAvailable: () => ({ available: host.kind === 'ios' }),
    requestAuthorization: done,
    queryWorkouts: () => ({ workouts: [] }),
    queryWorkoutDetail: () => ({ workout: null }),
    queryDailyHealth: () => ({}),
  },
  Filesystem: { writeFile: ({ path }) => ({ uri: `file:///cache/${path}` }), appendFile: done, rmdir: done },
  Share: { share: () => ({}) },
  PhotoAlbum: { getAlbumsPath: () => ({ path: '/albums' }), createAlbum: done, savePhoto: () => ({}) },
  LiveUpdate: {
    notifyReady: () => changeBundles({ proven: readBundles().running }),
    list: () => ({ bundles: readBundles().held }),
    download: downloadBundle,
    set({ id }) {
      changeBundles({ running: id, isTried: false })
      setTimeout(() => location.reload(), 50)
    },
    delete: ({ id }) => changeBundles({ held: readBundles().held.filter((bundle) => bundle.id !== id) }),
  },
  CapacitorHttp: {
    async get({ url, headers }) {
      const answer = await fetchPublished(url, { headers })
      const text = await answer.text()
      return { status: answer.status, url: answer.url, headers: {}, data: text }
    },
  },
}

const listeners = new Map<string, { event: string; heard: (data: unknown) => void }>()

const host: FakeHost = {
  kind: 'ios',
  calls: [],
  answers: {},
  raise(event, data = {}) {
    for (const listener of listeners.values()) if (listener.event === event) listener.heard(data)
  },
}

async function ask(to: string, what: string, options?: unknown) {
  host.calls.push({ to, what, options })
  return host.answers[to]?.[what]?.(options)
}

/** Adds what the native app adds to the page before the first script runs. */
function imitatePhone(kind: 'ios' | 'android') {
  host.answers = phoneAnswers
  const bridge = kind === 'android' ? { androidBridge: {} } : { webkit: { messageHandlers: { bridge: {} } } }
  const listening = [
    { name: 'addListener', rtype: 'callback' },
    { name: 'removeListener', rtype: 'promise' },
  ]
  Object.assign(window, bridge, {
    Capacitor: {
      PluginHeaders: Object.entries(phoneAnswers).map(([name, answers]) => ({
        name,
        methods: [
          ...Object.keys(answers).map((method) => ({ name: method, rtype: 'promise' })),
          ...listening,
        ],
      })),
      convertFileSrc: (path: string) => path,
      nativePromise(plugin: string, method: string, options?: { callbackId?: string }) {
        if (method === 'removeListener') return Promise.resolve(listeners.delete(String(options?.callbackId)))
        return ask(plugin, method, options)
      },
      nativeCallback(
        _: string,
        __: string,
        { eventName }: { eventName: string },
        heard: (data: unknown) => void,
      ) {
        const id = `${eventName}-${Math.random()}`
        listeners.set(id, { event: eventName, heard })
        return id
      },
    },
    KlvrNativeRefresh: {
      setEnabled: (enabled: boolean) => void ask('NativeRefresh', 'setEnabled', enabled),
      setRefreshing: (refreshing: boolean) => void ask('NativeRefresh', 'setRefreshing', refreshing),
    },
  })
}

function imitateMiniProgram() {
  /** If `navigateTo` returns false, the call fails, as in a host that doesn't have that page. */
  host.answers = { miniProgram: { navigateTo: () => true, postMessage: done } }
  Object.assign(window, {
    ['__wxjs_environment']: 'miniprogram',
    wx: {
      miniProgram: {
        async navigateTo({ url, success, fail }: { url: string; success?: () => void; fail?: () => void }) {
          if ((await ask('miniProgram', 'navigateTo', { url })) === false) fail?.()
          else success?.()
        },
        postMessage: (message: unknown) => void ask('miniProgram', 'postMessage', message),
      },
    },
  })
}

const choice = stored('kind')
const requestedKind = new URLSearchParams(location.search).get('fake-host')
if (requestedKind !== null) choice.set(requestedKind)
const kind = choice.get()
if (kind === 'ios' || kind === 'android' || kind === 'mini-program') {
  host.kind = kind
  window.fakeHost = host
  if (kind === 'mini-program') imitateMiniProgram()
  else {
    imitatePhone(kind)
    startBundle()
  }
}
