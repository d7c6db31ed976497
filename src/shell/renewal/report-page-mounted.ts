import { isNativeApp } from '@/lib/host/native'

/** For every page with which the app may start: call it once that page is mounted. */
export async function reportPageMounted() {
  if (isNativeApp()) await (await import('./live-update')).confirmRunningBundle()
}
