import { onActivated, watch, type Ref } from 'vue'
import { pageChange } from './leaving'

/** What lay over a kept-alive view when a page was opened from it is there again when that page closes. */
export function useOpenAgain<T>(opened: Ref<T | null>) {
  let left: T | null = null
  /** Some ways back leave a page too. */
  let leftBefore: T | null = null
  watch(
    pageChange,
    () => {
      leftBefore = left
      left = opened.value
    },
    { flush: 'sync' },
  )
  onActivated(() => {
    opened.value ??= left ?? leftBefore
    left = leftBefore = null
  })
}
