/*
 * Tests the landing page, its footer and its feature carousel as mounted components. The host and
 * the language are simulated through what the code reads from the browser: the user agent, the
 * browser's language, storage and a global bridge. These have to be set before mounting or
 * reading. Expected texts come from the same copy that the page renders, so rewording them doesn't
 * break the tests.
 */
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import SiteFooter from '../SiteFooter.vue'
import LandingFeatureCarousel from './LandingFeatureCarousel.vue'
import LandingPage from './LandingPage.vue'
import { LANDING_COPY, readLandingLocale } from './texts'

const openPage = () => mount(LandingPage, { attachTo: document.body })
const { zh, en } = LANDING_COPY

// Fixes the language to Chinese, because the tests below look for the Chinese texts.
beforeEach(() => localStorage.setItem('klvr.landingLocale', 'zh'))

// The columns are the stored language, the browser's and the expected one. A stored language that
// the page doesn't have, such as `fr`, counts for nothing, and the browser's decides.
it.each([
  [null, 'zh-TW', 'zh'],
  [null, 'en-US', 'en'],
  [null, undefined, 'en'],
  ['fr', 'zh-CN', 'zh'],
  ['en', 'zh-CN', 'en'],
])(
  'with the stored language %s and the browser’s %s, the landing page is in %s',
  (stored, browser, locale) => {
    // Removes the language set before each test; otherwise the rows with nothing stored would find
    // `zh`.
    localStorage.clear()
    if (stored) localStorage.setItem('klvr.landingLocale', stored)
    vi.spyOn(navigator, 'language', 'get').mockReturnValue(browser as string)
    expect(readLandingLocale()).toBe(locale)
  },
)

it('the landing page switches its language, sets `lang` on the document and remembers the choice', async () => {
  const page = openPage()
  await page.get('[title="Switch to English"]').trigger('click')
  expect(page.get('h1').text()).toContain(en.hero.titleTop)
  expect(document.documentElement.lang).toBe('en')
  expect(readLandingLocale()).toBe('en')
  // Leaving the landing page puts the document's `lang` back to Chinese, though the stored choice
  // is English.
  page.unmount()
  expect(document.documentElement.lang).toBe('zh-CN')
})

const { android, ios } = zh.install
// A phone is offered only its own app, a computer both. The mini-program is offered none, even
// though its user agent also names Android.
it.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)', [ios]],
  ['Mozilla/5.0 (Linux; Android 15; Pixel 9)', [android]],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', [android, ios]],
  ['Mozilla/5.0 (Linux; Android 15) miniProgram/wx1', []],
])('on the device “%s”, the landing page offers the apps $1', (device, offered) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(device)
  const links = openPage()
    .findAll('#auth a')
    .map((link) => link.text())
  expect(links.filter((text) => text === android || text === ios)).toEqual(offered)
})

it.each([
  ['browser', 2, true],
  ['mini-program', 0, true],
  ['app', 0, false],
])(
  'in the %s, the footer has %i links to apps, and shows the site’s registration number: %s',
  (host, downloads, isRegistered) => {
    // The two special hosts are recognised by different marks: a session flag for the
    // mini-program, a global bridge for the app. The browser has neither.
    if (host === 'mini-program') sessionStorage.setItem('klvr.inMiniProgram', '1')
    if (host === 'app') vi.stubGlobal('androidBridge', {})
    const footer = mount(SiteFooter, { props: { copy: zh.footer } })
    const texts = footer.findAll('a').map((link) => link.text())
    expect(texts.filter((text) => text === android || text === ios)).toHaveLength(downloads)
    expect(footer.find('[data-icp-filing]').exists()).toBe(isRegistered)
  },
)

it('the features advance by themselves, but not while one is touched or focused, or the page is hidden', async () => {
  // Has to come before mounting, so that the carousel's timers run on the fake clock.
  vi.useFakeTimers()
  const { features, featuresLabel: label } = zh
  const carousel = mount(LandingFeatureCarousel, { props: { features, label, locale: 'zh' } })
  const track = carousel.get('ol')
  const scrollTo = vi.spyOn(track.element, 'scrollTo')
  // Counts only the scrolls within the given time, since the calls recorded earlier are cleared
  // first.
  const movesIn = (ms: number) => {
    scrollTo.mockClear()
    vi.advanceTimersByTime(ms)
    return scrollTo.mock.calls.length
  }

  // Two moves in 9 seconds fit one every 4.5 seconds, the span that brings a single move after the
  // touch ends.
  expect(movesIn(9000)).toBe(2)
  await track.trigger('touchstart')
  expect(movesIn(9000)).toBe(0)
  await track.trigger('touchend')
  expect(movesIn(4500)).toBe(1)
  await carousel.get('[role=tab]').trigger('focusin')
  expect(movesIn(9000)).toBe(0)
  await carousel.get('[role=tab]').trigger('focusout')
  // No `visibilitychange` event is sent, so the carousel has to notice the hidden page by reading
  // `document.hidden` itself.
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  expect(movesIn(9000)).toBe(0)
  vi.useRealTimers()
})
