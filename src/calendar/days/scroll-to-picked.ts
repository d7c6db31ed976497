import { until } from '@vueuse/core'
import { nextTick, onMounted, watch, type Ref } from 'vue'
import { scrollPageTo } from '@/lib/host/viewport'
import { prefersReducedMotion } from '@/lib/motion'
import { useCalendar } from '../calendar'

/**
 * Scrolls to the picked day, no further than necessary, so that the proposals above the days stay in sight if possible.
 * Until one is picked, the days open at today, unless the runner has scrolled already or has a plan to confirm.
 */
export function useScrollToPicked(list: Readonly<Ref<HTMLElement | null>>) {
  const { picked, today, coach, isLayoutReady } = useCalendar()
  async function show(scrollTo: (row: Element) => void) {
    await nextTick()
    const row = list.value?.querySelector(`[data-day="${picked.value?.date ?? today.value}"]`)
    if (row) scrollTo(row)
  }
  const glideTo = (row: Element) =>
    row.scrollIntoView({ block: 'nearest', behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
  watch(picked, () => show(glideTo))
  onMounted(async () => {
    if (picked.value) return show(scrollPageTo)
    await until(isLayoutReady).toBe(true)
    if (!window.scrollY && !coach.waiting.proposals.value.length) await show(scrollPageTo)
  })
}
