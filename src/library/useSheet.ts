import { ref, shallowRef } from 'vue'

/**
 * A sheet about one thing. Its key is `opening`, so that each opening creates it again, above all layers that are
 * already open.
 */
export function useSheet<Thing>() {
  const held = shallowRef<{ thing: Thing; opening: number } | null>(null)
  const isOpen = ref(false)
  function show(thing: Thing) {
    held.value = { thing, opening: (held.value?.opening ?? 0) + 1 }
    isOpen.value = true
  }
  return { held, isOpen, show }
}
