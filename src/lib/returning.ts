import { onBeforeUnmount, onMounted } from 'vue'

/** The runner is back on this page: by the browser's Back, from another tab, or from outside the app. */
export function useReturn(returned: () => unknown) {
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
