import { nextTick, onMounted, watch, type Ref } from 'vue'
import { prefersReducedMotion } from '@/lib/motion'
import { useCalendar } from '../calendar'

/** Scrolls to the picked day, no further than necessary, so that the proposals above the days stay in sight if possible. */
export function useScrollToPicked(list: Readonly<Ref<HTMLElement | null>>) {
  const { picked } = useCalendar()
  async function show() {
    await nextTick()
    list.value
      ?.querySelector(`[data-day="${picked.value?.date}"]`)
      ?.scrollIntoView({ block: 'nearest', behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
  }
  watch(picked, show)
  onMounted(show)
}
