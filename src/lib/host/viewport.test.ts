/*
 * Drives the viewport, network and header logic with stubbed window values and checks the refs,
 * CSS variables and toasts that follow. Components are mounted because the composables install
 * their listeners in mount hooks; after that, a test calls an update function itself or dispatches
 * an event. The refs belong to the module, so their values carry over from one case to the next.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { toast as sonner } from 'vue-sonner'
import { markToastHostReady } from '../toast'
import {
  removeViewportListeners,
  setNetworkOnline,
  useAppViewport,
  scrollPageBy,
  useHeaderAutoHide,
} from './viewport'

// These components are never unmounted, so the user count doesn't fall to 0. Without this, the
// next mount would find listeners installed and skip its own `visualViewport`.
afterEach(removeViewportListeners)

function useAppViewportHere() {
  let viewport!: ReturnType<typeof useAppViewport>
  mount(defineComponent(() => ((viewport = useAppViewport()), () => h('p'))))
  return viewport
}

test('a toast says that the network is back; none says that it is missing, because a banner does', async () => {
  markToastHostReady()
  const warning = vi.spyOn(sonner, 'warning')
  const success = vi.spyOn(sonner, 'success')
  setNetworkOnline(true)
  setNetworkOnline(false)
  setNetworkOnline(false)
  setNetworkOnline(true)
  await expect.poll(() => success).toHaveBeenCalledTimes(1)
  expect(success.mock.calls[0]?.[0]).toBe('网络已恢复')
  expect(warning).not.toHaveBeenCalled()
})

test.each([
  [80, 1, 64, 160],
  [81, 1, 0, 97],
  [0, 2, 64, 80],
])(
  'with a keyboard of %i px at zoom %i, the tab bar is %i px high and toasts are %i px above the bottom',
  (keyboard, scale, bar, notice) => {
    // The module multiplies by the zoom again, so zoom 2 with half the height means no keyboard: 0
    // + 64 + 16 = 80. The tab bar goes only above 80 px: 80 gives 80 + 64 + 16 = 160, but 81 gives
    // 81 + 0 + 16 = 97.
    const height = (innerHeight - keyboard) / scale
    const visualViewport = Object.assign(new EventTarget(), { height, scale, offsetTop: 0 })
    vi.stubGlobal('visualViewport', visualViewport)
    const Page = defineComponent(() => {
      const { bottomNavHeight, toastBottomOffset } = useAppViewport()
      return () => h('p', `${bottomNavHeight.value} ${toastBottomOffset.value}`)
    })
    const page = mount(Page)
    return expect.poll(() => page.text()).toBe(`${bar} ${notice}`)
  },
)

test('the page knows which part of it is visible above the keyboard, also if the browser moves it up, and zooming in changes nothing', () => {
  const visualViewport = Object.assign(new EventTarget(), { height: 844, offsetTop: 0, scale: 1 })
  vi.stubGlobal('visualViewport', visualViewport)
  vi.stubGlobal('innerHeight', 844)
  const { hasKeyboard, updateViewportState } = useAppViewportHere()
  const { style } = document.documentElement
  // Moved up by 200, the page has 844 - 508 - 200 = 136 px covered. The fourth state is zoomed and
  // still shows 254 * 2 = 508 px, so the update returns early; the fifth shows 844 and is applied.
  const seen = [
    { height: 508 },
    { height: 508, offsetTop: 200 },
    { height: 508, offsetTop: 336 },
    { height: 254, offsetTop: 500, scale: 2 },
    { height: 422, offsetTop: 90, scale: 2 },
    { height: 844 },
  ].map((state) => {
    Object.assign(visualViewport, { offsetTop: 0, scale: 1 }, state)
    updateViewportState()
    const sizes = ['top', 'height'].map((size) => style.getPropertyValue(`--app-visual-viewport-${size}`))
    return [...sizes, style.getPropertyValue('--app-keyboard-height'), hasKeyboard.value].join(' ')
  })
  expect(seen).toEqual([
    '0px 508px 336px true',
    '200px 508px 136px true',
    '336px 508px 0px true',
    '336px 508px 0px true',
    '0px 844px 0px false',
    '0px 844px 0px false',
  ])
})

test('a keyboard that makes the page lower counts as open until the page is as high as before, also on a phone that is turned', async () => {
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true }))
  const { hasKeyboard, updateViewportState } = useAppViewportHere()
  const field = document.body.appendChild(document.createElement('textarea'))
  // Turning swaps the remembered size: 390 wide becomes 390 high, so 180 is 210 px lower and
  // counts as a keyboard, while 360 is only 30 px lower.
  const sizes = [
    [390, 700, false],
    [390, 640, false],
    [390, 350, true],
    [390, 700, false],
    [390, 350, true],
    [700, 180, true],
    [700, 360, false],
    [700, 180, true],
    [390, 450, true],
    [390, 700, false],
  ] as const
  const seen = sizes.map(([width, height], index) => {
    vi.stubGlobal('innerWidth', width)
    vi.stubGlobal('innerHeight', height)
    updateViewportState()
    // The first size must be measured without focus, because only then is it taken as the full
    // size.
    if (index === 0) field.focus()
    return hasKeyboard.value
  })
  expect(seen).toEqual(sizes.map(([, , isOpen]) => isOpen))
  field.remove()
})

test('on a phone the header hides while the page scrolls down and returns on the way up', async () => {
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true }))
  let hidden!: { value: boolean }
  mount(
    defineComponent(() => {
      ;({ hidden } = useHeaderAutoHide())
      return () => h('p')
    }),
  )
  const scrollY = vi.spyOn(window, 'scrollY', 'get')
  const at = (y: number) => {
    scrollY.mockReturnValue(y)
    window.dispatchEvent(new Event('scroll'))
    return hidden.value
  }
  // The step from 107 to 102 is too small to count and leaves `lastY` at 107, so 95 is 12 px up
  // and reveals the header. At 60 it shows because that is less than 72.
  expect([100, 107, 102, 95, 200, 60].map(at)).toEqual([true, true, true, false, true, false])
  // A week is inserted above what the runner sees.
  at(500)
  at(400)
  scrollPageBy(300)
  // The app's 300 px move `lastY` from 400 to 700, so 690 counts as 10 px up, not 290 down.
  expect([690, 700].map(at)).toEqual([false, true])
})
