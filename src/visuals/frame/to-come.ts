import { defineAsyncComponent, h, type Component } from 'vue'

/** As high as most drawings are: what stands around one hardly moves when it comes. */
const place = () => h('div', { class: 'h-100' })

/** A drawing that is fetched on first use */
export const drawingToCome = (loader: () => Promise<Component>) =>
  defineAsyncComponent({ loader, loadingComponent: place, delay: 0 })
