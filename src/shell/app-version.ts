import { appPlugin, isNativeApp } from '@/lib/host/native'
import { setAnalyticsAppVersion } from '@/lib/telemetry'

/** Which shell the page runs in; without an answer nothing is reported. */
export async function reportNativeAppVersion() {
  if (!isNativeApp()) return
  try {
    const { version, build } = await appPlugin.getInfo()
    setAnalyticsAppVersion(`${version}+${build}`)
  } catch {
    // An old shell doesn't tell.
  }
}
