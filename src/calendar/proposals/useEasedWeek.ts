import { computed } from 'vue'
import { useCalendar } from '../calendar'

/** What the coach would change, and why, for `WeekLine` and `EasingSheet` */
export function useEasedWeek() {
  const { coach, dayAt, week, pick } = useCalendar()
  const { easing } = coach
  const { pending, trigger, days } = easing

  const changes = computed(() =>
    Array.from(coach.easedDays.value, ([date, eased]) => ({ day: dayAt(date), ...eased })),
  )
  const reason = computed(() => trigger.value?.summaryLine || '近期训练或恢复有波动')
  const headline = computed(() => {
    if (!pending.value) return reason.value
    return pending.value.headline || trigger.value?.summaryLine || `建议微调 ${changes.value.length} 天安排`
  })
  const signals = computed(() => {
    const own = pending.value?.signals
    const told = own?.length ? own : (trigger.value?.signals ?? [])
    return told.map(({ code, detail, title }) => ({ code, text: detail || title }))
  })

  async function propose() {
    await easing.generate()
    const dates = [...days.value.keys()]
    const { dateFrom, dateTo } = week.value
    // On a Sunday, for example, all changes may be in the following week.
    if (dates[0] && !dates.some((date) => date >= dateFrom && date <= dateTo)) pick(dates[0])
  }

  return { easing, changes, reason, headline, signals, propose }
}
