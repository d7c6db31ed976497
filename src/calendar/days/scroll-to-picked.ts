import { nextTick, onMounted, watch, type Ref } from 'vue'
import { scrollPageTo } from '@/lib/host/viewport'
import { prefersReducedMotion } from '@/lib/motion'
import { useCalendar, type Calendar } from '../calendar'

/** Calendars whose days have been shown: changing the view of the days doesn't open them again. */
const opened = new WeakSet<Calendar>()

/**
 * Scrolls to the picked day, no further than necessary, so that the proposals above the days stay in sight if possible.
 * Until one is picked, the calendar opens at today, unless the runner has scrolled already or has a plan to confirm.
 */
export function useScrollToPicked(list: Readonly<Ref<HTMLElement | null>>) {
  const calendar = useCalendar()
  const { picked, today, coach } = calendar
  async function show(scrollTo: (row: Element) => void) {
    await nextTick()
    const row = list.value?.querySelector(`[data-day="${picked.value?.date ?? today.value}"]`)
    if (row) scrollTo(row)
  }
  const glideTo = (row: Element) =>
    row.scrollIntoView({ block: 'nearest', behavior: prefersReducedMotion() ? 'instant' : 'smooth' })
  watch(picked, () => show(glideTo))
  onMounted(() => {
    const opensAtToday = !opened.has(calendar) && !window.scrollY && !coach.waiting.proposals.value.length
    opened.add(calendar)
    if (picked.value || opensAtToday) void show(scrollPageTo)
  })
}
