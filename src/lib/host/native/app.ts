import type { PluginListenerHandle } from '@capacitor/core'
import { isAndroidApp, isInstalledWebApp, isIosApp, isNativeApp } from './platform'

/** The native app's plug-ins, loaded with the first call. Call it only in the native app. */
export const nativePlugins = () => import('./plugins')

type Listener = Promise<PluginListenerHandle | null>

/** What the app knows about itself, such as `{ version: '1.8.0', build: '42' }` */
export const appPlugin = {
  getInfo: async () => (await nativePlugins()).App.getInfo(),
}

export async function onHardwareBack(handler: () => void): Listener {
  return isAndroidApp() ? (await nativePlugins()).App.addListener('backButton', handler) : null
}

export async function onAppUrlOpen(handler: (url: string) => void): Listener {
  return isNativeApp()
    ? (await nativePlugins()).App.addListener('appUrlOpen', ({ url }) => handler(url))
    : null
}

export async function onAppStateChange(handler: (isActive: boolean) => void): Listener {
  if (!isNativeApp()) return null
  return (await nativePlugins()).App.addListener('appStateChange', ({ isActive }) => handler(isActive))
}

export async function getLaunchUrl(): Promise<string | null> {
  return isNativeApp() ? ((await (await nativePlugins()).App.getLaunchUrl())?.url ?? null) : null
}

export async function exitAndroidApp() {
  if (isAndroidApp()) await (await nativePlugins()).App.exitApp()
}

/**
 * Reports the height of the iPhone's keyboard when it starts to appear, and 0 when it starts to hide. Returns a
 * function that ends the reports.
 */
export function onNativeKeyboard(heightChanged: (height: number) => void): () => void {
  if (!isIosApp()) return () => {}
  let wanted = true
  const report = (height: number) => {
    if (wanted) heightChanged(height)
  }
  const listeners = nativePlugins().then(({ Keyboard }) =>
    Promise.all([
      Keyboard.addListener('keyboardWillShow', ({ keyboardHeight }) => report(keyboardHeight)),
      Keyboard.addListener('keyboardWillHide', () => report(0)),
    ]),
  )
  listeners.catch((error: unknown) => console.warn('The keyboard cannot be followed', error))
  return () => {
    wanted = false
    listeners.then((handles) => handles.forEach((handle) => void handle.remove())).catch(() => {})
  }
}

export async function configureStatusBar() {
  if (!isNativeApp()) return
  try {
    const { StatusBar } = await nativePlugins()
    await StatusBar.setOverlaysWebView({ overlay: false })
    await StatusBar.setStyle({ style: 'DEFAULT' })
  } catch (error) {
    console.error('Failed to configure status bar', error)
  }
}

/** Without this, the iPhone app zooms in when a field with small text gets the focus. */
export function applyIosViewportFix() {
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]')
  if (!isIosApp() || !viewport || viewport.content.includes('maximum-scale')) return
  viewport.content += ', maximum-scale=1.0'
}

export function lockPortraitOnSmallScreens() {
  if (!isInstalledWebApp() || Math.min(screen.width, screen.height) >= 600) return
  const orientation = screen.orientation as { lock?: (to: string) => Promise<void> } | undefined
  // Many browsers know the operation and refuse it.
  orientation?.lock?.('portrait').catch(() => {})
}
