import { useElementSize } from '@vueuse/core'
import { computed, type Ref } from 'vue'

/** The width of an element, for drawings that are laid out in pixels; a hidden one keeps what it had. */
export function useWidth(element: Readonly<Ref<HTMLElement | null>>): Readonly<Ref<number>> {
  const { width } = useElementSize(element)
  return computed((before = 320) => Math.round(width.value) || before)
}
