import { onScopeDispose, ref, watch, type WatchSource } from 'vue'

const STIRRING = ['pointerdown', 'pointermove', 'wheel', 'scroll', 'keydown'] as const

/** True once the page was left alone for `ms`: no pointer or key, no scrolling, no change of `others` */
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
