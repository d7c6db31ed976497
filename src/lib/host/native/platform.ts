import { readStored, writeStored } from '@/lib/storage'

/** Where the page runs: in the native app, in the messaging platform's mini-program, or in a browser. */

const host = globalThis as {
  androidBridge?: unknown
  webkit?: { messageHandlers?: { bridge?: unknown } }
  ['__wxjs_environment']?: string
}

/** The native app adds these objects to the page before any script runs, so it is recognised without a plug-in. */
export const isAndroidApp = () => Boolean(host.androidBridge)
export const isIosApp = () => !isAndroidApp() && Boolean(host.webkit?.messageHandlers?.bridge)
export const isNativeApp = () => isAndroidApp() || isIosApp()

let standalone: MediaQueryList | undefined
export function isStandaloneDisplay() {
  if ((globalThis.navigator as { standalone?: boolean } | undefined)?.standalone === true) return true
  standalone ??= globalThis.matchMedia?.('(display-mode: standalone)')
  return Boolean(standalone?.matches)
}

export const isInstalledWebApp = () => isStandaloneDisplay() && !isNativeApp()

/** Safari, and every browser on an iPhone or iPad */
export const isAppleBrowser = () => 'GestureEvent' in globalThis

export const isIphoneOrIpad = () =>
  /iP(hone|ad|od)/.test(navigator.userAgent) ||
  // iPads call themselves Macs, which have no touch screen.
  (/Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 1)

/** A web app on the home screen of an iPhone or iPad. A download replaces its page, and no button leads back. */
export const isIphoneWebApp = () => isInstalledWebApp() && isIphoneOrIpad()

/** A browser within an Android app, such as the messaging platform's or our own */
export const isAndroidWebView = () => /; wv\)/.test(navigator.userAgent)

const MINI_PROGRAM_KEY = 'klvr.inMiniProgram'
const SHARE_VERSION_KEY = 'klvr.miniProgramShareVersion'

export const isInMiniProgram = () =>
  typeof window !== 'undefined' &&
  (readStored(MINI_PROGRAM_KEY, 'session') === '1' ||
    host['__wxjs_environment'] === 'miniprogram' ||
    /miniProgram/i.test(navigator.userAgent))

/** The messaging platform's own browser, where people open links from chats */
export const isMessengerBrowser = () => /MicroMessenger/i.test(navigator.userAgent) && !isInMiniProgram()

/** The version of the mini-program's share page; 0 if unknown */
export const miniProgramShareVersion = () => Number(readStored(SHARE_VERSION_KEY, 'session')) || 0

/**
 * The mini-program marks the first address that it opens. The mark is stored for this tab and removed from the address.
 */
export function captureMiniProgramEntryFlag() {
  const url = new URL(location.href)
  if (url.searchParams.get('klvr_mp') !== '1') return
  writeStored(MINI_PROGRAM_KEY, '1', 'session')
  writeStored(SHARE_VERSION_KEY, url.searchParams.get('klvr_mpsv') || '0', 'session')
  url.searchParams.delete('klvr_mp')
  url.searchParams.delete('klvr_mpsv')
  history.replaceState(history.state, document.title, url)
}
