import { useEventListener, useResizeObserver } from '@vueuse/core'
import { onMounted, onScopeDispose, ref, shallowRef, type Ref } from 'vue'
import { floatingViewportBounds, type Bounds } from './geometry'

const REST_MS = 250

const rectOf = (selector: string) => {
  const rect = document.querySelector(selector)?.getBoundingClientRect()
  return rect?.height ? rect : undefined
}

/** The part of the screen that is free for the coach; `safeArea` fills what the device leaves of it. */
export function useFreeScreen(safeArea: Readonly<Ref<HTMLElement | null>>, onRest: () => void) {
  const bounds = shallowRef<Bounds>({ top: 0, bottom: innerHeight, left: 0, right: innerWidth })
  function measure() {
    const safe = safeArea.value?.getBoundingClientRect()
    const { visualViewport } = window
    bounds.value = {
      ...floatingViewportBounds({
        viewportWidth: document.documentElement.clientWidth,
        viewportHeight: innerHeight,
        safeTop: safe?.top ?? 0,
        headerBottom: rectOf('[data-app-header]')?.bottom ?? 0,
        safeBottom: innerHeight - (safe?.bottom ?? innerHeight),
        bottomBarTop: rectOf('[data-bottom-bar]')?.top,
        visualBottom: visualViewport ? visualViewport.offsetTop + visualViewport.height : undefined,
      }),
      left: rectOf('[data-side-bar]')?.right ?? 0,
    }
  }

  /** Scrolling costs nothing: only afterwards is the page looked at. */
  const isScrolling = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  function rest() {
    isScrolling.value = false
    measure()
    onRest()
  }
  function restSoon() {
    clearTimeout(timer)
    timer = setTimeout(rest, REST_MS)
  }
  function onScroll() {
    isScrolling.value = true
    restSoon()
  }
  useEventListener(window, 'scroll', onScroll, { passive: true })
  useEventListener(window, ['resize', 'click'], restSoon, { passive: true })
  useEventListener(window.visualViewport, 'resize', measure)
  useResizeObserver(document.body, restSoon)
  onMounted(rest)
  onScopeDispose(() => clearTimeout(timer))

  return { bounds, isScrolling, rest }
}
