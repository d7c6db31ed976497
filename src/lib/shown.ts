import {
  computed,
  getCurrentInstance,
  hasInjectionContext,
  inject,
  onActivated,
  onDeactivated,
  provide,
  ref,
  type ComputedRef,
  type InjectionKey,
} from 'vue'

const SHOWN_AROUND: InjectionKey<ComputedRef<boolean>> = Symbol('shown')

/** Whether the component is shown: a kept-alive view lives on while it is hidden, and so does a tab's content. */
export function useIsShown(): ComputedRef<boolean> {
  // A component that loads late may be created in a view that is hidden already.
  let left = getCurrentInstance()
  while (left && !left.isDeactivated) left = left.parent
  const isActive = ref(!left)
  onActivated(() => {
    isActive.value = true
  })
  onDeactivated(() => {
    isActive.value = false
  })
  const around = hasInjectionContext() ? inject(SHOWN_AROUND, null) : null
  return computed(() => isActive.value && (around?.value ?? true))
}

/** For components that hide their content without unmounting it */
export function provideIsShown(isOnShow: () => boolean) {
  const isShown = useIsShown()
  provide(
    SHOWN_AROUND,
    computed(() => isShown.value && isOnShow()),
  )
}

/** True until the view is left for the first time, so that entrance animations don't repeat when the runner returns. */
export function useIsFirstVisit() {
  const isArriving = ref(true)
  onDeactivated(() => {
    isArriving.value = false
  })
  return isArriving
}
