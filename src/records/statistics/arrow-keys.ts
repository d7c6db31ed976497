import { computed, ref, type Ref } from 'vue'

/**
 * Makes the buttons of a drawing a single tab stop; the arrow keys move between them. Each button has its number in
 * `data-place`. A key adds its step to that number, again and again until there is such a button.
 */
export function useArrowKeys(indexes: Ref<readonly number[]>, steps: Readonly<Record<string, number>>) {
  const visited = ref(-1)
  const tabStop = computed(() =>
    indexes.value.includes(visited.value) ? visited.value : indexes.value.at(-1),
  )
  function onKeydown(event: KeyboardEvent) {
    const step = steps[event.key]
    const from = Number((event.target as HTMLElement).dataset.place)
    if (!step || Number.isNaN(from)) return
    event.preventDefault()
    const ahead = indexes.value.filter((index) => (index - from) * step > 0 && (index - from) % step === 0)
    const next = step > 0 ? Math.min(...ahead) : Math.max(...ahead)
    const drawing = event.currentTarget as HTMLElement
    drawing.querySelector<HTMLElement | SVGElement>(`[data-place="${next}"]`)?.focus()
  }
  function onFocusin({ target }: FocusEvent) {
    visited.value = Number((target as HTMLElement).dataset.place)
  }
  return { tabStop, listeners: { keydown: onKeydown, focusin: onFocusin } }
}
