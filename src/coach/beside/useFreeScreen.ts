import { useEventListener, useResizeObserver } from '@vueuse/core'
import { onMounted, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import { visibleBottom } from '@/lib/host/layers'
import { useReadCount } from '@/lib/requests/read'
import { floatingViewportBounds, type Bounds } from './geometry'

const REST_MS = 250

const rectOf = (selector: string) => {
  const rect = document.querySelector(selector)?.getBoundingClientRect()
  return rect?.height ? rect : undefined
}

/**
 * The part of the screen that is free for the coach. `safeArea` is an element that spans the device's safe area from
 * top to bottom.
 */
export function useFreeScreen(
  safeArea: Readonly<Ref<HTMLElement | null>>,
  /** `isMoved` is false after a mere press, or if only new data has arrived. */
  onRest: (isMoved: boolean) => void,
) {
  const bounds = shallowRef<Bounds>({ top: 0, bottom: innerHeight, left: 0, right: innerWidth })
  function measure() {
    // Not its rectangle: Safari moves the whole page up for its keyboard.
    const { offsetTop: safeTop = 0, offsetHeight = innerHeight } = safeArea.value ?? {}
    bounds.value = {
      ...floatingViewportBounds({
        viewportWidth: document.documentElement.clientWidth,
        viewportHeight: innerHeight,
        safeTop,
        headerBottom: rectOf('[data-app-header]')?.bottom ?? 0,
        safeBottom: innerHeight - safeTop - offsetHeight,
        bottomBarTop: rectOf('[data-bottom-bar]')?.top,
        visualBottom: visibleBottom.value ?? undefined,
      }),
      left: rectOf('[data-side-bar]')?.right ?? 0,
    }
  }

  /** Scrolling leads to a measurement only once it has ended, because the page would stutter otherwise. */
  const isScrolling = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isMoved = false
  function look() {
    isScrolling.value = false
    measure()
    onRest(isMoved)
    isMoved = false
  }
  function lookSoon() {
    clearTimeout(timer)
    timer = setTimeout(look, REST_MS)
  }
  function rest() {
    isMoved = true
    look()
  }
  function restSoon() {
    isMoved = true
    lookSoon()
  }
  function onScroll() {
    isScrolling.value = true
    restSoon()
  }
  useEventListener(window, 'scroll', onScroll, { passive: true })
  useEventListener(window, 'resize', restSoon, { passive: true })
  useEventListener(window, 'click', lookSoon, { passive: true })
  watch(visibleBottom, measure)
  useResizeObserver(document.body, restSoon)
  // New content doesn't always change the size of a page that is shorter than the screen.
  const reading = useReadCount()
  watch(reading, (count) => count || lookSoon())
  onMounted(rest)
  onScopeDispose(() => clearTimeout(timer))

  return { bounds, isScrolling, rest }
}
