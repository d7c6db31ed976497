import { onActivated, onDeactivated, ref } from 'vue'

/** Whether the component is on the screen: a kept-alive view lives on while it is hidden. */
export function useShown() {
  const isShown = ref(true)
  onActivated(() => {
    isShown.value = true
  })
  onDeactivated(() => {
    isShown.value = false
  })
  return isShown
}

/** True until its view is left for the first time: what has arrived once doesn't do so again on the way back. */
export function useArrival() {
  const isArriving = ref(true)
  onDeactivated(() => {
    isArriving.value = false
  })
  return isArriving
}
