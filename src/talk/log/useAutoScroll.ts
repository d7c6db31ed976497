import { useEventListener, useMutationObserver, useResizeObserver, useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef, watch, type Ref } from 'vue'
import { trackEvent } from '@/lib/telemetry'

/** Pixels from the end */
const AT_END = 24
const BACK_AT_END = 150
/** About the height of the empty space below the last message */
const SPACE_BELOW = 60
const SLIGHT = 6
const OPENING_MS = 1000
const WHEEL_MS = 300
/** About how long cards take to load on a slow network */
const LEADING_MS = 5000
const OPENERS = 'article :is([aria-expanded], [aria-pressed], summary)'

interface Options {
  conversationId?: () => string | number | null
  /** The length of the text that is arriving; null while no text arrives */
  growingChars?: () => number | null
  /** No messages are shown; what is there instead is read from its top. */
  startsAtTop?: () => boolean
  /** Newer messages aren't loaded yet, so the end of what is loaded isn't followed. */
  goesOn?: () => boolean
  /** For telemetry: ai_page, floating, context_panel */
  surface?: string
}

const toEndOf = ({ scrollHeight, clientHeight, scrollTop }: Element) =>
  scrollHeight - clientHeight - scrollTop
const topOf = (element: Element) => element.getBoundingClientRect().top
/** `scrollIntoView` would also scroll the page around the conversation. */
function scrollToRow(area: Element, row: Element) {
  const margin = Number.parseFloat(getComputedStyle(row).scrollMarginTop) || 0
  area.scrollTop += topOf(row) - topOf(area) - margin
}

/**
 * Scrolls `area` to new messages as long as the runner is at its end. Once they scroll back, what they read stays
 * in place, whatever grows, folds or is drawn above and below, until they return to the end or ask for the newest.
 */
export function useAutoScroll(area: Ref<HTMLElement | null>, options: Options = {}) {
  const isFollowing = ref(true)
  const follow = () => void (isFollowing.value ||= !options.goesOn?.())
  /** The length of the arriving answer when the runner stopped following it, for telemetry */
  let charsWhenLeft: number | null = null

  function stopFollowing() {
    if (!isFollowing.value) return
    isFollowing.value = false
    charsWhenLeft ??= options.growingChars?.() ?? null
  }

  // ---- The position that is read ----

  let scrollTop = 0
  let height = 0
  let reading: { element: Element; top: number } | null = null

  function remember(element: HTMLElement) {
    scrollTop = element.scrollTop
    height = element.scrollHeight
    const { left, top, width } = element.getBoundingClientRect()
    const around = document.elementFromPoint(left + width / 2, top + 1)
    if (!around || !element.contains(around)) return
    // In the gap between two parts, the point hits their container, which doesn't move with them. Take the part below.
    const below = [...around.children].find((part) => part.getBoundingClientRect().bottom > top)
    reading = { element: below ?? around, top: topOf(below ?? around) }
  }

  function keepPosition(element: HTMLElement) {
    if (!reading?.element.isConnected) return
    const scrolled = element.scrollTop - scrollTop
    element.scrollTop += topOf(reading.element) - (reading.top - scrolled)
    if (toEndOf(element) > AT_END) stopFollowing()
    else if (element.scrollHeight < height) follow()
  }

  /**
   * The row to which the runner was led. Rows get their real height only near the screen, and cards when they have
   * loaded, so it returns to its place whenever something grows, until the runner scrolls or presses something.
   */
  let led: Element | null = null
  const release = () => void (led = null)
  const leading = useTimeoutFn(release, LEADING_MS, { immediate: false })
  useEventListener(area, ['pointerdown', 'wheel'], release, { passive: true })
  function leadTo(row: Element) {
    led = row
    leading.start()
    settle()
  }
  function placeLedRow(element: HTMLElement, row: Element) {
    scrollToRow(element, row)
    isFollowing.value = toEndOf(element) <= SPACE_BELOW && !options.goesOn?.()
  }

  /** What the runner has just opened must stay where it is, even at the end of the conversation. */
  let pressedAt = Number.NEGATIVE_INFINITY
  function onPress({ target }: Event) {
    if ((target as Element).closest(OPENERS)) pressedAt = performance.now()
  }
  useEventListener(area, 'click', onPress, { capture: true })

  /** An answer has just been completed: what is added below must not push its beginning off the screen. */
  let hasEnded = false
  function followEnd(element: HTMLElement) {
    const last = [...element.querySelectorAll('[data-log-row]')].at(-1)
    // The runner knows their own question, so the beginning of the answer is what must stay visible.
    const first = last?.querySelector('[data-answer]') ?? last
    const room = first ? topOf(first) - topOf(element) : 0
    element.scrollTop += Math.max(0, Math.min(room, toEndOf(element)))
    if (toEndOf(element) > AT_END) stopFollowing()
  }

  function settle() {
    const element = area.value
    if (!element) return
    const isOpening = performance.now() - pressedAt < OPENING_MS
    if (led?.isConnected) placeLedRow(element, led)
    else if (!isFollowing.value || isOpening) keepPosition(element)
    else if (hasEnded) followEnd(element)
    else if (!options.startsAtTop?.()) element.scrollTop = element.scrollHeight
    remember(element)
  }

  // ---- What scrolls ----

  /** While the text grows, only wheel events prove that it is the runner who scrolls back. */
  let wheeledUpAt = Number.NEGATIVE_INFINITY
  function onWheel({ deltaY }: WheelEvent) {
    if (deltaY < 0) wheeledUpAt = performance.now()
  }
  useEventListener(area, 'wheel', onWheel, { passive: true })

  function onScroll() {
    const element = area.value!
    const isSameHeight = element.scrollHeight === height
    if (isSameHeight && Math.abs(element.scrollTop - scrollTop) >= 1) release()
    if (led) return settle()
    const toEnd = toEndOf(element)
    const isUp = element.scrollTop < scrollTop
    // When content shrinks, the browser scrolls up by itself, even if more has been added since.
    const isRunner = isSameHeight || performance.now() - wheeledUpAt < WHEEL_MS
    if (isUp && isRunner && toEnd > SLIGHT) stopFollowing()
    else if (toEnd <= (element.scrollTop > scrollTop ? BACK_AT_END : AT_END)) follow()
    if (!isFollowing.value) hasEnded = false
    if (isSameHeight) remember(element)
    else settle()
  }
  useEventListener(area, 'scroll', onScroll, { passive: true })

  const parts = shallowRef<HTMLElement[]>([])
  function findParts() {
    const element = area.value
    parts.value = element ? [element, ...(element.children as Iterable<HTMLElement>)] : []
    // Some browsers also keep the position by themselves, and it would be corrected twice.
    element?.style.setProperty('overflow-anchor', 'none')
  }
  watch(area, findParts, { immediate: true, flush: 'post' })
  useMutationObserver(area, findParts, { childList: true })
  useResizeObserver(parts, settle)

  // ---- For the host ----

  function followNewest() {
    isFollowing.value = true
    hasEnded = false
    release()
    pressedAt = Number.NEGATIVE_INFINITY
    if (area.value && options.startsAtTop?.()) area.value.scrollTop = 0
    settle()
  }

  watch(
    () => [options.conversationId?.() ?? null, options.growingChars?.() ?? null] as const,
    ([id, chars], [idBefore, charsBefore]) => {
      hasEnded = id === idBefore && chars === null && Boolean(charsBefore)
      if (id === idBefore && chars !== null) return
      // Chats between people have no surface, and their ids aren't those of conversations with the coach.
      if (
        options.surface &&
        id !== null &&
        id === idBefore &&
        charsBefore !== null &&
        charsWhenLeft !== null
      ) {
        trackEvent('ai_stream_follow_released', {
          conversationId: String(id),
          surface: options.surface,
          releasedAtChars: charsWhenLeft,
          totalChars: charsBefore,
        })
      }
      charsWhenLeft = null
      if (id !== idBefore) followNewest()
    },
  )

  return { isFollowing, followNewest, leadTo }
}
