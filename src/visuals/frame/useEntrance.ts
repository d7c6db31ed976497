import { useIntersectionObserver } from '@vueuse/core'
import { onDeactivated, onMounted, type Ref } from 'vue'
import { prefersStillCharts } from '@/charts/context'
import './entrance.css'

/** The lowest 15 % of the screen don't count, or a drawing would be animated as soon as its upper edge shows. */
const IN_VIEW = '0px 0px -15% 0px'

/**
 * Animates a drawing when it first comes into view, and again on `play`. Vue renders nothing again for that: an
 * attribute starts the animations in `entrance.css`, and is removed after them.
 */
export function useEntrance(drawing: Readonly<Ref<HTMLElement | null>>) {
  const isStill = prefersStillCharts() || typeof IntersectionObserver === 'undefined'
  let plays = 0

  async function play() {
    const element = drawing.value
    if (!element) return
    const play = (plays += 1)
    if (element.dataset.entrance === 'plays') {
      delete element.dataset.entrance
      // Reading the width forces a layout. Without one the animations would continue instead of starting again.
      void element.offsetWidth
    }
    element.dataset.entrance = 'plays'
    // Before the next frame, `getAnimations` would make the browser update the styles once more.
    await new Promise(requestAnimationFrame)
    await Promise.allSettled(element.getAnimations({ subtree: true }).map(({ finished }) => finished))
    if (play === plays) delete element.dataset.entrance
  }

  if (!isStill) {
    onMounted(() => (drawing.value!.dataset.entrance = 'waits'))
    const { stop } = useIntersectionObserver(
      drawing,
      ([entry]) => {
        if (!entry?.isIntersecting) return
        stop()
        void play()
      },
      { rootMargin: IN_VIEW },
    )
    // A kept-alive view is inserted into the page again when it returns, and unfinished animations would start again.
    onDeactivated(() => {
      if (drawing.value?.dataset.entrance === 'plays') delete drawing.value.dataset.entrance
    })
  }
  return { play, isStill }
}
