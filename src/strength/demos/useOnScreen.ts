import { onBeforeUnmount, onMounted, ref, type Ref } from 'vue'

/** Whether any part of an element is on the screen; always true if the browser can't tell. */
export function useOnScreen(element: Readonly<Ref<Element | null>>) {
  const isOnScreen = ref(typeof IntersectionObserver === 'undefined')
  if (isOnScreen.value) return isOnScreen

  const observer = new IntersectionObserver((changes) => {
    isOnScreen.value = changes[changes.length - 1]!.isIntersecting
  })
  onMounted(() => element.value && observer.observe(element.value))
  onBeforeUnmount(() => observer.disconnect())
  return isOnScreen
}
