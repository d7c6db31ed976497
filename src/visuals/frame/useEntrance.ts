import { useIntersectionObserver } from '@vueuse/core'
import { onDeactivated, onMounted, type Ref } from 'vue'
import { prefersStillCharts } from '@/charts/context'
import './entrance.css'

/** Nearly a screen's height: what shows only its upper edge waits a little longer. */
const IN_VIEW = '0px 0px -15% 0px'

/**
 * A drawing that enters when it is first seen, and again when asked to. Nothing is drawn anew for it: only the classes
 * of entrance.css run, and afterwards it stands as if it had never moved.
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
      // Without a layout in between they would go on where they are.
      void element.offsetWidth
    }
    element.dataset.entrance = 'plays'
    // Asked for sooner, they would have the page laid out once more.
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
    // A view that comes back is put into the page anew, and whatever was still entering would begin again.
    onDeactivated(() => {
      if (drawing.value?.dataset.entrance === 'plays') delete drawing.value.dataset.entrance
    })
  }
  return { play, isStill }
}
