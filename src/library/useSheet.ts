import { ref, shallowRef } from 'vue'

/**
 * A sheet about one thing. Its key is `opening`, so that each opening creates it again, above all layers that are
 * already open.
 */
export function useSheet<Thing>() {
  const shown = shallowRef<{ thing: Thing; opening: number } | null>(null)
  const isOpen = ref(false)
  function show(thing: Thing) {
    shown.value = { thing, opening: (shown.value?.opening ?? 0) + 1 }
    isOpen.value = true
  }
  return { shown, isOpen, show }
}
