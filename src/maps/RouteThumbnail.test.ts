import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { setDisplayPreference } from '@/lib/account/preferences'
import { writeStored } from '@/lib/storage'
import RouteThumbnail from './RouteThumbnail.vue'

// Imports run before the other code of a module. `vi.hoisted` runs earlier still, so the address
// is set even for modules that read it while loading.
vi.hoisted(() => vi.stubEnv('VITE_SATELLITE_TILE_URLS', 'https://tiles.test'))

const ROUTE = '_p~iF~ps|U_ulLnnqC'
/**
 * The beginning of `ROUTE`, with too little in it for a line.
 */
const ONE_PLACE = '_p~iF~ps|U'

/** Reports all observed elements as being near the screen. */
let scrollThere: () => void
class Sight {
  /**
   * Static, so that the elements are known whichever observer was asked to watch them.
   * `scrollThere` itself belongs to the observer created last.
   */
  static readonly waiting = new Set<Element>()
  constructor(tell: IntersectionObserverCallback) {
    scrollThere = () => {
      const seen = [...Sight.waiting].map((target) => ({
        target,
        isIntersecting: true,
        boundingClientRect: { width: 36, height: 36 },
      }))
      // The casts are needed because the entries have only some fields of real ones.
      tell(seen as never, this as never)
    }
  }
  observe = (element: Element) => void Sight.waiting.add(element)
  unobserve = (element: Element) => void Sight.waiting.delete(element)
}

/** The pictures that the page has requested. Each loads or fails when the test says so. */
const pictures: Picture[] = []
/**
 * Setting `src` here loads nothing; it only records the address for the test.
 */
class Picture extends EventTarget {
  src = ''
  naturalWidth = 0
  constructor() {
    super()
    // Pictures are listed in the order of their creation, which a test below compares with the
    // order of the drawn tiles.
    pictures.push(this)
  }
  /**
   * A width of 0 means failure. The width is set before the event, so that a listener can already
   * read it.
   */
  end(width: number) {
    this.naturalWidth = width
    this.dispatchEvent(new Event(width ? 'load' : 'error'))
  }
}

beforeEach(() => {
  vi.stubGlobal('IntersectionObserver', Sight)
  vi.stubGlobal('Image', Picture)
  // Empties the array in place, as `Picture` keeps adding to this same one.
  pictures.length = 0
  // Takes back the satellite choice that another test may have made.
  setDisplayPreference('mapSatellite', null)
})

// Each row holds the props, the accessible name and the visible text. Without a line, the text
// names the kind of activity, which may come from its title; if no kind is known, it is the
// fallback label.
test.each([
  [{ polyline: ROUTE, activityType: 'RUN' }, 'GPS 轨迹', ''],
  [{ polyline: ONE_PLACE, activityType: 'RUN' }, '无轨迹', '跑步'],
  [{ fallbackLabel: '团队课', activityName: '周三泳池' }, '团队课', '游泳'],
  [{ polyline: ONE_PLACE, fallbackLabel: '团队课' }, '团队课', '团队课'],
])('a thumbnail of %j is labelled %s', (props, name, text) => {
  const thumbnail = mount(RouteThumbnail, { props })
  expect(thumbnail.attributes()).toMatchObject({ role: 'img', 'aria-label': name })
  expect(thumbnail.text()).toBe(text)
  // The line is 72 units high and 19 wide, and centred on 50 both ways in the box of 100.
  expect(thumbnail.findAll('polyline').map((line) => line.attributes('points'))).toEqual(
    name === 'GPS 轨迹' ? ['59.5,86.0 40.5,14.0'] : [],
  )
})

test('a reviewer who mustn’t see where somebody ran sees no route', () => {
  writeStored('klvr.review.context', JSON.stringify({ label: '申诉', recordsCutoff: '', hideMap: true }))
  // Both the stored context and the address have to be in place before the thumbnail is mounted.
  history.replaceState(null, '', '?review')
  const thumbnail = mount(RouteThumbnail, { props: { polyline: ROUTE } })
  expect(thumbnail.findAll('polyline')).toHaveLength(0)
  expect(thumbnail.attributes('aria-label')).toBe('不显示路线')
  // The address outlasts the test, so it is reset for those that follow.
  history.replaceState(null, '', '?')
})

test('satellite tiles load when the thumbnail comes near the screen, and appear all at once', async () => {
  setDisplayPreference('mapSatellite', true)
  const thumbnail = mount(RouteThumbnail, { props: { polyline: ROUTE } })
  await flushPromises()
  // Nothing may be requested while the thumbnail is still far from the screen.
  expect(pictures).toHaveLength(0)

  scrollThere()
  await flushPromises()
  expect(pictures.length).toBeGreaterThan(1)
  // All tiles but the first are loaded. One missing tile has to hold back the others, while the
  // route is already visible.
  for (const picture of pictures.slice(1)) picture.end(256)
  await flushPromises()
  expect(thumbnail.findAll('image')).toHaveLength(0)
  expect(thumbnail.findAll('polyline')).toHaveLength(1)

  pictures[0]!.end(256)
  await flushPromises()
  expect(thumbnail.findAll('image').map((image) => image.attributes('href'))).toEqual(
    pictures.map(({ src }) => src),
  )
  // Without tiles, the drawing returns to its own box of 100 by 100.
  await thumbnail.setProps({ satellite: false })
  expect(thumbnail.findAll('image')).toHaveLength(0)
  expect(thumbnail.get('svg').attributes('viewBox')).toBe('0 0 100 100')
})

test('the drawing animation isn’t repeated when a row returns to the screen', async () => {
  // A longer route than `ROUTE`, so that no earlier test has already drawn it.
  const polyline = `${ROUTE}_ulLnnqC`
  const first = mount(RouteThumbnail, { props: { polyline, drawDelayMs: 900 } })
  scrollThere()
  await flushPromises()
  expect(first.get('polyline').classes()).toContain('draws')
  expect(first.get('polyline').attributes('style')).toContain('--delay: 540ms')
  // Unmounting and mounting the same route again imitates a row that leaves the screen and
  // returns.
  first.unmount()
  const second = mount(RouteThumbnail, { props: { polyline } })
  scrollThere()
  await flushPromises()
  expect(second.get('polyline').classes()).not.toContain('draws')
})
