import { onBeforeUnmount, onMounted } from 'vue'

/** The runner is back on this page: by the browser's Back, from another tab, or from outside the app. */
export function useReturnToPage(returned: () => unknown, afterMs = 0) {
  let leftAt = Infinity
  const comeBack = () => {
    if (!afterMs || Date.now() - leftAt >= afterMs) returned()
    leftAt = Infinity
  }
  const onVisibility = () => {
    if (document.visibilityState === 'visible') comeBack()
    else leftAt = Date.now()
  }
  onMounted(() => {
    window.addEventListener('pageshow', comeBack)
    document.addEventListener('visibilitychange', onVisibility)
  })
  onBeforeUnmount(() => {
    window.removeEventListener('pageshow', comeBack)
    document.removeEventListener('visibilitychange', onVisibility)
  })
}
