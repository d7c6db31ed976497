import { onScopeDispose, ref, watch, type WatchSource } from 'vue'

const STIRRING = ['pointerdown', 'pointermove', 'wheel', 'scroll', 'keydown'] as const

/** True once nobody has touched, scrolled or typed for `ms`, and none of the other sources has changed. */
export function useIsPageQuiet(ms: number, others: WatchSource[]) {
  const isQuiet = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  function stir() {
    isQuiet.value = false
    clearTimeout(timer)
    timer = setTimeout(() => {
      isQuiet.value = true
    }, ms)
  }
  stir()
  watch(others, stir, { flush: 'sync' })
  for (const name of STIRRING) window.addEventListener(name, stir, { capture: true, passive: true })
  onScopeDispose(() => {
    clearTimeout(timer)
    for (const name of STIRRING) window.removeEventListener(name, stir, { capture: true })
  })
  return isQuiet
}
