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
