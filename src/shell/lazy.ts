import { defineAsyncComponent, h, ref, type Component } from 'vue'
import { LoadFailed, LoadingBlock } from '@/ui'
import { replaceFirstFrame } from './first-frame'

/** True while a view or page takes more than 0.2 seconds to load */
export const isLoadingSlowly = ref(false)

let pending = 0
let timer: ReturnType<typeof setTimeout> | undefined

async function watched<T>(load: () => Promise<T>): Promise<T> {
  pending += 1
  timer ??= setTimeout(() => {
    isLoadingSlowly.value = true
  }, 200)
  try {
    return await load()
  } finally {
    pending -= 1
    if (pending === 0) {
      clearTimeout(timer)
      timer = undefined
      isLoadingSlowly.value = false
    }
  }
}

/** A view or page that is loaded on first use. */
export const lazyView = (load: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({
    loader: () => watched(load),
    delay: 200,
    loadingComponent: () => h(LoadingBlock, { class: 'pt-13', variant: 'people', count: 8 }),
    // Browsers may remember that a module failed to load, so the button reloads the page.
    errorComponent: () =>
      h(
        'div',
        { class: 'grid h-[50vh] content-center px-5', onVnodeMounted: replaceFirstFrame },
        h(LoadFailed, { fallback: '页面加载失败', onRetry: () => location.reload() }),
      ),
  })

/** Loads an async component early. Vue then renders it without an empty moment. */
export const loadView = (view: Component) =>
  // oxlint-disable-next-line no-underscore-dangle -- Vue's own name
  (view as { __asyncLoader?: () => Promise<unknown> }).__asyncLoader?.().catch(() => {})
