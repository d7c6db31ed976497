import { ref, shallowRef } from 'vue'

/** A sheet about one thing. Each opening makes it anew, so that it lies over whatever was opened before. */
export function useSheet<Thing>() {
  const held = shallowRef<{ thing: Thing; opening: number } | null>(null)
  const isOpen = ref(false)
  function show(thing: Thing) {
    held.value = { thing, opening: (held.value?.opening ?? 0) + 1 }
    isOpen.value = true
  }
  return { held, isOpen, show }
}
