/**
 * Renders what the client shows before it has any data, in a simulated browser whose requests are never answered, and
 * writes all frames by name into the given file. This needs a process of its own, because the browser's globals become
 * those of the process.
 */

import { writeFileSync } from 'node:fs'
import { Window } from 'happy-dom'
import { createSSRApp, type Component } from 'vue'
import { renderToString, type SSRContext } from 'vue/server-renderer'
import type { UserInfo } from '../../src/lib/api/account.ts'

const PHONE = { name: 'phone', width: 390, height: 844 }
const WIDE = { name: 'wide', width: 1280, height: 800 }
/**
 * Each frame is rendered for both visits. What differs between them depends on the day, the time or the runner, and is
 * left blank.
 */
const VISITS = [
  { at: Date.UTC(2024, 0, 1, 1), nickname: '甲' },
  { at: Date.UTC(2025, 5, 19, 11), nickname: '乙' },
]

/**
 * Takes listeners through `EventTarget` but never dispatches an event, so a request neither
 * succeeds nor fails.
 */
class SilentRequest extends EventTarget {
  open() {}
  setRequestHeader() {}
  send() {}
  abort() {}
}

/**
 * The loop in `draw` assigns this variable directly, which changes the clock and the nickname
 * together.
 */
let visit = VISITS[0]!
const DeviceDate = Date
class FrameDate extends DeviceDate {
  /**
   * Without arguments the date is the visit's time; with arguments it is whatever the device's own
   * class makes of them.
   */
  constructor(...given: []) {
    super(...(given.length ? given : ([visit.at] as unknown as [])))
  }
  static override now = () => visit.at
}

const browser = new Window({ url: 'https://own-host.invalid/' })
const { document } = browser
for (const name of Object.getOwnPropertyNames(browser)) {
  // Globals that Node already has are skipped here. Those that must differ anyway, such as `Date`
  // and `fetch`, are replaced by the assignment below.
  if (name in globalThis) continue
  Object.defineProperty(globalThis, name, {
    value: browser[name as never],
    configurable: true,
    writable: true,
  })
}
Object.assign(globalThis, {
  window: globalThis,
  document,
  Date: FrameDate,
  XMLHttpRequest: SilentRequest,
  fetch: () => new Promise(() => {}),
  matchMedia: browser.matchMedia.bind(browser),
  addEventListener() {},
  removeEventListener() {},
})

async function drawOnce(component: Component) {
  const context: SSRContext = {}
  const { useUserStore } = await import('../../src/lib/account/user.ts')
  useUserStore().userInfo = { id: 1, nickname: visit.nickname } as UserInfo
  const drawn = document.createElement('div')
  drawn.innerHTML = await renderToString(createSSRApp(component), context)
  // The server renderer returns teleported content apart from the main HTML. Targets are looked up
  // inside the drawing only, so content for a place outside it, such as `body`, is left out.
  for (const [place, html] of Object.entries(context.teleports ?? {})) {
    drawn.querySelector(place)?.insertAdjacentHTML('beforeend', html)
  }
  return drawn
}

/**
 * Child elements count as empty strings, so the position of a text matters too: `a<b>x</b>c` gives
 * `a,,c`.
 */
const ownText = ({ childNodes }: HTMLElement) =>
  [...childNodes].map((node) => (node.nodeType === 3 ? node.textContent : '')).join()
const look = (element: HTMLElement) =>
  ['class', 'style', 'aria-current'].map((name) => element.getAttribute(name)).join()
const childrenOf = (element: HTMLElement) => [...element.children] as HTMLElement[]

/**
 * Walks both drawings in step and hides the topmost element that differs, which keeps its space in
 * the layout. Only the first drawing is changed. Children are compared only after their numbers
 * were found equal, so each has a counterpart.
 */
function blankDifferences(drawn: HTMLElement, later: HTMLElement) {
  const isSame =
    childrenOf(drawn).length === childrenOf(later).length &&
    ownText(drawn) === ownText(later) &&
    look(drawn) === look(later)
  if (!isSame) drawn.style.visibility = 'hidden'
  else childrenOf(drawn).forEach((child, index) => blankDifferences(child, childrenOf(later)[index]!))
}

/**
 * The app's modules are imported dynamically, because static imports would be evaluated before the
 * globals above are set.
 */
const { innerPages } = await import('../../src/lib/navigation.ts')
async function draw(component: Component, screen: typeof PHONE, address = ''): Promise<HTMLElement> {
  browser.happyDOM.setViewport(screen)
  const drawings: HTMLElement[] = []
  // The renderings must run one after the other, as they share `visit`, `innerPages` and the
  // address.
  for (visit of VISITS) {
    // Reset the state that the previous rendering left.
    Object.assign(innerPages, { home: null, training: null, groups: null })
    location.hash = address
    drawings.push((await drawOnce(component)) as unknown as HTMLElement)
  }
  blankDifferences(drawings[0]!, drawings[1]!)
  return drawings[0]!
}

const frames: Record<string, string> = {}
const keep = (name: string, { innerHTML }: HTMLElement) => {
  // Vue's markers for hydration, such as `<!--[-->`, have no use in a frame that is only markup.
  frames[name] = innerHTML.replaceAll(/<!--.*?-->/g, '')
}

const { default: LandingPage } = await import('../../src/shell/landing/LandingPage.vue')
for (const locale of ['zh', 'en']) {
  localStorage.setItem('klvr.landingLocale', locale)
  const page = await draw(LandingPage, PHONE)
  keep(`visitor ${locale}`, page)
}

const { runnerId } = await import('../../src/lib/session.ts')
const { START_VIEW, TABS, VIEWS } = await import('../../src/shell/views.ts')
const { default: SignedIn } = await import('../../src/shell/SignedIn.vue')
// The same id as `drawOnce` gives to `userInfo`.
runnerId.value = 1
const views = [...new Set([START_VIEW, ...TABS.map(({ key }) => key)])].map((key) => VIEWS[key])
/** Pages with their own first frame; the others in a tab share one. */
const OWN = new Set(['calendar', 'plan'])
/**
 * A view with the address `a` and the pages `b` and `plan` gives `['a', 'b']` and `['plan']`. Only
 * the first address of a group is drawn, but all of them go into the frame's name, as in `runner
 * phone a b`.
 */
const places = views.flatMap(({ address, pages = [] }) => [
  [address, ...pages.filter((page) => !OWN.has(page))],
  ...pages.filter((page) => OWN.has(page)).map((page) => [page]),
])
for (const screen of [PHONE, WIDE]) {
  for (const addresses of places) {
    const page = await draw(SignedIn, screen, `#/${addresses[0]}`)
    // A phone frame keeps the bottom bar and a wide one the side bar.
    page.querySelector(screen === PHONE ? '[data-side-bar]' : '[data-bottom-bar]')?.remove()
    keep(['runner', screen.name, ...addresses].join(' '), page)
  }
}
writeFileSync(process.argv[2]!, JSON.stringify(frames))
// Ends the process even if the app or the simulated browser has left timers running. The frames
// are complete by then, as they are written synchronously.
process.exit()
