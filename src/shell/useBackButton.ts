import { onBeforeUnmount } from 'vue'
import { runTopBackHandler } from '@/lib/host/layers'
import { exitAndroidApp, onHardwareBack } from '@/lib/host/native'

/** Android's Back does the first of these that is possible: close the top layer, `stepBack`, leave the app. */
export function useBackButton(stepBack: () => boolean = () => false) {
  const listener = onHardwareBack(() => {
    if (!runTopBackHandler() && !stepBack()) void exitAndroidApp()
  })
  onBeforeUnmount(async () => (await listener)?.remove())
}
