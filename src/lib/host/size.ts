import { useResizeObserver } from '@vueuse/core'
import { shallowRef, type Ref } from 'vue'

/** How much room an element has. The browser tells it: asking would lay out what nobody sees yet. */
export function useSize(element: Readonly<Ref<HTMLElement | null>>) {
  const size = shallowRef({ width: 0, height: 0 })
  useResizeObserver(element, (sizes) => {
    size.value = sizes.at(-1)!.contentRect
  })
  return size
}
