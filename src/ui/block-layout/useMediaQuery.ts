/*
 * Turns a media query into a ref by listening to its `MediaQueryList`, and moves the listener when
 * the query's text changes.
 */
import { onBeforeUnmount, ref, watch, type Ref } from 'vue'

/** Whether the screen fits the query, now and after every change. */
export function useMediaQuery(query: () => string): Readonly<Ref<boolean>> {
  const matches = ref(false)
  let leave = () => {}
  watch(
    query,
    (text) => {
      // Otherwise the list of the previous query would go on writing to `matches`.
      leave()
      const list = globalThis.matchMedia?.(text)
      if (!list) return
      const follow = () => {
        matches.value = list.matches
      }
      follow()
      list.addEventListener('change', follow)
      leave = () => list.removeEventListener('change', follow)
    },
    { immediate: true },
  )
  onBeforeUnmount(() => leave())
  return matches
}
