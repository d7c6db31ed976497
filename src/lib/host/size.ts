import { useResizeObserver } from '@vueuse/core'
import { shallowRef, type Ref } from 'vue'

/** The size of an element's content, from a `ResizeObserver`, because measuring the element would force a layout */
export function useSize(element: Readonly<Ref<HTMLElement | null>>) {
  const size = shallowRef({ width: 0, height: 0 })
  useResizeObserver(element, (sizes) => {
    size.value = sizes.at(-1)!.contentRect
  })
  return size
}
