import { defineAsyncComponent, h, ref, type Component } from 'vue'
import { LoadFailed } from '@/ui'

/** True once something that is loaded on first use has taken a noticeable time. */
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

/** A view or panel that is loaded when it is first shown. */
export const lazyView = (load: () => Promise<{ default: Component }>) =>
  defineAsyncComponent({
    loader: () => watched(load),
    delay: 200,
    loadingComponent: () =>
      h('p', { class: 'grid h-[50vh] place-items-center text-muted-foreground' }, '加载中...'),
    // A browser may remember that a piece is missing, so only a new page tries again.
    errorComponent: () =>
      h(
        'div',
        { class: 'grid h-[50vh] content-center px-5' },
        h(LoadFailed, { fallback: '页面加载失败', onRetry: () => location.reload() }),
      ),
  })
