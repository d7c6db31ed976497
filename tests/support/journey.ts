import { AxeBuilder } from '@axe-core/playwright'
import {
  expect,
  request,
  test as base,
  type Browser,
  type BrowserContext,
  type Locator,
  type Page,
} from '@playwright/test'
import { sampleId, type SampleName } from '../../service/people.ts'
import type { ScheduleData } from '../../src/lib/api/records.ts'
import { shiftDateKey, todayKey } from '../../src/lib/time.ts'
import { moveDate, NOW, USUAL_NOW } from './clock.ts'

const MachineDate = Date

/** Acts as if somebody was scrolling: then the app shows no prompts, even if a journey moves the clock. */
const keepBusy = () =>
  addEventListener('DOMContentLoaded', () => setInterval(() => dispatchEvent(new Event('wheel')), 1000))

/**
 * Playwright taps faster than any thumb, and the app ignores a hasty second tap on something new. Each click is
 * followed by a press far away, so that the next tap doesn't count as hasty.
 */
const tapCalmly = () =>
  addEventListener(
    'click',
    () => dispatchEvent(new PointerEvent('pointerdown', { clientX: -99, clientY: -99 })),
    { capture: true },
  )

async function prepare(context: BrowserContext, meetsPrompts: boolean, tapsHastily = false) {
  await context.addInitScript(moveDate, Date.now() - MachineDate.now())
  if (!meetsPrompts) await context.addInitScript(keepBusy)
  if (!tapsHastily) await context.addInitScript(tapCalmly)
}

/**
 * Until the returned function is called, `click`, `check` and `uncheck` tap with a finger on pages as narrow as a phone.
 * Some faults only appear with real touches. Other mouse buttons and multiple clicks stay as they are.
 */
function tapOnPhones(page: Page) {
  const locators: Locator = Object.getPrototypeOf(page.locator('html'))
  const { click, check, uncheck } = locators
  const isOnPhone = (target: Locator) => target.page().viewportSize()!.width < 768
  const toggle = (toggleByMouse: Locator['check'], checked: boolean): Locator['check'] =>
    async function (this: Locator, options) {
      if (!isOnPhone(this)) return toggleByMouse.call(this, options)
      if ((await this.isChecked(options)) !== checked) await this.tap(options)
      await expect(this).toBeChecked({ checked })
    }
  Object.assign(locators, {
    click(this: Locator, options: Parameters<Locator['click']>[0] = {}) {
      const needsMouse = options.button || options.clickCount || !isOnPhone(this)
      return needsMouse ? click.call(this, options) : this.tap(options)
    },
    check: toggle(check, true),
    uncheck: toggle(uncheck, false),
  })
  return () => Object.assign(locators, { click, check, uncheck })
}

/** Whether the browser would ask before it closes the page */
export const asksToStay = (page: Page) =>
  page.evaluate(() => !dispatchEvent(new Event('beforeunload', { cancelable: true })))

/**
 * Until the returned function is called, `goto` and `reload` only leave a page once nothing would be lost, as a runner
 * would do it. Then they wait until the app has replaced its first frame, which has buttons with the same names, but
 * ignores keys; `{ waitUntil: 'commit' }` doesn't wait for that.
 */
function loadCalmly(page: Page) {
  const pages: Page = Object.getPrototypeOf(page)
  const { goto, reload } = pages
  const isSaved = (left: Page) => expect.poll(() => asksToStay(left)).toBe(false)
  const hasBegun = async (loaded: Page, { waitUntil }: Parameters<Page['reload']>[0] = {}) =>
    waitUntil === 'commit' || loaded.locator('#first-frame:not(:empty)').waitFor({ state: 'detached' })
  Object.assign(pages, {
    async goto(this: Page, address: string, options: Parameters<Page['goto']>[1]) {
      // With a #, the page usually stays, and only its view changes.
      if (!address.includes('#')) await isSaved(this)
      const answer = await goto.call(this, address, options)
      await hasBegun(this, options)
      return answer
    },
    async reload(this: Page, options: Parameters<Page['reload']>[0]) {
      await isSaved(this)
      const answer = await reload.call(this, options)
      await hasBegun(this, options)
      return answer
    },
  })
  return () => Object.assign(pages, { goto, reload })
}

/** A journey through a sample world of its own. */
export const test = base.extend<{ meetsPrompts: boolean; tapsHastily: boolean; isUsualDay: boolean }>({
  /** Only for journeys about the app's own prompts */
  meetsPrompts: [false, { option: true }],
  tapsHastily: [false, { option: true }],
  /** Only for journeys about records that the sample world doesn't contain on every day. They ignore `NOW`. */
  isUsualDay: [false, { option: true }],
  context: async ({ context, baseURL, meetsPrompts, tapsHastily, isUsualDay }, use, { testId }) => {
    const now = isUsualDay ? Date.parse(USUAL_NOW) : NOW
    // Permissions, and being offline, would outlast the journey that set them.
    await context.clearPermissions()
    await context.setOffline(false)
    const world = `${testId}-${Date.now()}`
    await context.addCookies([{ name: 'sample-world', value: world, url: baseURL }])
    // Requests without cookies find their world by the header.
    await context.setExtraHTTPHeaders({ 'X-Sample-World': world })
    // The service may just be closing this connection, because it was idle between two journeys.
    const maxRetries = 3
    await context.request.post('/api/sample/clock', { data: { to: new MachineDate(now) }, maxRetries })
    moveDate(now - Date.now())
    await prepare(context, meetsPrompts, tapsHastily)
    await use(context)
    globalThis.Date = MachineDate
    await context.request.post('/api/sample/forget', { maxRetries })
  },
  page: async ({ page }, use) => {
    const clickAgain = tapOnPhones(page)
    const loadAtOnce = loadCalmly(page)
    await use(page)
    clickAgain()
    loadAtOnce()
  },
})

/** Opens the app as one of the sample people. */
export async function openAppAs(page: Page, person: SampleName, address = '/') {
  await page.request.post('/api/sample/sign-in', { data: { person } })
  // Otherwise a fresh browser would first build the landing page.
  await page.addInitScript(() => {
    if (self === top && !localStorage.length) localStorage.setItem('strivon:opens-for', 'runner')
  })
  await page.goto(address)
}

/** A page with the same sample world in a separate browser context, in which nobody is signed in. */
export async function pageElsewhere(
  browser: Browser,
  page: Page,
  { meetsPrompts = false } = {},
): Promise<Page> {
  const cookies = await page.context().cookies()
  const elsewhere = await browser.newContext({ reducedMotion: 'reduce' })
  await elsewhere.addCookies(cookies.filter(({ name }) => name === 'sample-world'))
  await prepare(elsewhere, meetsPrompts)
  return elsewhere.newPage()
}

/** Calls the service as one of the sample people on another device, the way the native app does. */
export async function callAs(page: Page, person: SampleName, method: string, path: string, data?: unknown) {
  const headers = { 'X-KLVR-Session-Mode': 'bearer' }
  const elsewhere = await request.newContext({
    baseURL: new URL(page.url()).origin,
    extraHTTPHeaders: { ...headers, 'X-Sample-World': await worldOf(page) },
  })
  const granted = await (await elsewhere.post('/api/sample/sign-in', { data: { person } })).json()
  const Authorization = `Bearer ${granted.data.token}`
  const answer = await elsewhere.fetch(`/api${path}`, { method, data, headers: { Authorization } })
  return answer.json()
}
const worldOf = async (page: Page) =>
  (await page.context().cookies()).find(({ name }) => name === 'sample-world')!.value

/**
 * Holds back requests to this address until `goOn` is called; with `'answer'`, the service does its work at once, and
 * only its answers wait. `begun` is fulfilled by the first one.
 */
export async function holdBack(page: Page, address: string, what: 'request' | 'answer' = 'request') {
  let begin = () => {}
  let goOn = () => {}
  const begun = new Promise<void>((resolve) => (begin = resolve))
  const released = new Promise<void>((resolve) => (goOn = resolve))
  await page.route(address, async (route) => {
    const response = what === 'answer' && (await route.fetch())
    begin()
    await released
    await (response ? route.fulfill({ response }) : route.continue())
  })
  return { begun, goOn }
}

/**
 * What `look` returns after a moment of the page's time. Poll it. Longer moments would cancel requests that are still
 * running. Needs `page.clock`.
 */
export const aMomentLater = async <T>(page: Page, look: () => T) => {
  await page.clock.runFor(5000)
  return look()
}

/**
 * The first check for notifications only finds out what was there before. Once the second one is answered, the first
 * has ended.
 */
export async function passFirstChecks(page: Page) {
  let checks = 0
  page.on('response', (answer) => (checks += Number(answer.url().endsWith('/discussion/unread-summary'))))
  await expect.poll(() => aMomentLater(page, () => checks)).toBeGreaterThan(1)
}

/**
 * Types a word that the input method is still composing. On Android, that is how every Latin word ends before a space
 * follows, and Enter after it is meant for the page.
 */
export async function compose(page: Page, text: string) {
  const keyboard = await page.context().newCDPSession(page)
  const { length } = text
  await keyboard.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length })
}

/** In China's time zone */
export const dayAgo = (days: number) => shiftDateKey(todayKey(), -days)

/** What the service has stored for these days, the earliest activities first */
export async function trainingOf(
  page: Page,
  person: SampleName,
  dateFrom: string,
  dateTo: string,
): Promise<ScheduleData> {
  const query = new URLSearchParams({ dateFrom, dateTo, userId: String(sampleId[person]) })
  const answer = await page.request.get(`/api/schedule/query?${query}`)
  return (await answer.json()).data
}

/** The latest activity of `runner` with a route, because strength training and treadmill runs show less */
export async function runWithRoute(page: Page) {
  const { trainResults } = await trainingOf(page, 'runner', dayAgo(14), dayAgo(0))
  return trainResults.filter(({ summary }) => summary?.routePolyline).at(-1)!.trainResult
}

/** The accessibility faults of the page in its current state, each with the first element concerned */
export async function accessibilityFaultsOn(page: Page) {
  // Otherwise animations far from the screen would never finish.
  const drawn = await page.addStyleTag({ content: '* { content-visibility: visible !important }' })
  // Text that is still fading in has too little contrast.
  await page.evaluate(() => {
    const moving = document
      .getAnimations()
      .filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
    return Promise.allSettled(moving.map(({ finished }) => finished))
  })
  const { violations } = await new AxeBuilder({ page })
    // Axe opens a second page to combine the results of frames; without frames it isn't needed.
    .setLegacyMode(page.frames().length === 1)
    // Otherwise axe would also describe all elements without faults, which takes long.
    .options({ resultTypes: ['violations'] })
    // Toasts may appear or disappear during the check.
    .exclude('[data-sonner-toast]')
    .analyze()
  await drawn.evaluate((style) => (style as Element).remove())
  return violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)
}

export { expect }
