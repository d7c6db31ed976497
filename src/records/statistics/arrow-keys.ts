import { computed, ref, type Ref } from 'vue'

/**
 * A drawing of many places is one stop for the tab key; from there the arrow keys go on. Each place carries its number
 * in `data-place`; where a number is missing the step is taken again.
 */
export function useArrowKeys(places: Ref<readonly number[]>, steps: Readonly<Record<string, number>>) {
  const visited = ref(-1)
  const tabStop = computed(() => (places.value.includes(visited.value) ? visited.value : places.value.at(-1)))
  function onKeydown(event: KeyboardEvent) {
    const step = steps[event.key]
    const from = Number((event.target as HTMLElement).dataset.place)
    if (!step || Number.isNaN(from)) return
    event.preventDefault()
    const ahead = places.value.filter((place) => (place - from) * step > 0 && (place - from) % step === 0)
    const next = step > 0 ? Math.min(...ahead) : Math.max(...ahead)
    const drawing = event.currentTarget as HTMLElement
    drawing.querySelector<HTMLElement | SVGElement>(`[data-place="${next}"]`)?.focus()
  }
  function onFocusin({ target }: FocusEvent) {
    visited.value = Number((target as HTMLElement).dataset.place)
  }
  return { tabStop, listeners: { keydown: onKeydown, focusin: onFocusin } }
}
