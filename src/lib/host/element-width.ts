import { useResizeObserver, type MaybeElementRef } from '@vueuse/core'
import { ref } from 'vue'

/** 0 until the browser has laid it out: asked while the page is being built, it would do so twice. */
export function useElementWidth(element: MaybeElementRef) {
  const width = ref(0)
  useResizeObserver(element, ([entry]) => {
    width.value = entry!.contentRect.width
  })
  return width
}
