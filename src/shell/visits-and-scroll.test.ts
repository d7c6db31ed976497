/*
 * Plays a header that hides on scrolling together with the scroll positions kept for each view,
 * because restoring a position scrolls the page and could hide the header again.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { nextTick, ref, watch } from 'vue'
import { useHeaderAutoHide } from '@/lib/host/viewport'
import { trackVisitsAndRestoreScroll } from './visits-and-scroll'

test('on a phone, a view that is opened again is scrolled as before, below a visible header', async () => {
  // Every media query matches, which makes this a phone; the EventTarget lets listeners be added
  // to the result.
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true }))
  const view = ref('home')
  let hidden!: { value: boolean }
  const page = mount({
    setup() {
      const header = useHeaderAutoHide()
      hidden = header.hidden
      watch(view, header.reveal)
      trackVisitsAndRestoreScroll(view, view)
      return () => null
    },
  })
  const open = async (next: string) => {
    view.value = next
    await nextTick()
    // Sent after the tick, when the position has been restored, so the header has to cope with the
    // jump from 0 to 500 without hiding.
    window.dispatchEvent(new Event('scroll'))
    return [window.scrollY, hidden.value]
  }
  window.scrollTo(0, 500)
  window.dispatchEvent(new Event('scroll'))
  expect(hidden.value).toBe(true)
  expect(await open('training')).toEqual([0, false])
  expect(await open('home')).toEqual([500, false])
  page.unmount()
  vi.unstubAllGlobals()
})
