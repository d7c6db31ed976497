import { onBeforeUnmount, onMounted } from 'vue'

/** The runner is back from a vendor's page: by the browser's Back, from another tab, or from outside the app. */
export function useReturn(returned: () => void) {
  const onVisible = () => {
    if (document.visibilityState === 'visible') returned()
  }
  onMounted(() => {
    window.addEventListener('pageshow', returned)
    document.addEventListener('visibilitychange', onVisible)
  })
  onBeforeUnmount(() => {
    window.removeEventListener('pageshow', returned)
    document.removeEventListener('visibilitychange', onVisible)
  })
}
