import { isNativeApp } from '@/lib/host/native'

/** Every page that the native app may open with calls this once it is mounted. */
export async function reportPageMounted() {
  if (isNativeApp()) await (await import('./live-update')).confirmRunningBundle()
}
