import { computed, type Ref } from 'vue'
import { useSize } from '@/lib/host/size'

/** The width of an element in pixels; a hidden element keeps its last width. */
export function useWidth(element: Readonly<Ref<HTMLElement | null>>): Readonly<Ref<number>> {
  const size = useSize(element)
  return computed((before = 320) => Math.round(size.value.width) || before)
}
