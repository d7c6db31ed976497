import { onActivated, watch, type Ref } from 'vue'
import { pageChange } from './leaving'

/** Reopens what lay over a kept-alive view, such as a drawer, when the runner comes straight back to the view. */
export function useReopenAfterPage<T>(opened: Ref<T | null>) {
  let openedLast: T | null = null
  /**
   * Going back may set `pageChange` once more, when the drawer is closed already. Then this earlier value counts.
   */
  let openedBefore: T | null = null
  watch(
    pageChange,
    () => {
      openedBefore = openedLast
      openedLast = opened.value
    },
    { flush: 'sync' },
  )
  onActivated(() => {
    opened.value ??= openedLast ?? openedBefore
    openedLast = openedBefore = null
  })
}
