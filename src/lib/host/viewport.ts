import { computed, onBeforeUnmount, onMounted, onUnmounted, readonly, ref, watch, type Ref } from 'vue'
import { isIosApp, onNativeKeyboard } from './native'
import { useIsShown } from '../shown'
import { pageScrollY, visibleBottom } from './layers'
import { toast } from '../toast'

/** The keyboard, the visible height, the network, and whether this is a phone's layout */

const BOTTOM_NAV_HEIGHT = 64
const TOAST_GAP = 16

/** The part of the page's lower end that the keyboard covers */
const keyboardHeight = ref(0)
/** How far the browser has moved the page up for the keyboard, as Safari does */
const visibleTop = ref(0)
const viewportHeight = ref<number | null>(null)
const isOnline = ref(globalThis.navigator?.onLine ?? true)
const isNativeResumeRefreshPending = ref(false)
/** In WeChat and older web views, the keyboard doesn't cover the page, but makes it lower. */
const isLoweredByKeyboard = ref(false)
const hasKeyboard = computed(() => visibleTop.value + keyboardHeight.value > 80 || isLoweredByKeyboard.value)
const bottomNavHeight = computed(() => (hasKeyboard.value ? 0 : BOTTOM_NAV_HEIGHT))
const toastBottomOffset = computed(() => keyboardHeight.value + bottomNavHeight.value + TOAST_GAP)

let nativeKeyboardHeight = 0
let removeListeners: (() => void) | null = null
let users = 0

export function setRootCssVar(name: string, value: string) {
  globalThis.document?.documentElement.style.setProperty(name, value)
}

export const setNativeResumeRefreshPending = (pending: boolean) => {
  isNativeResumeRefreshPending.value = pending
}

export const scrollWindowToTop = () => window.scrollTo({ top: 0, left: 0, behavior: 'instant' })

/** A keyboard is higher than this, the bars of a browser aren't. */
const KEYBOARD_FROM_PX = 150
/** The page's size without a keyboard */
let fullSize = { width: 0, height: 0 }
function isPageLowered(): boolean {
  const { innerWidth: width, innerHeight: height } = window
  const isWriting =
    document.activeElement?.matches('input, textarea, [contenteditable]') &&
    matchMedia('(pointer: coarse)').matches
  if (!isWriting) fullSize = { width, height }
  // A phone that was turned is about as high as it was wide.
  else if (width !== fullSize.width) fullSize = { width, height: fullSize.width }
  fullSize.height = Math.max(fullSize.height, height)
  return fullSize.height - height > KEYBOARD_FROM_PX
}

export function updateViewportState() {
  if (typeof window === 'undefined') return
  isLoweredByKeyboard.value = isPageLowered()
  const { innerHeight, visualViewport } = window
  if (isIosApp()) {
    keyboardHeight.value = nativeKeyboardHeight
    viewportHeight.value = Math.max(0, Math.round(innerHeight - nativeKeyboardHeight))
  } else if (!visualViewport) {
    keyboardHeight.value = 0
    viewportHeight.value = innerHeight
  } else {
    const { scale, offsetTop } = visualViewport
    // Zooming in makes `visualViewport` smaller too, without a keyboard.
    const visible = visualViewport.height * scale
    // While the runner zooms and looks around, nothing moves, unless the keyboard opens or closes.
    const isZoomed = Math.abs(scale - 1) > 0.01
    if (isZoomed && Math.abs(visible - (viewportHeight.value ?? 0)) < 2) return
    keyboardHeight.value = Math.round(Math.max(0, innerHeight - visible - offsetTop))
    viewportHeight.value = Math.round(visible)
  }
  visibleTop.value = Math.max(0, innerHeight - keyboardHeight.value - viewportHeight.value)
  visibleBottom.value = visibleTop.value + viewportHeight.value
  setRootCssVar('--app-keyboard-height', `${keyboardHeight.value}px`)
  setRootCssVar('--app-visual-viewport-height', `${viewportHeight.value}px`)
  setRootCssVar('--app-visual-viewport-top', `${visibleTop.value}px`)
}

export function setNetworkOnline(online: boolean) {
  const isBack = online && !isOnline.value
  isOnline.value = online
  setRootCssVar('--app-network-banner-height', online ? '0px' : '40px')
  // While the network is missing, a banner over the page says so.
  if (isBack) toast.success('网络已恢复', { id: 'network-status', duration: 2000 })
}

export function installViewportListeners() {
  if (removeListeners || typeof window === 'undefined') return
  const wentOnline = () => setNetworkOnline(true)
  const wentOffline = () => setNetworkOnline(false)
  const listeners: [EventTarget | null, string, () => void][] = [
    [window.visualViewport, 'resize', updateViewportState],
    [window.visualViewport, 'scroll', updateViewportState],
    [window, 'resize', updateViewportState],
    [window, 'orientationchange', updateViewportState],
    [window, 'online', wentOnline],
    [window, 'offline', wentOffline],
  ]
  for (const [target, event, listener] of listeners) target?.addEventListener(event, listener)
  const forgetKeyboard = onNativeKeyboard((height) => {
    nativeKeyboardHeight = Math.round(height)
    updateViewportState()
    if (height === 0) scrollWindowToTop()
  })
  removeListeners = () => {
    for (const [target, event, listener] of listeners) target?.removeEventListener(event, listener)
    forgetKeyboard()
    nativeKeyboardHeight = 0
  }
  updateViewportState()
  setNetworkOnline(navigator.onLine ?? true)
}

export function removeViewportListeners() {
  removeListeners?.()
  removeListeners = null
}

const viewportState = {
  keyboardHeight: readonly(keyboardHeight),
  viewportHeight: readonly(viewportHeight),
  hasKeyboard,
  isOnline: readonly(isOnline),
  isNativeResumeRefreshPending: readonly(isNativeResumeRefreshPending),
  bottomNavHeight,
  toastBottomOffset,
  updateViewportState,
}

export function useAppViewport() {
  onMounted(() => {
    users += 1
    installViewportListeners()
  })
  onUnmounted(() => {
    users = Math.max(0, users - 1)
    if (users === 0) removeViewportListeners()
  })
  return viewportState
}

/** Less is only visible on a phone on its side, above the keyboard. */
const CRAMPED_BELOW_PX = 240

/**
 * When the keyboard makes the dialog around this content lower, scrolls to the field that has the focus, also in the
 * dialog's footer. Browsers only do that before, while the dialog still has its full height. If `isCramped`, there is no
 * room for a title or buttons that don't scroll.
 */
export function useFieldAboveKeyboard(content: Readonly<Ref<HTMLElement | null>>) {
  const showField = () =>
    content.value
      ?.closest('[role="dialog"]')
      ?.querySelector(':is(input, textarea):focus')
      ?.scrollIntoView({ block: 'nearest' })
  watch(viewportHeight, (now, before) => void (now! < before! && showField()), { flush: 'post' })
  return { isCramped: computed(() => (viewportHeight.value ?? Infinity) < CRAMPED_BELOW_PX) }
}

// ---- Phone layout ----

export const MOBILE_MEDIA_QUERY = '(max-width: 47.99rem)'
/** Views move their header controls here while `useIsMobileWhileActive` is true. */
export const HEADER_SLOT_SELECTOR = '#app-header-slot'

const isMobile = ref(false)
let phoneQuery: MediaQueryList | null = null
let phoneQueryUsers = 0
const readPhoneQuery = () => {
  isMobile.value = phoneQuery?.matches ?? false
}

export function useIsMobile(): Readonly<Ref<boolean>> {
  phoneQuery ??= globalThis.matchMedia?.(MOBILE_MEDIA_QUERY) ?? null
  readPhoneQuery()
  onMounted(() => {
    phoneQueryUsers += 1
    if (phoneQueryUsers === 1) phoneQuery?.addEventListener('change', readPhoneQuery)
    readPhoneQuery()
  })
  onBeforeUnmount(() => {
    phoneQueryUsers -= 1
    if (phoneQueryUsers === 0) phoneQuery?.removeEventListener('change', readPhoneQuery)
  })
  return readonly(isMobile)
}

/** False in a kept-alive view that is hidden, so that its controls leave the header. */
export function useIsMobileWhileActive() {
  const phone = useIsMobile()
  const isShown = useIsShown()
  return computed(() => phone.value && isShown.value)
}

let ownMoves = 0

/** For scrolling by the app itself, which `useHeaderAutoHide` doesn't count as the runner's scrolling */
export function scrollPageBy(by: number) {
  ownMoves += by
  window.scrollBy({ top: by, behavior: 'instant' })
}

/** The same until the element is in sight, no further than necessary */
export function scrollPageTo(element: Element) {
  const before = window.scrollY
  element.scrollIntoView({ block: 'nearest', behavior: 'instant' })
  ownMoves += window.scrollY - before
}

/** On phones the header hides when the runner scrolls down, and returns when they scroll up. */
export function useHeaderAutoHide() {
  const phone = useIsMobile()
  const hidden = ref(false)
  let lastY = 0

  function onScroll() {
    // `scrollY` is 0 while a dialog stops the page from scrolling.
    const y = pageScrollY()
    lastY += ownMoves
    ownMoves = 0
    const moved = y - lastY
    if (!phone.value || y < 72) hidden.value = false
    else if (Math.abs(moved) <= 6) return
    else if (Math.abs(moved) <= 0.9 * window.innerHeight) hidden.value = moved > 0
    lastY = y
  }
  function reveal() {
    hidden.value = false
    lastY = pageScrollY()
  }

  onMounted(() => window.addEventListener('scroll', onScroll, { passive: true }))
  onBeforeUnmount(() => window.removeEventListener('scroll', onScroll))
  return { hidden, reveal }
}
