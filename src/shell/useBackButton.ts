import { onBeforeUnmount, type Ref } from 'vue'
import { runTopBackHandler } from '@/lib/host/layers'
import { exitAndroidApp, onHardwareBack } from '@/lib/host/native'
import { START_VIEW, type ViewKey } from './routes'

/** Android's Back closes what lies on top, then leads to the first view, then out of the app. */
export function useBackButton(view: Ref<ViewKey>) {
  const listener = onHardwareBack(() => {
    if (runTopBackHandler()) return
    if (view.value !== START_VIEW) view.value = START_VIEW
    else void exitAndroidApp()
  })
  onBeforeUnmount(async () => (await listener)?.remove())
}
