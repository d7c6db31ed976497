import { onBeforeUnmount } from 'vue'
import { runTopBackHandler } from '@/lib/host/layers'
import { exitAndroidApp, onHardwareBack } from '@/lib/host/native'

/** Android's Back closes what lies on top, then goes the caller's own step back, then leaves the app. */
export function useBackButton(stepBack: () => boolean = () => false) {
  const listener = onHardwareBack(() => {
    if (!runTopBackHandler() && !stepBack()) void exitAndroidApp()
  })
  onBeforeUnmount(async () => (await listener)?.remove())
}
