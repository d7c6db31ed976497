import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

const NARROWEST = 280

/** The width of an element, for drawings that are laid out in pixels */
export function useWidth(element: Readonly<Ref<HTMLElement | null>>): Readonly<Ref<number>> {
  const width = ref(320)
  function measure() {
    const measured = Math.round(element.value?.clientWidth ?? 0)
    // A hidden view has none.
    if (measured) width.value = Math.max(NARROWEST, measured)
  }
  const sizes = typeof ResizeObserver === 'undefined' ? null : new ResizeObserver(measure)
  onMounted(() => {
    measure()
    if (element.value) sizes?.observe(element.value)
  })
  onBeforeUnmount(() => sizes?.disconnect())
  return width
}
