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

const AROUND: InjectionKey<ComputedRef<boolean>> = Symbol('shown')

/** Whether the component is on the screen: a kept-alive view lives on while it is hidden, and so does a kept tab. */
export function useShown(): ComputedRef<boolean> {
  // What comes late may be built in a view that was left meanwhile.
  let left = getCurrentInstance()
  while (left && !left.isDeactivated) left = left.parent
  const isActive = ref(!left)
  onActivated(() => {
    isActive.value = true
  })
  onDeactivated(() => {
    isActive.value = false
  })
  const around = hasInjectionContext() ? inject(AROUND, null) : null
  return computed(() => isActive.value && (around?.value ?? true))
}

/** For what hides its content and keeps it */
export function provideShown(isOnShow: () => boolean) {
  const isShown = useShown()
  provide(
    AROUND,
    computed(() => isShown.value && isOnShow()),
  )
}

/** True until its view is left for the first time: what has arrived once doesn't do so again on the way back. */
export function useArrival() {
  const isArriving = ref(true)
  onDeactivated(() => {
    isArriving.value = false
  })
  return isArriving
}
