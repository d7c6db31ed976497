import { defineAsyncComponent, h, type Component } from 'vue'

/** About as high as most drawings, so that the page hardly moves once the drawing has loaded */
const placeholder = () => h('div', { class: 'h-100' })

const loaders = new WeakMap<Component, () => Promise<Component>>()

/** A drawing that is loaded on first use */
export function lazyDrawing(loader: () => Promise<Component>): Component {
  const drawing = defineAsyncComponent({ loader, loadingComponent: placeholder, delay: 0 })
  loaders.set(drawing, loader)
  return drawing
}

/** Loads a drawing at the same time as the component that will show it, not afterwards. */
export const preloadDrawing = (drawing: Component) =>
  void loaders
    .get(drawing)?.()
    .catch(() => {})
