import { onBeforeUnmount, onMounted } from 'vue'

/**
 * Calls `returned` when the runner comes back to this page: by the browser's Back, from another tab, or from outside
 * the app. With `afterMs`, only if they were away for that long; without it, the page's first load may count too.
 */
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
