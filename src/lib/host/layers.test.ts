/*
 * Checks that nested overlays share the scroll lock, the Back action and the pull-to-refresh
 * block, and that each effect ends with its last holder. The counts and the handler stack are
 * module state, so calls in one test build on each other. The last tests cover the height of a
 * chat, first as plain arithmetic, then measured in a mounted component.
 */
import { mount } from '@vue/test-utils'
import { defineComponent, KeepAlive, h, nextTick, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import {
  holdNativeRefreshBlock,
  lockBodyScroll,
  lockedChatPanelHeight,
  registerBackHandler,
  runTopBackHandler,
  setNativeRefreshEnabled,
  unlockBodyScroll,
  useBackHandlerWhile,
  useBodyScrollLock,
  useChatViewportLock,
  visibleBottom,
} from './layers'

test('the page can’t scroll until the last lock is released, and then returns to where it was', () => {
  const scrollTo = vi.spyOn(window, 'scrollTo').mockImplementation(() => {})
  vi.spyOn(window, 'scrollY', 'get').mockReturnValue(340)
  lockBodyScroll()
  lockBodyScroll()
  unlockBodyScroll()
  expect(document.body.style).toMatchObject({ position: 'fixed', top: '-340px' })
  expect(scrollTo).not.toHaveBeenCalled()
  unlockBodyScroll()
  // One unlock too many returns early at a count of 0: it must neither scroll again nor make the
  // count negative, or the next lock would have no effect.
  unlockBodyScroll()
  expect(document.body.style.position).toBe('')
  expect(scrollTo).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ top: 340 }))
})

test('the last registered handler answers Back, and unregistering one twice doesn’t remove another', () => {
  const answered: string[] = []
  const sheet = () => answered.push('sheet')
  const leaveSheet = registerBackHandler(sheet)
  const leaveAgain = registerBackHandler(sheet)
  const leaveMenu = registerBackHandler(() => answered.push('menu'))
  expect(runTopBackHandler()).toBe(true)
  leaveMenu()
  leaveAgain()
  // Both registrations hold the same function, so a second removal by `lastIndexOf` would take the
  // first one away. The flag inside the returned function prevents that.
  leaveAgain()
  runTopBackHandler()
  leaveSheet()
  expect(runTopBackHandler()).toBe(false)
  expect(answered).toEqual(['menu', 'sheet'])
})

test('a kept-alive view releases the scroll lock and Back when it is left, and takes them again on return', async () => {
  const back = vi.fn()
  const Sheet = defineComponent(() => {
    useBodyScrollLock(true)
    useBackHandlerWhile(true, back)
    return () => h('p')
  })
  const Other = defineComponent(() => () => h('i'))
  const shown = ref(true)
  mount(() => h(KeepAlive, null, () => h(shown.value ? Sheet : Other)))
  expect(document.body.style.position).toBe('fixed')
  shown.value = false
  await nextTick()
  expect(document.body.style.position).toBe('')
  expect(runTopBackHandler()).toBe(false)
  shown.value = true
  await nextTick()
  expect(document.body.style.position).toBe('fixed')
  expect(runTopBackHandler()).toBe(true)
})

test('pull-to-refresh stays off until every overlay has closed', () => {
  const setEnabled = vi.fn()
  vi.stubGlobal('KlvrNativeRefresh', { setEnabled })
  // Refreshing is off until a page enables it; without this call, the last expectation would get
  // false even with no blocks left.
  setNativeRefreshEnabled(true)
  const releaseSheet = holdNativeRefreshBlock()
  const releaseMenu = holdNativeRefreshBlock()
  releaseMenu()
  releaseMenu()
  expect(setEnabled).toHaveBeenLastCalledWith(false)
  releaseSheet()
  expect(setEnabled).toHaveBeenLastCalledWith(true)
})

// Without a bar, 800 - 100 = 700; with one, 740 - 100 = 640. From 600 px only 200 remain, which is
// raised to 240. In a viewport of 350, the 150 left become 175, half of it. A bar at 0 counts as
// none.
test.each([
  [100, 800, undefined, 700],
  [100, 800, 740, 640],
  [600, 800, 0, 240],
  [200, 350, 0, 175],
])(
  'a chat reaches down to the tab bar or the end of the screen, and is at least 240 px or half as high as the screen: from %i px of %i, tab bar at %s',
  (top, viewport, bar, height) => {
    expect(lockedChatPanelHeight(top, viewport, bar)).toBe(height)
  },
)

test('a chat reaches down to the keyboard, also after the browser has moved the page up', async () => {
  let movedUp = 0
  const rectAt = (top: number) => () => new DOMRect(0, top - movedUp)
  vi.spyOn(document.body, 'getBoundingClientRect').mockImplementation(rectAt(0))
  const section = document.createElement('section')
  vi.spyOn(section, 'getBoundingClientRect').mockImplementation(rectAt(100))
  let height!: { value: string }
  const chat = mount(
    defineComponent(() => {
      ;({ height } = useChatViewportLock(ref(section)))
      return () => h('p')
    }),
  )
  visibleBottom.value = 508
  // The height is set in an animation frame, so it has to be polled.
  await expect.poll(() => height.value).toBe('408px')
  // Both rectangles move up by 336, so the chat's distance from the body stays 100 and the height
  // is 844 - 100. Measured from the screen, the top would be -236 and the chat far too high.
  movedUp = 336
  visibleBottom.value = 844
  await expect.poll(() => height.value).toBe('744px')
  chat.unmount()
})
