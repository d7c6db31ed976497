import { appPlugin, isNativeApp } from '@/lib/host/native'
import { setAnalyticsAppVersion } from '@/lib/telemetry'

/** Tells the telemetry which version of the native app the page runs in. */
export async function reportNativeAppVersion() {
  if (!isNativeApp()) return
  try {
    const { version, build } = await appPlugin.getInfo()
    setAnalyticsAppVersion(`${version}+${build}`)
  } catch {
    // Old versions of the app can't say.
  }
}
