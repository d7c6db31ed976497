import { useEventListener, useMutationObserver, useResizeObserver } from '@vueuse/core'
import { ref, shallowRef, watch, type Ref } from 'vue'
import { trackEvent } from '@/lib/telemetry'

/** Pixels from the end */
const AT_END = 24
const BACK_AT_END = 150
/** Below the last message there is nothing to read for so long. */
const AIR = 60
const SLIGHT = 6
const OPENING_MS = 1000
const WHEEL_MS = 300
const OPENERS = 'article :is([aria-expanded], [aria-pressed], summary)'

interface Options {
  conversationId?: () => string | number | null
  /** Of a text that arrives; null while none does */
  growingChars?: () => number | null
  /** Nothing has been said yet: what stands there is read from its top. */
  startsAtTop?: () => boolean
  /** More follows than what is here: its end is no place to follow. */
  goesOn?: () => boolean
  /** For telemetry: ai_page, floating, context_panel */
  surface?: string
}

const toEndOf = ({ scrollHeight, clientHeight, scrollTop }: Element) =>
  scrollHeight - clientHeight - scrollTop
const topOf = (element: Element) => element.getBoundingClientRect().top

/**
 * `area` follows what is said as long as the runner is at its end. Who scrolls back stays exactly there, whatever grows,
 * folds or is drawn above and below, until they return to the end or ask for the newest.
 */
export function useFollowing(area: Ref<HTMLElement | null>, options: Options = {}) {
  const isFollowing = ref(true)
  const follow = () => void (isFollowing.value ||= !options.goesOn?.())
  /** How much the runner had before them when they left the growing answer */
  let leftAt: number | null = null

  function leave() {
    if (!isFollowing.value) return
    isFollowing.value = false
    leftAt ??= options.growingChars?.() ?? null
  }

  // ---- The place that is read ----

  let scrollTop = 0
  let height = 0
  let reading: { element: Element; top: number } | null = null

  function remember(element: HTMLElement) {
    scrollTop = element.scrollTop
    height = element.scrollHeight
    const { left, top, width } = element.getBoundingClientRect()
    const around = document.elementFromPoint(left + width / 2, top + 1)
    if (!around || !element.contains(around)) return
    // Between two parts stands whatever holds both: that one doesn't move with them.
    const below = [...around.children].find((part) => part.getBoundingClientRect().bottom > top)
    reading = { element: below ?? around, top: topOf(below ?? around) }
  }

  function holdPlace(element: HTMLElement) {
    if (!reading?.element.isConnected) return
    const scrolled = element.scrollTop - scrollTop
    element.scrollTop += topOf(reading.element) - (reading.top - scrolled)
    if (toEndOf(element) > AT_END) leave()
    else if (element.scrollHeight < height) follow()
  }

  /** What the runner opens must not run away under the finger. */
  let pressedAt = Number.NEGATIVE_INFINITY
  function onPress({ target }: Event) {
    if ((target as Element).closest(OPENERS)) pressedAt = performance.now()
  }
  useEventListener(area, 'click', onPress, { capture: true })

  /** A text has ended: what comes below it must not push its beginning off the screen. */
  let hasEnded = false
  function followEnd(element: HTMLElement) {
    const last = [...element.querySelectorAll('[data-log-row]')].at(-1)
    // Whoever has asked knows the question: the answer's first words are what has to stay.
    const first = last?.querySelector('[data-answer]') ?? last
    const room = first ? topOf(first) - topOf(element) : 0
    element.scrollTop += Math.max(0, Math.min(room, toEndOf(element)))
    if (toEndOf(element) > AT_END) leave()
  }

  function settle() {
    const element = area.value
    if (!element) return
    const isOpening = performance.now() - pressedAt < OPENING_MS
    if (!isFollowing.value || isOpening) holdPlace(element)
    else if (hasEnded) followEnd(element)
    else if (!options.startsAtTop?.()) element.scrollTop = element.scrollHeight
    remember(element)
  }

  // ---- What moves it ----

  /** While the text grows, only the wheel itself tells that it is the runner who goes back. */
  let wheeledUpAt = Number.NEGATIVE_INFINITY
  function onWheel({ deltaY }: WheelEvent) {
    if (deltaY < 0) wheeledUpAt = performance.now()
  }
  useEventListener(area, 'wheel', onWheel, { passive: true })

  function onScroll() {
    const element = area.value!
    const toEnd = toEndOf(element)
    const isUp = element.scrollTop < scrollTop
    // What shrinks pulls the page up by itself, even if more stands there by now.
    const isRunner = element.scrollHeight === height || performance.now() - wheeledUpAt < WHEEL_MS
    if (isUp && isRunner && toEnd > SLIGHT) leave()
    else if (toEnd <= (element.scrollTop > scrollTop ? BACK_AT_END : AT_END)) follow()
    if (!isFollowing.value) hasEnded = false
    if (element.scrollHeight === height) remember(element)
    else settle()
  }
  useEventListener(area, 'scroll', onScroll, { passive: true })

  const parts = shallowRef<HTMLElement[]>([])
  function findParts() {
    const element = area.value
    parts.value = element ? [element, ...(element.children as Iterable<HTMLElement>)] : []
    // Some browsers hold the place by themselves, which would be done twice.
    element?.style.setProperty('overflow-anchor', 'none')
  }
  watch(area, findParts, { immediate: true, flush: 'post' })
  useMutationObserver(area, findParts, { childList: true })
  useResizeObserver(parts, settle)

  // ---- For the host ----

  function followNewest() {
    isFollowing.value = true
    hasEnded = false
    pressedAt = Number.NEGATIVE_INFINITY
    if (area.value && options.startsAtTop?.()) area.value.scrollTop = 0
    settle()
  }
  /** Before the host leads to a place further up */
  function stay() {
    isFollowing.value = false
  }
  /** This is what is read now: what is drawn above it must not push it away. */
  const hold = () => area.value && remember(area.value)
  /** Where the host has led to may be the end. */
  function arrive() {
    if (area.value && toEndOf(area.value) <= AIR) follow()
  }

  watch(
    () => [options.conversationId?.() ?? null, options.growingChars?.() ?? null] as const,
    ([id, chars], [idBefore, charsBefore]) => {
      hasEnded = id === idBefore && chars === null && Boolean(charsBefore)
      if (id === idBefore && chars !== null) return
      if (id !== null && id === idBefore && charsBefore !== null && leftAt !== null) {
        trackEvent('ai_stream_follow_released', {
          conversationId: String(id),
          surface: options.surface,
          releasedAtChars: leftAt,
          totalChars: charsBefore,
        })
      }
      leftAt = null
      if (id !== idBefore) followNewest()
    },
  )

  return { isFollowing, followNewest, stay, hold, arrive }
}
