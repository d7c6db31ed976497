import { onScopeDispose, shallowRef, watchEffect } from 'vue'
import type { PageKey, ViewKey } from '@/lib/navigation'
import { useShown } from '@/lib/shown'

/** Of a view that holds several */
type InnerPage = 'calendar' | 'plan'
/** What the coach stands beside */
export type Surface = ViewKey | PageKey | InnerPage

export const innerPage = shallowRef<InnerPage | null>(null)

/** Tells which of a view's own pages is on the screen. */
export function tellInnerPage(page: () => InnerPage | null) {
  const isShown = useShown()
  watchEffect(() => {
    innerPage.value = isShown.value ? page() : null
  })
  onScopeDispose(() => {
    innerPage.value = null
  })
}
