import { ref, shallowRef } from 'vue'

/**
 * The state of a sheet about one thing. Use `opening` as the sheet's key: each opening then creates a new sheet, above
 * all layers that are already open.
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
