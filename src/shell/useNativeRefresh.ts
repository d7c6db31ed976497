import { onBeforeUnmount, watch, type Ref } from 'vue'
import { refetchAll } from '@/lib/requests/read'
import { wait } from '@/lib/requests/transport'
import { endNativeRefresh, NATIVE_REFRESH_EVENT, setNativeRefreshEnabled } from '@/lib/host/layers'

const LONGEST_MS = 10_000

/** The native app's pull-to-refresh: everything on the screen is read again. */
export function useNativeRefresh(isOffered: Readonly<Ref<boolean>>) {
  const tellShell = () => setNativeRefreshEnabled(isOffered.value)
  watch(isOffered, tellShell, { immediate: true })
  // The native app may attach its bridge a moment after the page has started.
  const late = setTimeout(tellShell, 250)

  // If a request hangs, the native app's spinner still ends after 10 seconds.
  const refresh = () => Promise.race([refetchAll(), wait(LONGEST_MS)]).finally(endNativeRefresh)
  window.addEventListener(NATIVE_REFRESH_EVENT, refresh)
  onBeforeUnmount(() => {
    clearTimeout(late)
    setNativeRefreshEnabled(false)
    window.removeEventListener(NATIVE_REFRESH_EVENT, refresh)
  })
}
