import { defineAsyncComponent, h, type Component } from 'vue'

/** As high as most drawings are: what stands around one hardly moves when it comes. */
const place = () => h('div', { class: 'h-100' })

const loaders = new WeakMap<Component, () => Promise<Component>>()

/** A drawing that is fetched on first use */
export function drawingToCome(loader: () => Promise<Component>): Component {
  const drawing = defineAsyncComponent({ loader, loadingComponent: place, delay: 0 })
  loaders.set(drawing, loader)
  return drawing
}

/** Has it fetched beside what will draw it, not after that. */
export const fetchAhead = (drawing: Component) =>
  void loaders
    .get(drawing)?.()
    .catch(() => {})
