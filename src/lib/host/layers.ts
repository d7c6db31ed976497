import { onBeforeUnmount, onMounted, ref, toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import { useIsShown } from '../shown'

/**
 * Open overlays can stop the page's scrolling and the native app's pull-to-refresh, and answer the Back action. All of
 * this is counted or stacked, so overlays can be nested. For those of `@/ui`, `useFloatingLayer` calls what they need.
 */

// ---- Page scrolling ----

interface SavedScroll {
  scrollY: number
  body: Partial<CSSStyleDeclaration>
  html: Partial<CSSStyleDeclaration>
}

const lockedBodyStyles = [
  'overflow',
  'position',
  'top',
  'left',
  'right',
  'width',
  'overscrollBehavior',
] as const
const lockedHtmlStyles = ['overscrollBehavior', 'overflowY'] as const
let scrollLocks = 0
/** Whether an overlay stops the page from scrolling */
export const isScrollLocked = ref(false)
let savedScroll: SavedScroll | null = null

export function lockBodyScroll() {
  if (typeof window === 'undefined') return
  scrollLocks += 1
  isScrollLocked.value = true
  if (scrollLocks > 1) return
  const { body, documentElement: html } = document
  const scrollBarWidth = Math.max(0, window.innerWidth - html.clientWidth)
  const { scrollY } = window
  savedScroll = {
    scrollY,
    body: Object.fromEntries(lockedBodyStyles.map((name) => [name, body.style[name]])),
    html: Object.fromEntries(lockedHtmlStyles.map((name) => [name, html.style[name]])),
  }
  // Keep the scroll bar's space, or the page would shift sideways.
  if (scrollBarWidth > 0) html.style.overflowY = 'scroll'
  html.style.overscrollBehavior = 'none'
  Object.assign(body.style, {
    overflow: 'hidden',
    position: 'fixed',
    top: `${-scrollY}px`,
    left: '0',
    right: '0',
    width: 'auto',
    overscrollBehavior: 'none',
  })
}

/** How far the page is scrolled, also while an overlay stops it */
export const pageScrollY = () => savedScroll?.scrollY ?? window.scrollY

export function unlockBodyScroll() {
  if (scrollLocks === 0) return
  scrollLocks -= 1
  isScrollLocked.value = scrollLocks > 0
  if (scrollLocks > 0 || !savedScroll) return
  Object.assign(document.body.style, savedScroll.body)
  Object.assign(document.documentElement.style, savedScroll.html)
  const { scrollY } = savedScroll
  savedScroll = null
  window.scrollTo({ top: scrollY, behavior: 'instant' })
}

/**
 * Calls `take` as soon as `isWanted` is true and the component is on the screen. When either ends, calls the function
 * that `take` returned.
 */
function useWhileShown(isWanted: MaybeRefOrGetter<boolean>, take: () => () => void) {
  let release: (() => void) | null = null
  const isShown = useIsShown()
  const giveBack = () => {
    release?.()
    release = null
  }
  const stop = watch(
    () => toValue(isWanted) && isShown.value,
    (wanted) => {
      if (!wanted) giveBack()
      else release ??= take()
    },
    { immediate: true, flush: 'sync' },
  )
  onBeforeUnmount(() => {
    stop()
    giveBack()
  })
}

export function useBodyScrollLock(isLocked: MaybeRefOrGetter<boolean>) {
  useWhileShown(isLocked, () => {
    lockBodyScroll()
    return unlockBodyScroll
  })
}

// ---- The Back action ----

type BackHandler = () => void
const backHandlers: BackHandler[] = []
/** Whether a layer that handles Back is open, such as a dialog */
export const hasOpenLayer = ref(false)

/** The last registered handler answers Back, until the returned function is called. */
export function registerBackHandler(handler: BackHandler): () => void {
  backHandlers.push(handler)
  hasOpenLayer.value = true
  let registered = true
  return () => {
    if (!registered) return
    registered = false
    const index = backHandlers.lastIndexOf(handler)
    if (index >= 0) backHandlers.splice(index, 1)
    hasOpenLayer.value = backHandlers.length > 0
  }
}

/** Also true for dialogs that Back can't close */
export const isPageCovered = () => hasOpenLayer.value || isScrollLocked.value

/** Returns false if nothing handles Back. */
export function runTopBackHandler(): boolean {
  const top = backHandlers.at(-1)
  top?.()
  return top !== undefined
}

export const isTopBackHandler = (handler: BackHandler) => backHandlers.at(-1) === handler

export function useBackHandlerWhile(isActive: MaybeRefOrGetter<boolean>, handler: BackHandler) {
  useWhileShown(isActive, () => registerBackHandler(handler))
}

// ---- The native app's pull-to-refresh ----

/**
 * The native app sends this event to the window when the runner pulls to refresh. Whoever handles it calls
 * `endNativeRefresh` at the end.
 */
export const NATIVE_REFRESH_EVENT = 'klvr:native-refresh'

interface NativeRefreshBridge {
  setEnabled?(enabled: boolean): void
  setRefreshing?(refreshing: boolean): void
}
const refreshBridge = () =>
  (globalThis as { KlvrNativeRefresh?: NativeRefreshBridge }).KlvrNativeRefresh ?? {}

let refreshEnabled = false
let refreshBlocks = 0
const pushRefreshState = () => refreshBridge().setEnabled?.(refreshEnabled && refreshBlocks === 0)

export function setNativeRefreshEnabled(enabled: boolean) {
  refreshEnabled = enabled
  pushRefreshState()
}

export function holdNativeRefreshBlock(): () => void {
  refreshBlocks += 1
  pushRefreshState()
  let held = true
  return () => {
    if (!held) return
    held = false
    refreshBlocks = Math.max(0, refreshBlocks - 1)
    pushRefreshState()
  }
}

export const useNativeRefreshBlock = (isBlocked: MaybeRefOrGetter<boolean>) =>
  useWhileShown(isBlocked, holdNativeRefreshBlock)

/** For full-height pages with their own scrolling */
export const useBlockNativeRefresh = () => useNativeRefreshBlock(true)

export const endNativeRefresh = () => refreshBridge().setRefreshing?.(false)

// ---- Full-height chats ----

export const lockedChatPanelCount = ref(0)
/** Where the keyboard begins, or else the screen ends, in px from the page's top; `viewport.ts` measures it. */
export const visibleBottom = ref<number | null>(null)

/**
 * The height from a chat's top to the tab bar, or else to the bottom of the viewport; at least 240 px, or half of a
 * viewport that a keyboard has made lower
 */
export function lockedChatPanelHeight(panelTop: number, viewportHeight: number, bottomBarTop = 0): number {
  const bottom = bottomBarTop > 0 ? Math.min(bottomBarTop, viewportHeight) : viewportHeight
  return Math.max(Math.min(240, Math.floor(viewportHeight / 2)), Math.floor(bottom - panelTop))
}

/** Stops the page itself from scrolling, until the returned function is called. */
function lockToChat() {
  lockedChatPanelCount.value += 1
  const letRefresh = holdNativeRefreshBlock()
  document.documentElement.classList.add('chat-locked')
  window.scrollTo({ top: 0, behavior: 'instant' })
  return () => {
    letRefresh()
    lockedChatPanelCount.value = Math.max(0, lockedChatPanelCount.value - 1)
    if (lockedChatPanelCount.value === 0) document.documentElement.classList.remove('chat-locked')
  }
}

function useWhileMounted(take: () => () => void) {
  const isMounted = ref(false)
  onMounted(() => {
    isMounted.value = true
  })
  useWhileShown(isMounted, take)
}

/** For chats and books that fill the screen */
export const useFixedPage = () => useWhileMounted(lockToChat)

/** For a chat that starts anywhere on the page: returns the height that is left for it. */
export function useChatViewportLock(element: Ref<HTMLElement | null>) {
  const height = ref('')
  let frame = 0

  function measure() {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(() => {
      if (!element.value) return
      const bottomBarTop = document.querySelector('[data-bottom-bar]')?.getBoundingClientRect().top
      // From the top of the page, not of the screen: Safari moves the whole page up for its keyboard.
      const top = element.value.getBoundingClientRect().top - document.body.getBoundingClientRect().top
      height.value = `${lockedChatPanelHeight(top, visibleBottom.value ?? window.innerHeight, bottomBarTop)}px`
    })
  }

  useWhileMounted(() => {
    const unlock = lockToChat()
    measure()
    const settled = setTimeout(measure, 120)
    const stopWatching = watch(visibleBottom, measure)
    window.addEventListener('resize', measure)
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(settled)
      stopWatching()
      window.removeEventListener('resize', measure)
      unlock()
    }
  })
  return { height, measure }
}
