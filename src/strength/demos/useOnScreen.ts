import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

/** Whether any part of an element is on the screen; where the browser can't tell, it is. */
export function useOnScreen(place: Readonly<Ref<Element | null>>) {
  const isOnScreen = ref(typeof IntersectionObserver === 'undefined')
  if (isOnScreen.value) return isOnScreen

  const observer = new IntersectionObserver((changes) => {
    isOnScreen.value = changes[changes.length - 1]!.isIntersecting
  })
  onMounted(() => place.value && observer.observe(place.value))
  onBeforeUnmount(() => observer.disconnect())
  return isOnScreen
}
