import { onBeforeUnmount, type Ref } from 'vue'
import { runTopBackHandler } from '@/lib/layers'
import { exitAndroidApp, onHardwareBack } from '@/lib/native'
import type { ViewKey } from './routes'

/** Android's Back closes what lies on top, then leads home, then out of the app. */
export function useBackButton(view: Ref<ViewKey>) {
  const listener = onHardwareBack(() => {
    if (runTopBackHandler()) return
    if (view.value !== 'home') view.value = 'home'
    else void exitAndroidApp()
  })
  onBeforeUnmount(async () => (await listener)?.remove())
}
