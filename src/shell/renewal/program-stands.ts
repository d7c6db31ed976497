import { isNativeApp } from '@/lib/host/native'

/** Whichever page comes first says that it is there. */
export async function reportProgramStands() {
  if (isNativeApp()) await (await import('./live-update')).keepRunningBundle()
}
